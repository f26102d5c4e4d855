-- What avatars do for each other in a room, and the menu that offers it.

local kInteraction = 323     -- sub-type of items that two avatars play together
local kValuePerSecond = 10000
local kNearby = 25           -- in the room's measure of distance

-- These belong to everybody: no shop offers them.
local together = {
  { ID = 23501, Name = 'High Ten', clip = 'high_ten', text = 'room_high_ten' },
  { ID = 23502, Name = 'Hug', clip = 'hug', text = 'room_hug' },
}
for _, item in ipairs(together) do
  ItemDataManager.Instance:AddItem(Item {
    ID = item.ID, Name = item.Name, Type = Qm.BIGTYPE.BIGTYPE_ITEM, SubType = kInteraction, Avatar = 'star',
    Gender = Gender.Both, BagType = BagType.NUM, Quality = 1, Value = 4 * kValuePerSecond,
    Halo = item.clip .. '_left#' .. item.clip .. '_right' })
end

GlobalConfig.Add { LAST_FREE_INTERACTION = together[#together].ID }

local alone = { { 1, 'room_wave' }, { 2, 'room_clap' }, { 4, 'room_cheer' }, { 6, 'room_dance' } }  -- social actions

function Room:playInteractAnim(code, sourcesn, targetsn)
  local giver, receiver = self:GetRole(sourcesn), self:GetRole(targetsn)
  local gives, receives = ItemDataManager.Instance:GetItem(code).Halo:match '^(.+)#(.+)$'
  if not giver or not receiver or giver.seat or receiver.seat or not gives then return end
  for _, role in ipairs { giver, receiver } do
    if role.isMoving then role:EndMoving() end
  end
  self:SetInteractivePos(giver, receiver)
  giver:PlayAnimation(gives, 0.2, 0, 1, false)
  receiver:PlayAnimation(receives, 0.2, 0, 1, false)
end

local function isFree(slot)
  return slot.pos == Qm.SOCIAL_ROOM_POS.POS_NONE and slot.driversn == 0 and #slot.passengersn == 0
end

local function nearest(room, me)
  local found, least = nil, kNearby
  for _, id in ipairs(room:GetShowingRoleIds()) do
    local slot, distance = RoomSlots.Of(room, id), room:GetDistance(me, id)
    if id ~= me and slot and room:PlayerInSofa(id) and isFree(slot) and distance <= least then
      found, least = slot.baseinfo, distance
    end
  end
  return found
end

local function perform(action)
  local room = Room.CurrentRoom()
  local me = room and room:GetMyRole()
  if not me or me:frozen() or me:Controller().mMoving then return end
  me.player.action = action
  me:TakeAction(action)
  Room.SendRoomTakePos(action)
end

function RoomWindow:OfferGestures(finger)
  local room, id = Room.CurrentRoom(), RoleManager.Instance:UID()
  local me = room:GetMyRole()
  if not me then return end
  if not isFree(me.player) then return TopUI.Instance:ShowTip(Helper.GetLanguage 'room_stand_first', 1, nil) end
  local menu = {}
  local function offer(text, act) menu[#menu + 1] = MenuButton { _name = text, _callBack = act } end
  if me:MountID() == 0 then
    for _, gesture in ipairs(alone) do offer(Helper.GetLanguage(gesture[2]), function() perform(gesture[1]) end) end
  end
  local partner = room:PlayerInSofa(id) and nearest(room, id)
  for _, item in ipairs(partner and together or {}) do
    offer(Helper.GetLanguage(item.text), function()
      People.Send('CS_PacketRoomActionReq', { itemcode = item.ID, targetsn = partner.usersn })
    end)
  end
  if #menu == 0 then return TopUI.Instance:ShowTip(Helper.GetLanguage 'room_stand_first', 1, nil) end
  Qm.UIManager.OpenWindow('PopupMenuWindow', { finger, menu })
end
