-- Asking the game server, and hearing it. Messages go by their names, and come with their fields.

local kCaller = 3  -- of the function that builds a request

local function requestFor(name, fields)
  local isFilled, request = pcall(function()
    local new = Messages.New(name)
    for field, value in pairs(fields or {}) do new[field] = value end
    return new
  end)
  if not isFilled then error((request:gsub('^.-:%d+: ', '')), kCaller) end  -- the misspelt name stands there
  return request
end

--   AskServer('CS_PacketItemEquipReq', { itemcode = ride, inuse = true })
--
-- With a third argument it is a question: that function gets the one answer, or nil when none comes in time.
-- The result says whether the line took it. `kind` names the answer of requests that borrow another's.
function AskServer(name, fields, answered, kind)
  local request = requestFor(name, fields)
  if not answered then return Client.Instance.tcpClient.Channel:Send(request) end
  AddTempMsgHandle.AddMsg(request, function(stream)
    answered(stream and Messages.Read(kind or (name:gsub('Req$', 'Res')), stream))
  end)
end

-- For what costs or brings something: the same is on its way once, and after a lost line the player hears what became of it.
-- False when it did not go out. With a function, one of its kind at a time: it would take the others' answers.
function AskServerOnce(name, fields, answered, kind)
  return AskedOnce.Send(requestFor(name, fields), answered ~= nil, function() AskServer(name, fields, answered, kind) end)
end

-- Whoever hears has ears. Until they stop, they hear each message of a name, and each local event of a key:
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
    self:ListenToBytes(what, function(stream) handler(Messages.Read(what, stream), stream) end)
  else
    local action, handler = ...
    ClientMsgDispatcher.Instance:Register(what, action, handler)
    table.insert(self.stops, function() ClientMsgDispatcher.Instance:Unregister(what, action, handler) end)
  end
end

-- For who hands a message on to a method of the client, which reads it itself.
function Hearing:ListenToBytes(name, hear)
  local ids = Messages.New(name)
  LuaCallHostFunctions.RegisterMessage(ids.id1, ids.id2, hear)
  table.insert(self.stops, function() LuaCallHostFunctions.UnregisterMessage(ids.id1, ids.id2, hear) end)
end

function Hearing:Stop()
  for _, stop in ipairs(self.stops) do stop() end
  self.stops = {}
end

-- A local event for all windows and managers that listen: Raise(MsgHandle.MH_LotteryShop, MsgAction.MA_LotteryShop, ...)
function Raise(handle, action, ...) ClientMsgDispatcher.Instance:Dispatch(handle, action, { ... }) end

-- A request that goes out once until its answer has come, however often somebody taps, or opens the window anew. When the
-- answer is lost, the own record tells whether the server has granted it; with ears that outlive the window, also in the one
-- opened next. `isOwn` is false for what an earlier window has asked.
--
--   self.purchase = AwaitedAnswer(self, 'CS_PacketGuildExchangeRes', function(answer, isOwn) ... end, {  -- if need be:
--     about = 250011,                       -- what others of its kind need not wait for
--     isNews = function(answer) ... end,    -- knows what comes under the same name and answers nobody
--     findOut = function(tell) ... end })   -- what the answer said that was granted and lost; nil: nobody knows
--   self.purchase:Ask('CS_PacketGuildExchangeReq', { id = 5 })  -- true when it went out
local Awaited = class()
local askedAt = {}  -- by the answer's name, and what it is about; also when no window is left to hear it

function AwaitedAnswer(listener, name, answered, lost)
  local key = name .. (lost and lost.about or '')
  local self = setmetatable({ key = key }, Awaited)
  local isNews = lost and lost.isNews or function() return false end
  local findOut = lost and lost.findOut or function(tell) tell(AnswerThat(true)) end
  local function finish(answer)
    local isOwn = self:IsOnItsWay()
    self.number, self.isLost, askedAt[key] = nil, false, nil
    if answer then answered(answer, isOwn) end
  end
  self.finish = finish
  listener:Listen(name, function(answer)
    if not isNews(answer) then finish(answer) end
  end)
  listener:Listen('CS_PacketUserinfoSelfRes', function(record)
    if not self.isLost then return end
    self.isLost = false
    local number = self.number
    for _, granted in ipairs(record.granted) do
      if granted == number then
        return findOut(function(answer)
          if self.number == number then finish(answer) end  -- else it is known already
        end)
      end
    end
    finish(AnswerThat(false))
  end)
  listener:Listen(MsgHandle.MH_RESET, MsgAction.MA_RESET, function() finish(nil) end)  -- somebody else may sign in
  listener:Listen(MsgHandle.MH_Reconnect, MsgAction.MA_Refresh, function(news)
    if news[2] and self:IsOnItsWay() then self:Lose() end  -- back from a pause, the answer may still come
  end)
  return self
end

function Awaited:IsOnItsWay() return self.number ~= nil end

function Awaited:Lose()
  self.isLost = true
  GameNetHandler.Instance:GetSelfUserInfoReq()
end

function Awaited:Ask(name, fields)
  local mayCome = askedAt[self.key] and Answers.MayStillCome(askedAt[self.key])
  if self:IsOnItsWay() and not mayCome then self:Lose() end  -- the server has answered what came after it
  if self:IsOnItsWay() or mayCome then return Hint 'box_late' end
  self.number, askedAt[self.key] = Numbered.Send(requestFor(name, fields)), Time.Real()
  local isSent = self.number ~= 0
  if not isSent then self.finish(AnswerThat(false)) end  -- the line has just gone
  return isSent
end

function AnswerThat(isDone) return { res = isDone and 0 or Qm.ret_error_code.ERROR_OPERATE_FAILED } end
