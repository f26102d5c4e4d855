-- The connection to the game server, and the request that signs a player in.

Connection = {}

local kPatience = 10  -- seconds for the answer with the new key

local finish  -- of the attempt that runs
local ears = Ears()

local function nobodyAnswers()
  Client.Instance.tcpClient:Close()
  finish(false)
end

-- In each frame: a server that has no room for her hangs up at once.
local function mindTheLine()
  if not Client.Instance.tcpClient:IsConnected() then return nobodyAnswers() end
  TimerManager.Instance:AddFarmeTimer(1, mindTheLine, {})
end

-- Tries the servers' addresses in order. `done` learns whether one has answered and a new key holds; an attempt that was
-- under way is forgotten.
function Connection.Open(done)
  local configs, client = ClientConfigs.Instance, Client.Instance.tcpClient
  local timers = TimerManager.Instance
  if finish then finish() end

  function finish(connected)
    finish = nil
    ears:Stop()
    timers:DelTimer(nobodyAnswers)
    timers:DelTimer(mindTheLine)
    if connected ~= nil then done(connected) end
  end

  local function try(i)
    local address, port = configs.server_ips[i], configs.server_ports[i]
    if not (address and port) then return finish(false) end
    client:Connect(address, port, function(connected)
      if not connected then return try(i + 1) end
      ears:Listen('CS_PacketLoginKeyRes', function() finish(true) end)
      timers:AddTimer(kPatience, nobodyAnswers, {})
      GameNetHandler.Instance:LoginKeyReq()
      mindTheLine()
    end)
  end
  try(1)
end

function GameNetHandler:LoginLoginReq(user, password, json)
  -- Kept for the next sign-in when the line breaks; gone with the session.
  self.username, self.passwd, self.json = user, password, json or ''
  local request = Messages.New 'CS_PacketLoginLoginReq'
  request.username, request.passwd, request.json = user, password, self.json
  self:AddMachineInfo(request)
  Client.Instance.tcpClient.Channel:Send(request)
end

function GameNetHandler:AddMachineInfo(request)
  request.ver = Common and Common.ResourceManager and string.format('%.1f', Common.ResourceManager.CodeVersion) or '1.0'
end
