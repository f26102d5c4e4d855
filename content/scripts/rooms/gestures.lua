-- Gestures of two avatars in a room, and the menu of gestures for one.

local alone = { { 1, 'room_wave' }, { 2, 'room_clap' }, { 4, 'room_cheer' }, { 6, 'room_dance' } }  -- code and text

function Room:playInteractAnim(code, sourcesn, targetsn)
  local giver, receiver = self:GetRole(sourcesn), self:GetRole(targetsn)
  local gives, receives = InteractSendWindow.getAnimName(code)
  if not giver or not receiver or giver.seat or receiver.seat or gives == '' then return end
  for _, role in ipairs { giver, receiver } do
    if role.isMoving then role:EndMoving() end
    EndGesture(role)
    if not role:frozen() then role.ownPlace = role:GetPosition() end
  end
  self:SetInteractivePos(giver, receiver)
  giver:PlayAnimation(gives, 0.2, 0, 1, false)
  receiver:PlayAnimation(receives, 0.2, 0, 1, false)
end

function Room:OnRoomTakePosRes(stream)
  local notice = Messages.Read('CS_PacketRoomSnsActionRes', stream)
  local slot, role = RoomSlots.Of(self, notice.usersn), self:GetRole(notice.usersn)
  if not slot or notice.usersn == RoleManager.Instance:UID() then return end  -- own actions are shown already
  slot.action = notice.action
  if role and not RoomRound.HasPeople() then role:TakeAction(notice.action) end
end

local isAtRest = body(Room, 'IsRolePlayIdleAnim')
function Room:IsRolePlayIdleAnim(role) return not RoomRound.HasPeople() and isAtRest(self, role) end

local function isFree(slot)
  return slot.pos == Qm.SOCIAL_ROOM_POS.POS_NONE and slot.driversn == 0 and #slot.passengersn == 0
end

local function perform(action)
  local room = Room.CurrentRoom()
  local me = room and room:GetMyRole()
  if not me or me:frozen() or me:Controller().mMoving then return end
  me.player.action = action
  me:TakeAction(action)
  Room.SendRoomTakePos(action)
end

function InteractWindow:OfferGestures(finger)
  local me = Room.CurrentRoom() and Room.CurrentRoom():GetMyRole()
  if not me then return end
  if not isFree(me.player) or me:MountID() ~= 0 then
    return TopUI.Instance:ShowTip(Text 'room_stand_first', 1, nil)
  end
  local menu = {}
  for i, gesture in ipairs(alone) do
    menu[i] = MenuButton { _name = Text(gesture[2]), _callBack = function() perform(gesture[1]) end }
  end
  Qm.UIManager.OpenWindow('PopupMenuWindow', { finger, menu })
end
