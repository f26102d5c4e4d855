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
  if not id or People.known[id] == nil then return end
  local data = RoleData()
  data:UpdateUserInfoDetail(detail)
  if People.known[id] then return People.known[id]:UpdateData(data) end
  local role = NewRole(data)
  role.isNew = true  -- stands at once where it is first heard of
  role:ShowName(true, false)
  People.known[id] = role
end

-- Whoever comes in once more looks different now.
local function enters(id)
  if People.known[id] then People.Send('CS_PacketUserinfoDetailReq', { targetsn = id }) else ask(id) end
end

local function sit(role, seat)
  if role.seat and role.seat.spot == seat.spot and role.seat.point == seat.point then return end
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

local function placeOf(walk) return WalkGround.Instance:Nearest(Vector3(walk.posx, 0, walk.posz)) end

local otherWalks = about(function(role, message)
  if role.isNew then role:StandUp(placeOf(message), Vector3(0, 0, -1)) else WalkAlong(role, placeOf(message)) end
end)

-- The server offers a free spot. Who has chosen one already, or was here before the line broke, says so instead.
local function takeSpot(message)
  local me = RoleManager.Instance:Self()
  if not me then return end
  if me.isNew and not me.seat and not me:Controller().mMoving then
    me:StandUp(placeOf(message), Vector3(0, 0, -1))
  elseif me.seat then
    People.Send('CS_PacketRoomEnterPosReq', { pos = me.seat.spot, point = me.seat.point })
  elseif not me:Controller().mMoving then
    People.TellPlace()
  end
  me.isNew = false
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
  CS_PacketEnterUserRes = function(message) enters(message.baseinfo.usersn) end,
  CS_PacketLeaveUserRes = function(message) forget(message.usersn) end,
  CS_PacketRoomWalkRes = function(message)
    if message.usersn == RoleManager.Instance:UID() then takeSpot(message) else otherWalks(message) end
  end,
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

function People.Taken(seat)
  for _, role in pairs(People.known) do
    if role and role.seat and role.seat.spot == seat.spot and role.seat.point == seat.point then return true end
  end
  return false
end

function People.TellPlace()
  local place = RoleManager.Instance:Self():GetPosition()
  People.Send('CS_PacketRoomWalkReq', { posx = place.x, posy = place.y, posz = place.z, finalstep = true })
end

-- The own avatar stops on its way, and the others see it stay there.
function People.Halt()
  RoleManager.Instance:Self():EndMoving()
  People.TellPlace()
end
