-- The list of the ladder's rewards. Its first row is a note.

LadderRewards = {}

function LadderRewards.All()
  local all = {}
  for _, reward in pairs(DataManager.Instance._ladderRewardlistDatas:GetUnits()) do table.insert(all, reward) end
  table.sort(all, function(a, b) return a.id < b.id end)
  return all
end

function LadderRewards.Item(reward)
  local isBoy = RoleManager.Instance:SelfData().Gender == Gender.Boy
  return ItemCell.ThingOf(isBoy and reward.malerewardid or reward.femalerewardid)
end

function DanceGame1v1FightRankReward:OnOpen()
  local board = self:GetChild 'Board'
  self.rewards = LadderRewards.All()
  self:OnTap('Board/Close', function() self:onBackClick() end)

  self._topcell, self._elementcell = board:Part('Widget', 'TopCell'), board:Part('Widget', 'List/View/board/element')
  self._tableview:InitOn(self._elementcell.node, nil)
  self._tableview:setProgressBar(board:Part('ScrollBar', 'List/ScrollBar'))
  self._tableview:setCellType(TableView.CellType.DiffHeight, function(slot) return self:getHeight(slot) end)
  self._tableview:setData(#self.rewards + 1, { function(cell) self:setData(cell) end })
end

function DanceGame1v1FightRankReward:setData(cell)
  local reward, row = self.rewards[cell.slot], cell.root:Find 'Row'
  cell.root:Part('Label', 'Note').text = reward and '' or Text 'ladder_rewards_note'
  row:SetActive(reward ~= nil)
  if not reward then return end

  local item = LadderRewards.Item(reward)
  row:Part('Label', 'Goal').text, row:Part('Label', 'Thing').text = reward.desc, item.Name
  ItemCell.Show(row:Find 'Item', item.ID, 0)
  Listener.Get(row:Find 'Item'):SetClick(function() ItemCell.ShowTip(item.ID) end)
  row:Part('Sprite', 'Place'):SetSprite(DanceResultWindow._rankName[reward.rank] or '')
  row:Find('Badge'):SetActive(reward.rank == 0)
  row:Part('GameBadgeCell', 'Badge'):SetExp(reward.needpoint)
end
