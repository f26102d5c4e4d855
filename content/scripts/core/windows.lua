-- Windows in Lua. A window whose row says `useInLua`, and that has no class in the client, gets an object of the global
-- class of its name. It has the client's window as `window`, and any of these methods:
--
--   Almanac = class()
--   function Almanac:OnInit() self.title = self.window:Part('UILabel', 'Page/Title') end
--   function Almanac:OnOpen(pars) self.title.text = pars[1] end
--   function Almanac:OnClose() end
--   function Almanac:OnDestroy() end                    -- only if windows are not kept
--   function Almanac:OnUpdate(seconds) return true end  -- once a frame after window:StartUpdate(); true ends it
--   function Almanac:OnRefresh() end

local function step(name)
  return function(object, ...)
    local body = object and object[name]
    if body then return body(object, ...) end
  end
end

local function stopListening(object)
  if object and object.ears then object.ears:Stop() end
end

function LuaWindowOnInit(object)
  stopListening(object)  -- OnInit runs again when a lost template is reloaded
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

-- Base class of windows: self:On('Page/Save', function() ... end), self:Part('Label', 'Page/Title').text = 'Shop'
WindowScript = class()
for _, name in ipairs { 'OnInit', 'OnOpen', 'OnClose', 'OnDestroy', 'OnRefresh' } do WindowScript[name] = function() end end
function WindowScript:OnUpdate() return true end
function WindowScript:On(path, step) self.window:OnTap(path, step) end
function WindowScript:Part(kind, path) return self.window:Part(kind, path) end

-- For OnOpen: calls `question` now and after each reconnect; AskEachDay also after a pause and at midnight.
function WindowScript:AskWhileOpen(question) AskWhileOpen.Now(self.window.Root, question) end
function WindowScript:AskEachDay(question) AskWhileOpen.EachDay(self.window.Root, question) end

-- Listens until the window is destroyed: self:Listen('CS_PacketItemEquipRes', function(answer) ... end)
function WindowScript:Listen(...)
  self.ears = self.ears or Ears()
  self.ears:Listen(...)
end
