-- The gateway file tells where the game's servers are: a line for each value, lists with commas.
--
--   server_ips = 10.0.0.5, 10.0.0.6
--   resourceUrl = https://files.example.org/

local lists = { server_ips = tostring, server_ports = tonumber }
local switches = { isShenHe = true, updateInGame = true }

function SetClientConfigs(codeVersion)
  local file = io.open(Device.persistentPath .. '/gateway.txt')
  if not file then return '1' end
  local configs, known = ClientConfigs.Instance, false
  for line in file:lines() do
    local name, value = line:match('^%s*([%w_]+)%s*=%s*(.-)%s*$')
    if name and lists[name] then
      for part in value:gmatch('[^,%s]+') do configs[name]:Add(lists[name](part)) end
    elseif name then
      if switches[name] then value = value == 'true' end
      configs[name] = value
      known = known or name == 'resourceUrl'
    end
  end
  file:close()
  return known and '' or '1'
end
