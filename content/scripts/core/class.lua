-- Script classes for components and windows. A component whose template says luaClass="Lantern" gets an object of the
-- global class Lantern beside it, with the component as `component`; its Wake, Start, Update ... run the class's own.
--
--   Lantern = class()
--   function Lantern:Start() self.component.node:SetActive(true) end

function class(base)
  local new = setmetatable({}, { __index = base })
  new.__index = new
  return new
end

local function find(name)
  local found = _G
  for part in name:gmatch('[^.]+') do found = found and found[part] end
  return found
end

function NewScriptObject(name, component)
  local type = find(name)
  if not type then error('there is no script class ' .. name) end
  return setmetatable({ component = component }, type)
end

local kGarbageAtOnce = 150  -- KB: a small part of a frame
function DoLuaGc() return not collectgarbage('step', kGarbageAtOnce) end
