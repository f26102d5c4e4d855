-- Values of the game by name. A feature adds what something costs, and what one gets for it, with
-- GlobalConfig.Add { WISH_COST_COIN = 50 }: when such a value changes, shops close. Nobody pays by those of
-- GlobalConfig.Tune { WISH_CD = 3600 }.

-- To change one that is not there is a slip.
local changes = { __newindex = function(_, key) error('there is no value ' .. key .. ' to change', 2) end }

GlobalConfig = { values = setmetatable({}, changes), areTuning = {} }  -- both by name; the latter forgets none

function GlobalConfig.Add(values, areTuning)
  for key, value in pairs(values) do
    if GlobalConfig.values[key] then error('the value ' .. key .. ' is there twice', 2) end
    rawset(GlobalConfig.values, key, value)
    GlobalConfig.areTuning[key] = areTuning == true
  end
end

function GlobalConfig.Tune(values)
  return GlobalConfig.Add(values, true)  -- which names the caller's line where something is wrong
end

-- Values whose names begin alike, by the rest of the name: BADGE_1_GOAL is `GOAL` of 'BADGE_1_'. They are always those that
-- the town has now.
function GlobalConfig.Of(beginning)
  return setmetatable({}, { __index = function(_, rest) return GlobalConfig.values[beginning .. rest] end })
end

function Helper.GetGlobalConfig(key)
  local value = GlobalConfig.values[key]
  if not value then Missing.Report('global value', key) end
  return value or 0
end
