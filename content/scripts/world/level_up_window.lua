-- A new level: [level, heart gifts or none, gold won, the level before if it is known].

local kHearts, kGold = 700005, 700001
local kBetween = 120 -- from the middle of a reward to that of the next

-- What the steps up to a level have brought. The record has the old level still, unless a round came between.
local function rewardsOf(level, before)
  local rows, me = DataManager.Instance._levelExpDatas:GetUnits(), RoleManager.Instance:SelfData()
  local hearts, gold, thing = { kHearts, 0 }, { kGold, 0 }, { 0, 0 }
  for step = before or math.max(1, math.min(me and me.Level or level, level - 1)), math.min(level - 1, #rows) do
    local row = rows[step]
    hearts[2], gold[2] = hearts[2] + row.heart, gold[2] + row.gcash
    if row.itemcode ~= 0 then thing = { row.itemcode, row.itemcnt + (row.itemcode == thing[1] and thing[2] or 0) } end
  end
  return { hearts, gold, thing }
end

function RoleLevelUpWindow:OnOpen(pars)
  local level = pars[1] or 1
  RoleManager.Instance.isLevelUp = false  -- the next round would tell it once more
  self._gifts, self._gcash = pars[2] or {}, pars[3] or 0
  self:Part('Label', 'Board/Level').text = tostring(level)
  self:Part('Label', 'Board/Tips').text = Text 'world_level_up'
  local rewards, shown = rewardsOf(level, pars[4]), {}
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

-- The next one may come while she still reads.
local tellAtOnce = body(RoleManager, 'onRoleLevelUp')
function RoleManager:onRoleLevelUp(pars)
  local window = Qm.UIManager.GetWindow 'RoleLevelUpWindow'
  if not window or not window:IsOpen() then return tellAtOnce(self, pars) end
  Winnings.Tell('RoleLevelUpWindow', { pars[1], {}, 0, self:SelfData().Level })
end
