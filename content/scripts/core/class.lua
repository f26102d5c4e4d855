-- Script classes for components and windows. A component whose template says luaClass="Lantern" gets an object of the
-- global class Lantern beside it, with the component as `component`; its Wake, Start, Update ... run the class's own.
--
--   Lantern = class()
--   function Lantern:Start() self.component.node:SetActive(true) end
--
-- A script that adds the component names the class at once: node:AddComponent 'LuaBehaviour'.luaClass = 'Lantern'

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

-- Each frame runs a small step of the garbage collector. Since allocations run it, too, a window that opens
-- during a round could trigger a whole cycle: so each step lets scripts allocate some memory for free.
local kStepSize = 11  -- bytes, as a power of 2
local kAdvance = 1024  -- KB allocated for free: more than an opening window takes
collectgarbage('incremental', 0, 0, kStepSize)
function DoLuaGc()
  if collectgarbage('step', 0) then return false end
  collectgarbage('step', -kAdvance)
  return true
end
