-- The gateway file tells where the game's servers are: a line for each value, lists with commas.
--
--   server_ips = 10.0.0.5, 10.0.0.6
--   resourceUrl = https://files.example.org/

local function port(text)
  local number = text:match('^%d+$') and tonumber(text)
  return number and number >= 1 and number <= 65535 and number or nil
end

local lists = { server_ips = tostring, server_ports = port }
local switches = { isShenHe = true, updateInGame = true }

function SetClientConfigs(codeVersion)
  local text = Files.Read(Device.persistentPath .. '/gateway.txt')
  if not text then return '1' end
  local configs, known = ClientConfigs.Instance, false
  for line in text:gmatch '[^\n]+' do
    local name, value = line:match('^%s*([%w_]+)%s*=%s*(.-)%s*$')
    if name and lists[name] then
      for part in value:gmatch('[^,%s]+') do
        local item = lists[name](part)
        if not item then return '1' end
        configs[name]:Add(item)
      end
    elseif name then
      if switches[name] then value = value == 'true' end
      configs[name] = value
      known = known or name == 'resourceUrl'
    end
  end
  return known and '' or '1'
end
