-- The game's global values, by name. A feature adds its prices with GlobalConfig.Add { WISH_COST_COIN = 50 }: when one
-- changes, shops that may show it close. Use GlobalConfig.AddTold { BLESS_PRICE = 50 } for values that the server's
-- answers contain: when one changes, all shops close. Values that are no prices are added with GlobalConfig.Tune { WISH_CD
-- = 3600 }, and close no shop.

require 'Lua.core.readings'

local own, places = {}, {}  -- by name: the values, and the script line that last wrote each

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

GlobalConfig = { values = setmetatable({}, values), areTuning = {} }  -- `areTuning[name]`: true if no price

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
  return GlobalConfig.Add(values)  -- a tail call, so that errors name the caller's line
end

function GlobalConfig.Tune(values) return GlobalConfig.Add(values, true) end

function GlobalConfig.Take(name, value) own[name] = value end  -- takes the server's value

function GlobalConfig.Place(name) return places[name] end  -- such as 'Lua.wishes.wishes:3', for developers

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
