-- Who else is on the square, and what they do there, as the server tells it.

People = { known = {} }  -- by user number: false while asked for, then the avatar

local client = function() return Client.Instance.tcpClient.Channel end

function People.Send(name, fields)
  local request = Messages.New(name)
  for field, value in pairs(fields or {}) do request[field] = value end
  client():Send(request)
end

local function ask(id)
  if id == RoleManager.Instance:UID() or People.known[id] ~= nil then return end
  People.known[id] = false
  People.Send('CS_PacketUserinfoDetailReq', { targetsn = id })
end

local function forget(id)
  RoleManager.Instance:DestroyRole(id)
  People.known[id] = nil
end

local function arrive(detail)
  local id = detail.baseinfo and detail.baseinfo.usersn
  if not id or People.known[id] ~= false then return end
  local data = RoleData()
  data:UpdateUserInfoDetail(detail)
  local role = NewRole(data)
  role.isNew = true  -- stands at once where it is first heard of
  role:ShowName(true, false)
  People.known[id] = role
end

local function sit(role, seat)
  if role.isNew then return role:UseObject(seat.spot, seat.point, seat.node:Position(), Vector3(0, 0, 0)) end
  role:MoveAndTryToUseObj(seat.node, seat.spot, seat.point, seat.node:Position(), 0)
end

-- Messages tell of one player each.
local function about(does)
  return function(message)
    local role = People.known[message.usersn]
    if not role then return end
    does(role, message)
    role.isNew = false
  end
end

local heard = {
  CS_PacketChannelenterRes = function()  -- another channel, or the line is back
    for id, role in pairs(People.known) do
      if not role then People.known[id] = nil end
    end
    People.Send 'CS_PacketUserlistReq'
  end,
  CS_PacketUserlistRes = function(message)
    local here = {}
    for _, info in ipairs(message.userinfo) do
      if info.location == Qm.LOCATION.LOBBY then
        here[info.usersn] = true
        ask(info.usersn)
      end
    end
    for id in pairs(People.known) do
      if not here[id] then forget(id) end
    end
  end,
  CS_PacketUserinfoDetailRes = arrive,
  CS_PacketEnterUserRes = function(message) ask(message.baseinfo.usersn) end,
  CS_PacketLeaveUserRes = function(message) forget(message.usersn) end,
  CS_PacketRoomWalkRes = about(function(role, message)
    local place = WalkGround.Instance:Nearest(Vector3(message.posx, 0, message.posz))
    if role.isNew then role:StandUp(place, Vector3(0, 0, -1)) else WalkAlong(role, place) end
  end),
  CS_PacketRoomEnterPosRes = about(function(role, message)
    local seat = FindSeat(message.pos, message.point)
    if seat then sit(role, seat) end
  end),
  CS_PacketRoomSnsActionRes = about(function(role, message) role:TakeAction(message.action) end),
}

function People.Enter()
  for id, role in pairs(People.known) do
    if role then RoleManager.Instance:DestroyRole(id) end
  end
  People.known = {}
  if not People.hears then
    People.hears = true
    for name, handler in pairs(heard) do
      local ids = Messages.New(name)
      LuaCallHostFunctions.RegisterMessage(ids.id1, ids.id2, function(stream)
        if People.here then handler(Messages.Read(name, stream)) end
      end)
    end
  end
  People.here = true
  People.Send 'CS_PacketUserlistReq'
end

function People.Leave()
  People.here = false
  for id, role in pairs(People.known) do
    if role then RoleManager.Instance:DestroyRole(id) end
  end
  People.known = {}
end

-- The others, with their names and those of the houses, step aside for a look at the own avatar.
function People.StepAside(on)
  if Room.CurrentRoom() then return RoomAvatars.StepAside(Room.CurrentRoom(), on) end
  CameraControl.Instance:SetEnabled(true)  -- the room may have ended meanwhile
  for _, role in pairs(People.known) do
    if role then role:Hide(on) end
  end
  Signs.Show(not on)
end

function People.Taken(seat)
  for _, role in pairs(People.known) do
    if role and role.seat and role.seat.spot == seat.spot and role.seat.point == seat.point then return true end
  end
  return false
end

-- The own avatar stops on its way, and the others see it stay there.
function People.Halt()
  local me = RoleManager.Instance:Self()
  me:EndMoving()
  local place = me:GetPosition()
  People.Send('CS_PacketRoomWalkReq', { posx = place.x, posy = place.y, posz = place.z, finalstep = true })
end
