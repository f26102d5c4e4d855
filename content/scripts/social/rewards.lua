-- The rows of friendship rewards and of invitation tasks.

require 'Lua.social.profile'

-- Fills the piece UI/social/reward. Its button calls `take`.
local function showReward(row, code, words, progress, goal, isTaken, take)
  local item = ItemCell.ThingOf(code)
  ItemPicture.Show(row:Part('Image', 'Thing/Icon'), item)
  Helper.SetCommomItemQuality(row:Part('Sprite', 'Thing'), math.max(1, item.Quality))
  row:Part('Label', 'Name').text = words or item.Name
  row:Part('ProgressBar', 'Bar'):SetValue(progress / math.max(1, goal))
  row:Part('Label', 'Progress').text = math.min(progress, goal) .. ' / ' .. goal
  row:Find 'Taken':SetActive(isTaken)
  row:Find 'Take':SetActive(not isTaken)
  row:Part('Button', 'Take'):SetIsEnabled(progress >= goal)
  Listener.Get(row:Find 'Take'):SetClick(take)
  return item
end

function FriendShipGift:SetItemData(row, gift)
  local isTaken = false
  for _, id in ipairs(self._gotIds) do isTaken = isTaken or id == gift.id end
  local item = showReward(row, self.IsBoy and gift.malerewardid or gift.femalerewardid, nil, self._myPoint, gift.friendpoint,
    isTaken, function(button) self:OnGotReward(button) end)
  self:AddRewardButton(row:Part('Button', 'Thing'), item)
end

function ListNaiveBoyWindow:setCell(cell)
  local entry, row = self._inviteTaskInfos[cell.slot + 1], cell.root:Find 'Reward'
  local task = entry._info
  row:SetActive(task ~= nil)
  if not task then return end
  showReward(row, task.giftid, task.content, entry._curvalue, task.val1, false,
    function() AskServerOnce('CS_PacketInviteMaskTaskGetReq', { taskid = task.id }) end)
  Listener.Get(row:Find 'Thing'):SetClick(function() ItemCell.ShowTip(task.giftid) end)
end
