-- Adds the ground and the seats to a scene, so that avatars can walk and sit there.

Scenery = {}
Seats = {}  -- seats of the current scene

local function visit(node, call)
  call(node)
  for i = 0, node:ChildCount() - 1 do visit(node:Child(i), call) end
end

-- Lists the marks to sit on, by kind and number, and makes them take taps.
local function seats(scene)
  Seats = {}
  visit(scene, function(node)
    if node.name:sub(1, 5) ~= 'seat_' then return end
    local notes = node:GetComponent 'Notes'
    if not notes then return end
    Seats[#Seats + 1] = { node = node, spot = notes:Number('spot', 0), point = notes:Number('point', 0) }
    local box = node:AddComponent 'BoxCollider'
    box.size = Vector3(0.6, 0.6, 0.6)
    if Seats[#Seats].spot == Qm.SOCIAL_ROOM_POS.POS_SWIM then  -- the pool's mark lies below the ground
      box.center, box.size = Vector3(0, 0.4, 0), Vector3(1, 0.4, 1)
    elseif Seats[#Seats].spot == Qm.SOCIAL_ROOM_POS.POS_HORSE then  -- a horse's mark lies above the saddle
      box.center, box.size = Vector3(0, 0, -0.35), Vector3(0.8, 0.8, 0.8)
    end
    node:AddComponent 'SceneSeat'
  end)
end

local function ground(scene)
  local area = scene:Find 'm_Scene/walk_area'
  if not area then return end
  area:AddComponent 'WalkGround'
  local collider = area:AddComponent 'MeshCollider'
  collider.mesh = area:GetComponent('MeshRenderer').mesh
end

local function rootOf(controller) return controller.m_Scene and controller.m_Scene:Parent() or controller.node end

function Scenery.Furnish(controller, withSeats)
  ground(rootOf(controller))
  if withSeats then seats(rootOf(controller)) else Seats = {} end
end

local kPoolLength, kPoolWidth = 1.4, 0.65  -- half sizes in the mark's scale, an arm's length from the rim

function Scenery.KeepInPool(place)
  local pool = rootOf(SceneManager.Instance:CurrentController()):Find 'pool_mark'
  local inPool = pool:ToLocal(place)
  local share = math.max(1, math.sqrt((inPool.x / kPoolLength) ^ 2 + (inPool.z / kPoolWidth) ^ 2))
  return pool:ToWorld(Vector3(inPool.x / share, inPool.y, inPool.z / share))
end
