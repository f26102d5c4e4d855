-- The spots (seats, swings, ...) of a social room. The server grants each to the first player who asks for it.

RoomSpots = {}

local spots = Qm.SOCIAL_ROOM_POS
local kNowhere, kAhead = Vector3(0, 0, 0), Vector3(0, 0, 1)
local kCarouselClip = 'models/places/scenes/community/Take 001.anim'
local kCycleSeconds, kDegreesPerStep = 2, 13  -- a swing's period, and its angle per speed step
local kSides, kBodyWidth = { Vector3(1, 0, -0.5), Vector3(-1, 0, -0.5), Vector3(0, 0, -1), Vector3(0, 0, 1) }, 0.5

function RoomSpots.Use(room, seat)
  local me = room:GetMyRole()
  if not me or me:frozen() or me.isMoving then return end
  if me.player.pos == seat.spot and me.player.point == seat.point then return end
  local mayMakeWay = seat.spot == spots.POS_CLAWTOY  -- the player there leaves after a turn
  if mayMakeWay or not room:PlayerInPos(seat.spot, seat.point) then
    SecondTaps.Ignore()  -- the camera moves: a second tap could hit the ground, and stop the player
    Room.SendRoomEnterPos(seat.spot, seat.point, seat.node:Position(), seat.node:Forward())
  elseif seat.spot == spots.POS_SWING then
    Room.SendRoomPushSwing(seat.point // 2)
  else
    Helper.CheckServerErrorCode(Qm.ret_error_code.ERROR_HOUSE_POS_FULL)
  end
end

-- Gets the player off a spot. `goal`, if given, is where the avatar walks then; `arrived` runs there.
function RoomSpots.Leave(room, goal, arrived)
  room.goalAfterSpot = goal and { goal, arrived }
  Room.SendRoomEnterPos(spots.POS_NONE, 0, kNowhere, kAhead)
end

-- Puts an avatar onto the spot that its slot names.
function RoomSpots.Seat(room, role)
  local slot = role.player
  role.isBoundFor = nil
  role:UseObject(slot.pos, slot.point, kNowhere, kNowhere)
  role:UpdateHola()
  if slot.pos == spots.POS_SWING and room.currentqiuqianspeed[slot.point // 2 + 1] >= 0 then
    room:UpdateQiuqianPlayers(slot.point // 2)
  end
  if slot.pos == spots.POS_CLAWTOY and role == room:GetMyRole() then Qm.UIManager.OpenWindow('WaWaJiWindow', {}) end
end

local function getUp(room, role)
  local left = role.seat
  role.isBoundFor = nil
  role:Controller():StopMove()
  if left then role:StandUp(BesideSeat(role), kNowhere) else GoOnFoot(role) end
  local slot, next = role.player, role.player.pos
  slot.pos = spots.POS_NONE  -- a swim ring is for the water, and not for the way there
  role:UpdateHola()
  slot.pos = next
  if left and left.spot == spots.POS_SWING and room.currentqiuqianspeed[left.point // 2 + 1] >= 0 then
    room:UpdateQiuqianPlayers(left.point // 2)
  end
end

-- Returns where an avatar stands, or will stand after its walk.
local function restingPlace(role)
  local walks, slot = role:Controller().mMoving and not role.isBoundFor, role.player
  return walks and Vector3(slot.posx, slot.posy, slot.posz) or role:GetPosition()
end

-- True if nobody but `me` and passengers stands at `place`.
function RoomSpots.IsFree(room, me, place)
  for index = 0, RoomSlots.avatars - 1 do
    local other = room:RoleAt(index)
    local there = other and other ~= me and not other.ridesAlong and restingPlace(other)
    if there and (there.x - place.x) ^ 2 + (there.z - place.z) ^ 2 < kBodyWidth ^ 2 then return false end
  end
  return true
end

-- Returns a free place a step or two away, and not behind the bench or a hedge.
local function placeBeside(room, me)
  local ground, kMostCorners = WalkGround.Instance, 2
  for _, side in ipairs(kSides) do
    local place = ground:Nearest(me.node:ToWorld(side))
    local isNear = #ground:FindWay(me:GetPosition(), place) <= kMostCorners
    if isNear and RoomSpots.IsFree(room, me, place) then return place end
  end
  return me.node:ToWorld(kSides[1])
end

function Room:OnRoomEnterPos(stream)
  local answer = Messages.Read('CS_PacketRoomEnterPosRes', stream)
  local isMine, hasAsked = answer.usersn == RoleManager.Instance:UID(), Room.iswaitingenterposres
  if isMine or answer.res ~= 0 then Room.iswaitingenterposres = false end
  local slot = Helper.CheckServerErrorCode(answer.res) and RoomSlots.Of(self, answer.usersn)
  if not slot then return end
  local playedAtMachine = slot.pos == spots.POS_CLAWTOY
  slot.pos, slot.point, slot.action = answer.pos, answer.point, 0
  local role, seat = self:GetRole(answer.usersn), FindSeat(answer.pos, answer.point)
  if role then
    self:RecoverRolePos(role)
    getUp(self, role)
    role.isBoundFor = seat
    if seat then WalkToSeat(role, seat.spot, seat.node, seat.node:Position(), function()
      if role.isBoundFor == seat then RoomSpots.Seat(self, role) end
    end) end
  end
  RoomFlow.Changed()
  if not isMine or not role then return end
  local goal = self.goalAfterSpot
  self.goalAfterSpot = nil
  if seat then return end
  if goal then return RoomWalks.To(self, goal[1], goal[2]) end
  WhenArrived(role:Controller(), function()
    -- Steps aside for the next player at the claw machine, or if another avatar stands here.
    local makesWay = not hasAsked or playedAtMachine or not RoomSpots.IsFree(self, role, role:GetPosition())
    if makesWay then RoomWalks.To(self, placeBeside(self, role)) else RoomWalks.TellPlace(role) end
  end)
end

function SocialRoomWindow:OnGetUp() RoomSpots.Leave(Room.CurrentRoom()) end

function SocialRoomWindow:OnPlay()
  local me = Room.CurrentRoom():GetMyRole()
  if not me or not me.seat then return end
  if me.seat.spot == spots.POS_SWING then return Room.SendRoomPushSwing(me.seat.point // 2) end
  if me:TakeActionOnPos(1) then Room.SendRoomAction(1) end
end

-- Swings and the carousel, which the server moves

function RoomSpots.LackRides(room) return room.currentqiuqianspeed[1] < 0 end

-- Servers may list only what moves: a swing that the answer leaves out hangs still.
function RoomSpots.RestUnlisted()
  local room = Room.CurrentRoom()
  for swing, speed in ipairs(room and room.currentqiuqianspeed or {}) do
    if speed < 0 then room:SetQiuqianSpeed(swing - 1, 0) end
  end
end

function RoomSpots.StartRides(room, scene)
  room.Scene, room.currentqiuqianspeed, room.nextqiuqianspeed = scene, { -1, -1 }, { 0, 0 }
  local carousel = scene.node:AddComponent 'ClipPlayer'
  carousel:AddClip(Common.ResourceLoader.Load(kCarouselClip, 'AnimationClip'), 'Take 001')
  carousel:Play 'Take 001'
  carousel:SetSpeed('Take 001', 0)
  Room.SendRoomPosSpeedReq()
end

function Room:OnRoomPushSwing(stream)
  if RoomSpots.LackRides(self) then return end  -- the awaited speeds include this push
  local answer = Messages.Read('CS_PacketRoomPushSwingRes', stream)
  if Helper.CheckServerErrorCode(answer.res) then self:SetQiuqianSpeed(answer.point, answer.speed) end
end

-- Sets how far a swing goes. This changes only between cycles, when the seat hangs straight down, so that all players see
-- the same; from rest, a swing starts at once.
function Room:UpdateQiuQian(swing)
  local node = self.Scene and self.Scene.node:Find('swing_' .. swing)
  if not node then return end
  local step, now = math.max(0, math.min(self.nextqiuqianspeed[swing + 1], 3)), Time.Game()
  local lasted = self.currentqiuqianspeed[swing + 1] == 0 and 0 or (now - self.SwingStartTime[swing + 1]) % kCycleSeconds
  self.currentqiuqianspeed[swing + 1], self.SwingStartTime[swing + 1] = step, now - lasted
  local sway = node:GetComponent 'Sway' or node:AddComponent 'Sway'
  sway.angles, sway.seconds, sway.time = Vector3(step * kDegreesPerStep, 0, 0), kCycleSeconds, lasted
  self:UpdateQiuqianPlayers(swing)
end
