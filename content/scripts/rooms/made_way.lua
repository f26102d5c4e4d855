-- Tells a player why she watches now or why her song is gone, since she was idle or offline. Waits for her next touch.

MadeWay = {}

-- Shows `text` at the player's next touch, unless the player has left the room or `isOver(room)` by then.
function MadeWay.Tell(text, isOver)
  local number, since = Room.CurrentRoom().RoomInfo.roomno, Time.Real()
  Game.Instance:StartRoutine(function()
    while GameUpdater.Instance.latestDeed <= since do wait() end
    local room = Room.CurrentRoom()
    if room and room.RoomInfo.roomno == number and not (isOver and isOver(room)) then Hint(text) end
  end)
end

local watch = body(Room, 'EnterAudienceSlotRes')
function Room:EnterAudienceSlotRes(stream)
  watch(self, stream)
  local moved = Messages.Read('CS_PacketEnterAudienceSlotRes', stream)
  if moved.hasMadeWay and moved.newslot == self:SelfSlot() then MadeWay.Tell('room_made_way', RoomSlots.Dances) end
end
