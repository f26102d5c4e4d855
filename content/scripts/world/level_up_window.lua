-- Tells a new level. Opened with [level, heart gifts or none, gold won, the level before if it is known].

local kHearts, kGold = 700005, 700001
local kBetween = 120 -- from the middle of a reward to that of the next

-- The level before a round. The new one is told after the round, even if it ends without results.
local first = 1
local takeNews = body(GameNetHandler, 'NoticeUpdateInfoRes')
function GameNetHandler:NoticeUpdateInfoRes(stream)
  local roles = RoleManager.Instance
  local me, isKnown = roles:SelfData(), roles.isLevelUp
  if me and not isKnown then first = me.Level end
  takeNews(self, stream)
  if roles.isLevelUp and not isKnown then Winnings.Tell('RoleLevelUpWindow', { roles:SelfData().Level, {}, 0, first }) end
end

-- Returns the rewards of the levels from `from` to `to`.
local function rewardsOf(from, to)
  local rows = DataManager.Instance._levelExpDatas:GetUnits()
  local hearts, gold, thing = { kHearts, 0 }, { kGold, 0 }, { 0, 0 }
  for step = from, math.min(to - 1, #rows) do
    local row = rows[step]
    hearts[2], gold[2] = hearts[2] + row.heart, gold[2] + row.gcash
    if row.itemcode ~= 0 then thing = { row.itemcode, row.itemcnt + (row.itemcode == thing[1] and thing[2] or 0) } end
  end
  return { hearts, gold, thing }
end

function RoleLevelUpWindow:OnOpen(pars)
  local level, gifts, gold, before = pars[1] or 1, {}, 0, pars[4] or first
  for _, news in ipairs { pars, table.unpack(Winnings.Take 'RoleLevelUpWindow') } do
    level, before, gold = math.max(level, news[1]), math.min(before, news[4] or first), gold + (news[3] or 0)
    for _, gift in ipairs(news[2] or {}) do gifts[#gifts + 1] = gift end
  end
  local roles = RoleManager.Instance
  if roles.isLevelUp then level = math.max(level, roles:SelfData().Level) end
  roles.isLevelUp = false  -- else the next round would tell it again
  before = math.max(1, math.min(before, level - 1))
  self._gifts, self._gcash = gifts, gold
  self.param = { level, gifts, gold, before }  -- for a window that is put aside, and opens again
  self:Part('Label', 'Board/Level').text = tostring(level)
  self:Part('Label', 'Board/Tips').text = Text 'world_level_up'
  local rewards, shown = rewardsOf(before, level), {}
  if rewards[3][2] > 0 then self.item = ItemCell.ThingOf(rewards[3][1]) end
  for i, reward in ipairs(rewards) do
    local cell = self:GetChild('Board/Reward' .. i - 1)
    cell:SetActive(reward[2] > 0)
    if reward[2] > 0 then
      shown[#shown + 1] = cell
      ItemCell.Show(cell, reward[1], reward[2])
      Listener.Get(cell):SetClick(function() self['onBtn' .. i - 1 .. 'Clicked'](self) end)
    end
  end
  for i, cell in ipairs(shown) do
    cell:SetLocalPosition(Vector3((i - (#shown + 1) / 2) * kBetween, cell.localPosition.y, 0))
  end
  self:OnTap('Board/Ok', function() self:onBtnOkClicked() end)
end

function RoleLevelUpWindow:onTwnPosFinished() end

-- If the window is open, another new level is told after it.
local tellAtOnce = body(RoleManager, 'onRoleLevelUp')
function RoleManager:onRoleLevelUp(pars)
  local window = Qm.UIManager.GetWindow 'RoleLevelUpWindow'
  if not window or not window:IsOpen() then return tellAtOnce(self, pars) end
  Winnings.Tell('RoleLevelUpWindow', { pars[1], {}, 0, self:SelfData().Level })
end
