-- Prices and limits for babies. The server reads them, too.

require 'Lua.core.global_config'

GlobalConfig.Add {
  ADOPT_MCASH = 30,                         -- diamonds to choose the baby's gender
  BABY_RENAME_PRICE = 5,                    -- diamonds; the first new name is free
  BABY_GETBACK_COST_LEVEL = 2, BABY_GETBACK_COST_STAR1 = 10, BABY_GETBACK_COST_STAR2 = 30,  -- diamonds to regain a baby
  BABY_TASK_REFRESH_COST = 3,
  BABY_TASK_STAR1 = 100, BABY_TASK_STAR2 = 150, BABY_TASK_STAR3 = 200,      -- percent of a task's reward, by its stars
}
GlobalConfig.AddTold { BABY_TASK_SPEEDUP = 5 }  -- diamonds
GlobalConfig.Tune {
  ADOPT_LEVEL = 4,                          -- closeness that a couple needs to adopt
  GAME_BB_ENERGY = 10,                      -- activity that a baby gains in its parent's round
  LEISURE_ROOM_BB_ENERGY = 1,               -- activity for each minute in a social room
  BABY_TASK_REFRESH_TIME = 4 * 60 * 60,
  BABY_TASK_PROBABILITY2 = 30, BABY_TASK_PROBABILITY3 = 10,  -- percent of tasks with 2 stars, with 3
  BABY_SHOP_OPEN = 1,
  BABY_LEVEL_EXP = 20,                      -- points for a new level: this times the level
  BABY_BOY_HAIR = 920001, BABY_BOY_BODY = 920002, BABY_BOY_FACE = 920006,
  BABY_GIRL_HAIR = 920003, BABY_GIRL_BODY = 920004, BABY_GIRL_FACE = 920005,
}

-- By stage: a baby's highest level, and what it needs for the next stage: the couple's closeness, and charms of each
-- kind (content/scripts/items/babies.lua).
BabyStages = {
  { levels = 5, closeness = 4, charms = { 2, 0 } },
  { levels = 12, closeness = 6, charms = { 3, 2 } },
  { levels = 20, closeness = 0, charms = { 0, 0 } },
}
for stage, needs in ipairs(BabyStages) do
  local name = 'BABY_STAGE_' .. stage .. '_'
  GlobalConfig.Tune { [name .. 'LEVELS'] = needs.levels, [name .. 'CLOSENESS'] = needs.closeness }
  for kind, count in ipairs(needs.charms) do GlobalConfig.Add { [name .. 'CHARM_' .. kind] = count } end
  BabyStages[stage] = GlobalConfig.Of(name)
end
