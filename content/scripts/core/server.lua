-- Requests to the game server, and listeners for its messages. Scripts use the names of messages and their fields.

-- Ends with an error at the line that uses these functions: it has the mistake, such as a misspelt name.
local function blameCaller(why)
  local level, from = 1
  repeat
    level = level + 1
    from = debug.getinfo(level, 'S')
  until not from or not from.source:find '^@Lua%.core%.'
  error(why, level)
end

local function checkEvent(handle, action)
  local isHandle = math.type(handle) == 'integer'
  if isHandle and math.type(action) == 'integer' then return end
  blameCaller((isHandle and 'MsgAction' or 'MsgHandle') .. ' has no such name')
end

local function checkHandler(handler)
  if not handler then blameCaller 'there is no function to call' end
end

local function requestFor(name, fields)
  local isFilled, request = pcall(function()
    local new = Messages.New(name)
    for field, value in pairs(fields or {}) do new[field] = value end
    return new
  end)
  if not isFilled then blameCaller((request:gsub('^.-:%d+: ', ''))) end
  return request
end

-- Returns the name of the answer's message: `kind`, if given.
local function answerTo(name, kind)
  kind = kind or name:gsub('Req$', 'Res')
  requestFor(kind)  -- an error if there is none
  return kind
end

--   AskServer('CS_PacketItemEquipReq', { itemcode = ride, inuse = true })
--
-- Sends a request. `answered`, if given, gets the answer, or nil if none comes in time; without `answered`, returns whether
-- the request was sent. `kind` names the answer's message if it is not called like the request.
function AskServer(name, fields, answered, kind)
  local request = requestFor(name, fields)
  if not answered then return Client.Instance.tcpClient.Channel:Send(request) end
  kind = answerTo(name, kind)
  AddTempMsgHandle.AddMsg(request, function(stream) answered(stream and Messages.Read(kind, stream)) end)
end

-- Like AskServer, for payments and rewards: an equal request is not sent before the answer, and after a reconnect
-- the player is told the outcome. False if not sent. `answered` excludes all requests of this name meanwhile.
function AskServerOnce(name, fields, answered, kind)
  local request = requestFor(name, fields)
  if answered then kind = answerTo(name, kind) end
  return AskedOnce.Send(request, answered ~= nil, function() AskServer(name, fields, answered, kind) end)
end

-- A group of listeners. Until stopped, they get each message of a name, and each local event of a key:
--
--   self.ears = Ears()
--   self.ears:Listen('CS_PacketItemEquipRes', function(answer) ... end)
--   self.ears:Listen(MsgHandle.MH_Chat, MsgAction.MA_Refresh, function(pars) ... end)
--   self.ears:Stop()
local Hearing = class()
function Ears() return setmetatable({ stops = {} }, Hearing) end

function Hearing:Listen(what, ...)
  if type(what) == 'string' then
    local handler = ...
    checkHandler(handler)
    self:ListenToBytes(what, function(stream) handler(Messages.Read(what, stream), stream) end)
  else
    local action, handler = ...
    checkEvent(what, action)
    checkHandler(handler)
    ClientMsgDispatcher.Instance:Register(what, action, handler)
    table.insert(self.stops, function() ClientMsgDispatcher.Instance:Unregister(what, action, handler) end)
  end
end

-- Passes the undecoded message, for methods of the client that decode it themselves.
function Hearing:ListenToBytes(name, hear)
  local ids = requestFor(name)
  LuaCallHostFunctions.RegisterMessage(ids.id1, ids.id2, hear)
  table.insert(self.stops, function() LuaCallHostFunctions.UnregisterMessage(ids.id1, ids.id2, hear) end)
end

function Hearing:Stop()
  for _, stop in ipairs(self.stops) do stop() end
  self.stops = {}
end

-- Raises a local event for windows and managers: Raise(MsgHandle.MH_LotteryShop, MsgAction.MA_LotteryShop, ...)
function Raise(handle, action, ...)
  checkEvent(handle, action)
  ClientMsgDispatcher.Instance:Dispatch(handle, action, { ... })
end

-- A request that is sent only once until its answer has come, even if the player taps again or reopens the window. A lost
-- answer is replaced by one that has only its `res`: the server has kept whether it granted the request.
--
--   self.purchase = AwaitedAnswer('CS_PacketGuildExchangeRes', function(answer) ... end, {  -- optional:
--     ears = self.ears,                     -- if they have stopped by then, a short hint tells the result
--     about = 250011,                       -- requests about something else need not wait
--     findOut = function(tell) ... end })   -- calls `tell` in place of a lost answer, if granted
--   self.purchase:Ask('CS_PacketGuildExchangeReq', { id = 5 })  -- true if sent
local Awaited = class()

function AwaitedAnswer(name, answered, more)
  more = more or {}
  local isHeard = true
  if more.ears then table.insert(more.ears.stops, function() isHeard = false end) end
  local function hear(news)  -- `news`: the answer's bytes, or if lost, true if granted
    local isLost = type(news) == 'boolean'
    if isLost and news and isHeard and more.findOut then return more.findOut(answered) end
    local answer = isLost and { res = news and 0 or Qm.ret_error_code.ERROR_OPERATE_FAILED } or Messages.Read(name, news)
    if isHeard then return answered(answer) end
    if Helper.CheckServerErrorCode(answer.res) and isLost then Hint 'went_through' end
  end
  return setmetatable({ about = name .. (more.about or ''), hear = hear }, Awaited)
end

function Awaited:IsOnItsWay() return AskedOnce.IsAwaited(self.about) end
function Awaited:Ask(name, fields) return AskedOnce.Await(requestFor(name, fields), self.about, self.hear) end
