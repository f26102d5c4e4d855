-- Values of the game by name. A feature adds prices, and what one gets for them, with
-- GlobalConfig.Add { WISH_COST_COIN = 50 }: when such a value changes, shops that may show it close. All shops close for a
-- value that the server's answers contain, GlobalConfig.AddTold { BLESS_PRICE = 50 }, and none for one that is no price,
-- GlobalConfig.Tune { WISH_CD = 3600 }.

require 'Lua.core.readings'

local own, places = {}, {}  -- by name: the values, and where each was written last

local function note(key)
  local from = debug.getinfo(3, 'Sl')  -- the caller's caller
  places[key] = from.short_src .. ':' .. from.currentline
end

local values = {}
function values.__index(_, key)
  Readings.Note(key)
  return own[key]
end
function values.__newindex(_, key, value)
  if own[key] == nil then error('there is no value ' .. key .. ' to change', 2) end  -- likely a typo
  own[key] = value
  note(key)
end

GlobalConfig = { values = setmetatable({}, values), areTuning = {} }  -- both by name; the latter forgets none

function GlobalConfig.Add(values, areTuning)
  for key, value in pairs(values) do
    if own[key] then error('the value ' .. key .. ' is there twice', 2) end
    own[key] = value
    note(key)
    GlobalConfig.areTuning[key] = areTuning == true
  end
end

function GlobalConfig.AddTold(values)
  for key in pairs(values) do Readings.AtAnyTime(key) end
  return GlobalConfig.Add(values)  -- names the caller's line in errors
end

function GlobalConfig.Tune(values) return GlobalConfig.Add(values, true) end

function GlobalConfig.Take(name, value) own[name] = value end  -- server's

function GlobalConfig.Place(name) return places[name] end  -- 'Lua.wishes.wishes:3', for developers

-- Values whose names share a prefix, by the rest of the name: BADGE_1_GOAL is `GOAL` of 'BADGE_1_'. Always the server's
-- current values.
function GlobalConfig.Of(beginning)
  return setmetatable({}, { __index = function(_, rest) return GlobalConfig.values[beginning .. rest] end })
end

function Helper.GetGlobalConfig(key)
  local value = GlobalConfig.values[key]
  if not value then Missing.Report('global value', key) end
  return value or 0
end
