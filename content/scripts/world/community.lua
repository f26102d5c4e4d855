-- The town square: what can be tapped there, who is there, and how the player comes in.

Community = Community or {}
local Square = { others = {} }
local kRunSpeed = 1.9  -- units a second, on a square that is some twenty wide

-- What the houses open. Signs without a window are of houses that are still being built.
local function entrances(scene)
  for i = 0, scene:ChildCount() - 1 do
    local node = scene:Child(i)
    if node.name:sub(1, 6) == 'touch_' then
      local sign = scene:Find('board_' .. node.name:sub(7))
      local notes = sign and sign:GetComponent 'Notes'
      local window = notes and notes:Get 'window' or ''
      if window ~= '' and window ~= 'UnopenWindow' then
        node:AddComponent('BuildingEntrance').window = window
      else
        node:AddComponent('UnopenBuilding').budingName = notes and notes:Get 'label' or ''
      end
    end
  end
end

local function visit(node, call)
  call(node)
  for i = 0, node:ChildCount() - 1 do visit(node:Child(i), call) end
end

-- Marks to sit on take taps, and are known by their kind and number.
local function seats(scene)
  Seats = {}
  visit(scene, function(node)
    if node.name:sub(1, 5) ~= 'seat_' then return end
    local notes = node:GetComponent 'Notes'
    if not notes then return end
    Seats[#Seats + 1] = { node = node, spot = notes:Number('spot', 0), point = notes:Number('point', 0) }
    local box = node:AddComponent 'BoxCollider'
    box.size = Vector3(0.6, 0.6, 0.6)
    node:AddComponent 'SceneSeat'
  end)
end

local function ground(scene)
  local area = scene:Find 'walk_area'
  if not area then return end
  area:AddComponent 'WalkGround'
  local collider = area:AddComponent 'MeshCollider'
  collider.mesh = area:GetComponent('MeshRenderer').mesh
end

-- Taps

function WalkGround:WalkTo(point)
  local me = RoleManager.Instance:Self()
  if not me or me.isMoving then return end
  WalkAlong(me, point)
  Square.tell(me, point)
end

function SceneSeat:Use()
  local me = RoleManager.Instance:Self()
  if not me then return end
  for _, seat in ipairs(Seats) do
    if seat.node == self.node and not Square.taken(seat) then
      me:MoveAndTryToUseObj(self.node, seat.spot, seat.point, self.node:Position(), 0)
      return
    end
  end
end

function Square.taken(seat)
  for _, role in pairs(Square.others) do
    if role.seat and role.seat.spot == seat.spot and role.seat.point == seat.point then return true end
  end
end

function Square.tell() end

-- People

local function stand(role, scene, mark)
  local place = scene.positions[mark]
  if place then
    role:SetPosition(place:Position())
    role.node:SetAngles(place:Angles())
  end
end

function NewRole(data)
  local node = PrefabManager.Load(data.Name, 'Avatar/Role', RoleManager.Instance:RoleRoot())
  local role = node:AddComponent 'Role'
  role:SetData(data, false, false)
  role:PlayAnimation('daiji001', 0, 0, 1, false)
  RoleManager.Instance:AddRole(data.ID, role)
  return role
end

function Square.enter()
  local controller = SceneManager.Instance:CurrentController()
  local scene = controller.m_Scene and controller.m_Scene:Parent() or controller.node
  RoleManager.Instance:RoleRoot():SetLocalScale(Vector3(1, 1, 1))
  ground(scene)
  entrances(scene)
  seats(scene)
  Square.others = {}
  local self = RoleManager.Instance:SelfData()
  if self then
    RoleManager.Instance:DestroyRole(self.ID)
    local me = NewRole(self)
    me:Controller().mSpeed = kRunSpeed
    stand(me, controller, 13)
    me:ShowName(true, false)
  end
end

ClientMsgDispatcher.Instance:Register(MsgHandle.MH_WorkLead, MsgAction.MA_WorkLead, function(pars)
  if pars[1] == WorkLead.Step.Enter_World then Square.enter() end
end)
