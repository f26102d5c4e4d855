-- Riding along on another player's mount.

RoomRides = {}

local kRideAlong = 8400
local kStepAside = 0.8  -- units from the mount at which a passenger gets off
local question = ''  -- the latest question to the player about a ride

function Room:OnRoomHideInviteRes(stream)
  local offer = Messages.Read('CS_PacketInviteHidemeRes', stream)
  if not Helper.CheckServerErrorCode(offer.res) or offer.walkersn ~= RoleManager.Instance:UID() then return end
  NoticeMsgMgr.Ins:add(NoticeClassName.CS_PacketInviteHidemeRes, offer)
end

-- Asks the player about a ride that was offered, unless one of the two has left, or the player rides already.
function NoticeMsgMgr:OfferRide(offer)
  local room = Room.CurrentRoom()
  local driver, own = room and RoomSlots.Of(room, offer.driversn), room and room:GetMyPlayer()
  if not driver or not own or own.driversn ~= 0 then return end
  local function answer(agree)
    return function()
      self:Answered(NoticeClassName.CS_PacketInviteHidemeRes)
      AskServer('CS_PacketInviteHideResponsReq', { driversn = offer.driversn, agree = agree })
    end
  end
  question = Text('room_ride_offer', Room.ChatName(offer.driversn, offer.inviternick, false))
  Box.Ask(Text(kRideAlong), question, answer(true), answer(false))
end

-- Closes the question about a ride: the player asked for one at the same moment, and rides already.
local function takeOfferBack()
  NoticeMsgMgr.Ins:Forget(NoticeClassName.CS_PacketInviteHidemeRes)
  local box = Qm.UIManager.GetWindow 'MessageBoxWindow'
  if box and box:IsOpen() and box.param[2] == question then Qm.UIManager.CloseWindow('MessageBoxWindow', true) end
end

-- Notes that passengers have got on a ride, or off.
function Room:OnRoomHideUpdateRes(stream)
  local change = Messages.Read('CS_PacketHideUpdateRes', stream)
  for _, id in ipairs(change.walkersn) do
    local slot = RoomSlots.Of(self, id)
    if slot then slot.driversn = change.on_off and change.driversn or 0 end
  end
  local driver, aboard = RoomSlots.Of(self, change.driversn), {}
  for _, slot in ipairs(self.Players) do
    if slot.baseinfo and slot.driversn == change.driversn then aboard[#aboard + 1] = slot.baseinfo.usersn end
  end
  if driver then driver.passengersn = aboard end
  local own = self:GetMyPlayer()
  if own and own.driversn ~= 0 then takeOfferBack() end
  self:UpdateRoles()
  -- Reports the driver's place, where passengers get off: the server does not know the marks of the start.
  local isHers = change.on_off and change.driversn == RoleManager.Instance:UID() and driver
  if isHers and driver.posx == 0 and driver.posz == 0 then RoomWalks.TellPlace(self:GetMyRole()) end
  RoomFlow.Changed()
end

local function getOff(room, role)
  local place, ground = role.node:ToWorld(Vector3(kStepAside, 0, 0)), WalkGround.Instance
  role:SetPosition(ground and ground:Nearest(place) or place)
  ComeToRest(role)
  if role == room:GetMyRole() then RoomWalks.TellPlace(role) end
end

function RoomRides.SeatPassengers(room)
  for index = 0, RoomSlots.avatars - 1 do
    local role = room:RoleAt(index)
    local rides = role and role.player and role.player.driversn ~= 0
    if rides and not role.ridesAlong then
      if role.isMoving then role:EndMoving() end
      role:Controller():StopMove()
    elseif role and role.ridesAlong and not rides then
      getOff(room, role)
    end
    if role then role.ridesAlong = rides end
  end
  for index = 0, RoomSlots.avatars - 1 do
    local role = room:RoleAt(index)
    if role then role:TakePassenger(true) end
  end
end
