-- The connection to the game server, and the request that signs a player in.

Connection = {}

-- Ends an attempt that is under way: its key would be taken for that of the next.
function Connection.Forget()
  AnswerWatch.Instance:Stop()
  Client.Instance.tcpClient:Close()
end

-- Tries the servers' addresses in order, and asks the first that answers for a new key, which the caller awaits.
-- `nobodyAnswers` gets the address and port if no connection could be opened.
function Connection.Open(nobodyAnswers)
  local configs, client = ClientConfigs.Instance, Client.Instance.tcpClient
  local key = Messages.New 'CS_PacketLoginKeyRes'
  local function try(i, failed)
    local address, port = configs.server_ips[i], configs.server_ports[i]
    if not (address and port) then return nobodyAnswers(failed) end
    client:Connect(address, port, function(connected)
      if not connected then return try(i + 1, address .. ':' .. port) end
      GameNetHandler.Instance:LoginKeyReq()
      AnswerWatch.Instance:AwaitMessage(key.id1, key.id2, function()
        client:Close()
        nobodyAnswers()
      end)
    end)
  end
  try(1)
end

function GameNetHandler:LoginLoginReq(user, password, json)
  -- Kept for reconnecting; cleared with the session.
  self.username, self.passwd, self.json = user, password, json or ''
  local request = Messages.New 'CS_PacketLoginLoginReq'
  request.username, request.passwd, request.json = user, password, self.json
  request.host = Client.Instance.tcpClient:ServerAddress()
  self:AddMachineInfo(request)
  Client.Instance.tcpClient.Channel:Send(request)
end

function GameNetHandler:AddMachineInfo(request)
  request.ver = Common and Common.ResourceManager and string.format('%.1f', Common.ResourceManager.CodeVersion) or '1.0'
end
