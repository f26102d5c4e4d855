-- The tasks of one category of badges.

require 'Lua.badges.tasks'
require 'Lua.badges.page'

function BadgeTaskWindow:InitElement()
  self.btnClose = self:GetChild 'Mask/TopLeft/btnClose'
  self.labTitle = self:Part('Label', 'Mask/TopLeft/Title')
  self.grid = self:Part('Grid', 'Mask/Page/List/View/Grid')
  self.oriGo = self.grid.node:Find 'Task'
  self.labTitle.text = Text('badges_of', BadgeMgr.Ins:GetBadgeNameByPos(self.badgePos))
  self:OnTap('Mask/TopLeft/btnClose', function() self:OnClickCloseUI() end)
  self:OnTap('Mask/Wear', function() Qm.UIManager.OpenWindow('BadgeMineWindow', {}) end)
end

local function fill(self, row, badge, state, progress)
  local goal = BadgeTasks[badge.badgeid].GOAL
  ShowBadge(row:Part('Image', 'Icon'), badge)
  row:Part('Label', 'Name').text = badge.name
  row:Part('Label', 'Words').text = badge.tips
  row:Part('ProgressBar', 'Bar'):SetValue(progress.process / goal)
  row:Part('Label', 'Progress').text = Profile.Grouped(progress.process) .. ' / ' .. Profile.Grouped(goal)
  row:Part('Sprite', 'Money'):SetSprite(progress.mcash > 0 and 'gem' or 'coin')
  row:Part('Label', 'Amount').text = Profile.Grouped(progress.mcash > 0 and progress.mcash or progress.gcash)
  for child, shownAt in pairs { Take = 'earned', Go = 'open', Taken = 'taken' } do row:Find(child):SetActive(state == shownAt) end
  Listener.Get(row:Find 'Take'):SetClick(function(go) self:OnClickGetTaskReward(go) end)
  Listener.Get(row:Find 'Go'):SetClick(function(go) self:OnClickGotoTargetWin(go) end)
end

-- Rows keep their places, so that a second tap finds no other button under the finger.
function BadgeTaskWindow:FillBadgeTask()
  for _, badge in ipairs(BadgeMgr.Ins:BadgesAt(self.badgePos)) do
    local state, progress = BadgeTasks.StateOf(badge.badgeid)
    if progress then
      local name = tostring(badge.badgeid)
      local row = self:FindChild('Mask/Page/List/View/Grid/' .. name) or self.oriGo:Copy(self.grid.node)
      row.name = name
      row:SetActive(true)
      fill(self, row, badge, state, progress)
    end
  end
  self.grid:Reposition()
end

function BadgeTaskWindow:OnClickGotoTargetWin(go)
  Helper.OpenTraceWindowById(BadgeTasks[tonumber(go:Parent().name)].DEED, function() end)
end
