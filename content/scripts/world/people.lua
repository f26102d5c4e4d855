-- The other players on the square and their actions, as sent by the server.

-- By user number: { id, data once received, missedNews after a reconnect, and what Crowd keeps }. Only the nearest have
-- a `role`.
People = { known = {} }

local function ask(id)
  if id == RoleManager.Instance:UID() or People.known[id] then return end
  People.known[id] = { id = id }
  AskServer('CS_PacketUserinfoDetailReq', { targetsn = id })
end

local function forget(id)
  if People.known[id] then Crowd.Hide(People.known[id]) end
  People.known[id] = nil
end

local function forgetAll()
  for id in pairs(People.known) do forget(id) end
end

local function arrive(detail)
  local person = detail.baseinfo and People.known[detail.baseinfo.usersn]
  if not person then return end
  person.data, person.missedNews = RoleData(), nil
  person.data:UpdateUserInfoDetail(detail)
  if person.role then person.role:UpdateData(person.data) end
end

-- Requests the record of a player who enters. If the player is known already, the looks have changed.
local function enters(id)
  local person = People.known[id]
  if person and person.data then AskServer('CS_PacketUserinfoDetailReq', { targetsn = id }) else ask(id) end
end

-- Returns a handler for messages about one player, which ignores unknown players.
local function about(does)
  return function(message)
    local person = People.known[message.usersn]
    if person and person.data then does(person, message) end
  end
end

local function placeOf(walk) return WalkGround.Instance:Nearest(Vector3(walk.posx, 0, walk.posz)) end

local otherWalks = about(function(person, message) Crowd.Send(person, placeOf(message)) end)

local function askForSeat(spot, point) AskServer('CS_PacketRoomEnterPosReq', { pos = spot, point = point }) end

function People.ShowSelf()
  local me = RoleManager.Instance:Self()
  if me and me.isNew then me:Hide(false) end
end

-- The server offers a free spot. A player who has chosen a spot, or reconnects, reports that one instead; a
-- walking player reports it on arrival.
local function takeSpot(message)
  local me = RoleManager.Instance:Self()
  if not me then return end
  People.ShowSelf()
  local walk = me:Controller()
  if me.seat then
    askForSeat(me.seat.spot, me.seat.point)
  elseif walk.targetObj then
    askForSeat(walk.targetPos, walk.targetpoint)
  elseif me.isNew and not walk.mMoving then
    me:StandUp(placeOf(message), Vector3(0, 0, -1))
  else
    WhenArrived(walk, People.TellPlace)
  end
  me.isNew = false
end

local otherSits = about(function(person, message)
  local seat = FindSeat(message.pos, message.point)
  if seat then Crowd.Send(person, seat.node:Position(), seat) end
end)

-- Gets the avatar off a seat that somebody else has got: it had set out without waiting for the answer.
local function loseSeat()
  local me = RoleManager.Instance:Self()
  if not me then return end
  if me.seat then me:StandUp(BesideSeat(me), Vector3(0, 0, 0)) end
  People.Halt()
end

local heard = {
  CS_PacketChannelenterRes = function()  -- after a change of channel, or a reconnect
    for id, person in pairs(People.known) do
      if person.data then person.missedNews = true else People.known[id] = nil end
    end
    AskServer 'CS_PacketUserlistReq'
  end,
  CS_PacketUserlistRes = function(message)
    local here = {}
    for _, info in ipairs(message.userinfo) do
      if info.location == Qm.LOCATION.LOBBY then
        here[info.usersn] = true
        local person = People.known[info.usersn]
        if not person or person.missedNews then enters(info.usersn) end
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
  CS_PacketRoomEnterPosRes = function(message)
    if Helper.CheckServerErrorCode(message.res) then otherSits(message) else loseSeat() end
  end,
  CS_PacketRoomSnsActionRes = about(function(person, message) Crowd.Act(person, message.action) end),
}

function People.Enter()
  forgetAll()
  if not People.ears then
    People.ears = Ears()
    for name, handler in pairs(heard) do
      People.ears:Listen(name, function(message) if People.here then handler(message) end end)
    end
  end
  People.here = true
  Crowd.Watch(People.known)
  AskServer 'CS_PacketUserlistReq'
end

function People.Leave()
  People.here = false
  Crowd.Rest()
  forgetAll()
end

-- Stops handling messages. Signing out ends all avatars some frames before the square and the connection.
Ears():Listen(MsgHandle.MH_RESET, MsgAction.MA_RESET, function()
  People.here = false
  Crowd.Rest()
end)

function People.Taken(seat)
  for _, person in pairs(People.known) do
    if person.seat == seat then return true end
  end
  return false
end

function People.TellPlace()
  local place = RoleManager.Instance:Self():GetPosition()
  AskServer('CS_PacketRoomWalkReq', { posx = place.x, posy = place.y, posz = place.z, finalstep = true })
end

-- Stops the player's avatar on its way, and tells the others where it stays.
function People.Halt()
  local me = RoleManager.Instance:Self()
  me:EndMoving()
  WhenArrived(me:Controller(), People.TellPlace)  -- an avatar on the carousel steps down first
end
