-- What the player has been given: [item codes, their counts, caption].

CommonRewardWindow = class(WindowScript)

local kInRow, kCell = 4, 108

function CommonRewardWindow:OnInit()
  self.grid = self.window:GetChild 'Board/Things/View/Grid'
  self.things = Choices.New(self.window:GetChild 'Board/Thing', self.grid,
    function(cell, thing) ItemCell.Show(cell, thing.code, thing.count) end,
    function() return false end,
    function(thing) ItemCell.ShowTip(thing.code) end)
  self:On('Board/Ok', function() Qm.UIManager.CloseWindow('CommonRewardWindow', true) end)
end

function CommonRewardWindow:OnOpen(pars)
  if RoomRound.IsDanced() then
    self.window.Root:SetActive(false)  -- it would fade out over the notes
    return Winnings.PutOff('CommonRewardWindow', pars)
  end
  local things = {}
  for i, listed in ipairs(pars[1]) do
    local code, count = TownNews.Brought(listed, pars[2][i] or 1)
    things[i] = { code = code, count = count }
  end
  self:Part('Label', 'Board/Ribbon/Title').text = pars[3] or Text 'reward_title'
  self.things:Show(things)
  -- A single row stands in the middle. What fits is no list: that would pull it up at a touch.
  local across = math.min(#things, kInRow)
  self.grid:SetLocalPosition(Vector3(-(across - 1) * kCell / 2, #things > kInRow and kCell / 2 or 0, 0))
  self:Part('ScrollView', 'Board/Things/View'):SetEnabled(#things > 2 * kInRow)
  if BagDataManager.Instance:RewardIsInMail() then TopUI.Instance:ShowTip(Text 'reward_in_mail', 2, nil) end
end
