-- Tuning values of the game by name. A feature adds its own with GlobalConfig.Add{ WISH_CD = 3600 }.

GlobalConfig = { values = {} }

function GlobalConfig.Add(values)
  for key, value in pairs(values) do
    if GlobalConfig.values[key] then error('the value ' .. key .. ' is there twice', 2) end
    GlobalConfig.values[key] = value
  end
end

function Helper.GetGlobalConfig(key)
  local value = GlobalConfig.values[key]
  if not value then Missing.Report('global value', key) end
  return value or 0
end
