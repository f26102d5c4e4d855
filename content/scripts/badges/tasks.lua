-- The task and reward of each badge, for client and server. A badge's task has the badge's id.

require 'Lua.core.global_config'

BadgeTasks = {}

-- By the id of the bronze badge; silver and gold follow it. `deed` is a number of server/tasks/deeds.hpp.
local kinds = {
  [1] = { deed = 1, goals = { 1, 25, 100 } },
  [4] = { deed = 6, goals = { 1, 10, 50 } },
  [11] = { deed = 2, goals = { 1, 10, 50 } },
  [21] = { deed = 11, goals = { 1, 10, 40 } },
  [31] = { deed = 9, goals = { 1, 10, 30 } },
  [34] = { deed = 10, goals = { 1, 20, 100 } },
  [41] = { deed = 12, goals = { 100, 1000, 10000 } },
  [44] = { deed = 21, goals = { 1, 10, 30 } },
}
local kGold, kDiamonds = { 500, 2000, 0 }, { 0, 0, 50 }

local values = { BADGES_WORN = 4 }
for first, kind in pairs(kinds) do
  for grade, goal in ipairs(kind.goals) do
    local id = first + grade - 1
    BadgeTasks[id] = GlobalConfig.Of('BADGE_' .. id .. '_')
    for what, value in pairs { DEED = kind.deed, GOAL = goal, GOLD = kGold[grade], DIAMONDS = kDiamonds[grade] } do
      values['BADGE_' .. id .. '_' .. what] = value
    end
  end
end
GlobalConfig.Tune(values)

-- Returns 'taken', 'earned' or 'open', and the server's record of the progress.
function BadgeTasks.StateOf(id)
  local progress = BadgeMgr.Ins:GetQuestProgressInfoById(id)
  for _, taken in ipairs(BadgeMgr.Ins.HasFinishBadgeTaskIdLst) do
    if taken == id then return 'taken', progress end
  end
  return progress and progress.process >= BadgeTasks[id].GOAL and 'earned' or 'open', progress
end

function BadgeMgr:CheckShowRedDotByPos(pos)
  for _, badge in ipairs(self:BadgesAt(pos)) do
    if BadgeTasks.StateOf(badge.badgeid) == 'earned' then return true end
  end
  return false
end
