-- Shows a reward that the player has received. Opened with [item codes, their counts, caption].

CommonRewardWindow = class(WindowScript)

local kInRow, kWide, kHigh, kWords = 4, 132, 148, 22  -- cells in a row, width, height, an item's offset

function CommonRewardWindow:OnInit()
  self.grid = self.window:GetChild 'Board/Things/View/Grid'
  self.board, self.ribbon = self:Part('Sprite', 'Board'), self.window:GetChild 'Board/Ribbon'
  self.ok = self.window:GetChild 'Board/Ok'
  self.high, self.top, self.low = self.board.height, self.ribbon.localPosition.y, self.ok.localPosition.y
  self.things = Choices.New(self.window:GetChild 'Board/Thing', self.grid,
    function(cell, thing)
      ItemCell.Show(cell, thing.code, thing.count)
      cell:Part('Label', 'Name').text = ItemCell.ThingOf(thing.code).Name
    end,
    function() return false end,
    function(thing) ItemCell.ShowTip(thing.code) end)
  self:On('Board/Ok', function() Qm.UIManager.CloseWindow('CommonRewardWindow', true) end)
end

-- Lowers the board for a single row: it is made for two.
function CommonRewardWindow:FitTo(rows)
  local less = rows > 1 and 0 or kHigh / 2
  self.board.height = self.high - 2 * less
  self.ribbon:SetLocalPosition(Vector3(0, self.top - less, 0))
  self.ok:SetLocalPosition(Vector3(0, self.low + less, 0))
end

function CommonRewardWindow:OnOpen(pars)
  if RoomRound.IsDanced() then
    self.window.Root:SetActive(false)  -- the window would fade out over the notes
    return Winnings.PutOff('CommonRewardWindow', pars)
  end
  local things = {}
  for i, listed in ipairs(pars[1]) do
    local code, count = TownNews.Brought(listed, pars[2][i] or 1)
    things[i] = { code = code, count = count }
  end
  self:Part('Label', 'Board/Ribbon/Title').text = pars[3] or Text 'reward_title'
  self.things:Show(things)
  -- Centres a single row. Up to two rows do not scroll: a touch would pull them up.
  local across = math.min(#things, kInRow)
  local rows = #things > kInRow and 2 or 1
  self.grid:SetLocalPosition(Vector3(-(across - 1) * kWide / 2, kWords + (rows - 1) * kHigh / 2, 0))
  self:FitTo(rows)
  self:Part('ScrollView', 'Board/Things/View'):SetEnabled(#things > 2 * kInRow)
  if BagDataManager.Instance:RewardIsInMail() then TopUI.Instance:ShowTip(Text 'reward_in_mail', 2, nil) end
end
