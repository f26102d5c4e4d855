-- Walking in a room. A walk by the stick is sent step by step; for a tap on the ground, only the goal and the final
-- direction are sent, and each client finds the way.

RoomWalks = {}

local kReportSeconds = 0.25
local kPadRadius = 0.42

local function send(place, direction, isLast)
  AskServer('CS_PacketRoomWalkReq', { posx = place.x, posy = place.y, posz = place.z, dirx = direction.x,
                                        dirz = direction.z, finalstep = isLast, tick = Client.Instance:ServerTime() })
end

function RoomWalks.TellPlace(me) send(me:GetPosition(), me.node:Forward(), true) end

-- Returns the height of the floor. The dancers' pads on a stage are a little higher.
local function floorAt(room, place)
  local ground = WalkGround.Instance and WalkGround.Instance:Nearest(place).y
  for index = 1, RoomSlots.dancers do
    local pad = room.Scene.positions[index]:Position()
    if (pad.x - place.x) ^ 2 + (pad.z - place.z) ^ 2 < kPadRadius ^ 2 then return math.max(pad.y, ground or pad.y) end
  end
  return ground or place.y
end

-- Routine for the player's avatar while it is steered: calls `tell(isLast)` at intervals, and once at the end.
function ReportSteps(me, tell, eachFrame)
  local untilReport  -- seconds; nil while the avatar stands
  while true do
    while me:frozen() do wait() end  -- a held avatar is not at its own place
    if me.isMoving then
      if eachFrame then eachFrame() end
      untilReport = (untilReport or kReportSeconds) - Time.Frame()
      if untilReport <= 0 then
        tell(false)
        untilReport = kReportSeconds
      end
    elseif untilReport then
      untilReport = nil
      tell(true)
    end
    wait()
  end
end

function RoomWalks.Report(room, me)
  local function stayOnFloor()
    local place = me:GetPosition()
    me:SetPosition(Vector3(place.x, floorAt(room, place), place.z))
  end
  ReportSteps(me, function(isLast) send(me:GetPosition(), me.node:Forward(), isLast) end,
    not RoomKinds.IsSocial(room) and stayOnFloor or nil)
end

-- Returns where a walk to `point` ends: on the ground, and in front of anybody who stands there.
local function stopAt(room, role, point)
  local kStep, from = 0.25, role:GetPosition()
  local ground, way = WalkGround.Instance, Vector3(from.x - point.x, 0, from.z - point.z)
  local length, back, place = math.sqrt(way.x ^ 2 + way.z ^ 2), 0, nil
  repeat
    local share = length > 0 and math.min(back / length, 1) or 0
    place = Vector3(point.x + way.x * share, point.y, point.z + way.z * share)
    if ground then place = ground:Nearest(place) end
    back = back + kStep
  until back > length + kStep or RoomSpots.IsFree(room, role, place)
  return place
end

-- Walks to `point`. `arrived` runs there, unless the walk is interrupted.
function RoomWalks.To(room, point, arrived)
  local me = RoomKinds.IsSocial(room) and room:GetMyRole()
  if not me or me.isMoving or me:frozen() or me.player.driversn ~= 0 or Room.iswaitingenterposres then return end
  if me.player.pos ~= Qm.SOCIAL_ROOM_POS.POS_NONE then return RoomSpots.Leave(room, point, arrived) end
  point = stopAt(room, me, point)  -- players who enter see the avatar there
  me.player.posx, me.player.posy, me.player.posz = point.x, point.y, point.z  -- reserves the place
  send(point, WalkAlong(me, point, arrived), true)
end

function Room:RoomWalkRes(stream)
  local step = Messages.Read('CS_PacketRoomWalkRes', stream)
  local slot, role = RoomSlots.Of(self, step.usersn), self:GetRole(step.usersn)
  if not slot or self.phase ~= 'waiting' then return end
  slot.posx, slot.posy, slot.posz, slot.dirx, slot.dirz = step.posx, step.posy, step.posz, step.dirx, step.dirz
  slot.action = 0
  if not role or step.usersn == RoleManager.Instance:UID() then return end
  local place = Vector3(step.posx, step.posy, step.posz)
  local function arrive()  -- turns as sent, not as it walked: the two differ along a wall
    role:SetDirection(Vector3(step.dirx, 0, step.dirz))
    role:TakePassenger(false)
  end
  if RoomKinds.IsSocial(self) and step.finalstep and not role.isSteered then
    return WalkAlong(role, stopAt(self, role, place), arrive)
  end
  if not role.isSteered then role:Controller():StopMove() end  -- the player has taken the stick during a walk
  role.isSteered = not step.finalstep
  for i, corner in ipairs(step.pos) do
    local facing = step.dir[i] or { x = 0, z = 0 }
    role:MoveTo(Vector3(corner.x, corner.y, corner.z), Vector3(facing.x, 0, facing.z), false)
  end
  role:MoveTo(place, Vector3(0, 0, 0), step.finalstep)
  if step.finalstep then WhenArrived(role:Controller(), arrive) end
end
