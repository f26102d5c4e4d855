-- Windows in Lua. A window whose row says `useInLua`, and that has no class in the client, gets an object of the global
-- class of its name. That has the client's window as `window`, and any of these steps:
--
--   Almanac = class()
--   function Almanac:OnInit() self.title = self.window:GetChildComponentLua('UILabel', 'Page/Title') end
--   function Almanac:OnOpen(pars) self.title.text = pars[1] end
--   function Almanac:OnClose() end
--   function Almanac:OnDestroy() end                    -- of windows that are not kept
--   function Almanac:OnUpdate(seconds) return true end  -- once a frame after window:StartUpdate(); true ends it
--   function Almanac:OnRefresh() end

local function step(name)
  return function(object, ...)
    local body = object and object[name]
    if body then return body(object, ...) end
  end
end

local function stopListening(object)
  if not object then return end
  for _, stop in ipairs(object.listening or {}) do stop() end
  object.listening = nil
end

function LuaWindowOnInit(object)
  stopListening(object)  -- a lost template is loaded again
  step 'OnInit'(object)
end

function LuaWindowOnDestroy(object)
  stopListening(object)
  step 'OnDestroy'(object)
end

LuaWindowOnOpen = step 'OnOpen'
LuaWindowOnClose = step 'OnClose'
LuaWindowOnRefresh = step 'OnRefresh'

function LuaWindowOnUpdate(object, seconds)
  return not (object and object.OnUpdate) or object:OnUpdate(seconds) == true
end

-- What most windows need: self:On('Page/Save', function() ... end), self:Part('Label', 'Page/Title').text = 'Shop'
WindowScript = class()
function WindowScript:On(path, step) self.window:OnTap(path, step) end
function WindowScript:Part(kind, path) return self.window:GetChildComponentLua(kind, path) end

-- A message of the server, or a local event, for as long as the window lives:
--   self:Listen('CS_PacketItemEquipRes', function(answer) ... end)
--   self:Listen(MsgHandle.MH_Chat, MsgAction.MA_Refresh, function(pars) ... end)
function WindowScript:Listen(what, ...)
  self.listening = self.listening or {}
  if type(what) == 'string' then
    local ids, handler = Messages.New(what), ...
    local function hear(stream) handler(Messages.Read(what, stream), stream) end
    LuaCallHostFunctions.RegisterMessage(ids.id1, ids.id2, hear)
    table.insert(self.listening, function() LuaCallHostFunctions.UnregisterMessage(ids.id1, ids.id2, hear) end)
  else
    local action, handler = ...
    ClientMsgDispatcher.Instance:Register(what, action, handler)
    table.insert(self.listening, function() ClientMsgDispatcher.Instance:Unregister(what, action, handler) end)
  end
end

-- The same for script bodies of the client's windows: self.ears = Ears(), self.ears:Listen(...), and in the end self.ears:Stop().
function Ears() return { Listen = WindowScript.Listen, Stop = stopListening } end
