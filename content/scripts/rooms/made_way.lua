-- Tells a player who kept the others waiting why the server has moved her on: once she touches the screen again.

MadeWay = {}

-- Says nothing if `isOver(room)` by then.
function MadeWay.Tell(text, isOver)
  local number, since = Room.CurrentRoom().RoomInfo.roomno, Time.Real()
  Game.Instance:StartRoutine(function()
    while GameUpdater.Instance.latestDeed <= since do wait() end
    local room = Room.CurrentRoom()
    if room and room.RoomInfo.roomno == number and not (isOver and isOver(room)) then Hint(text) end
  end)
end

-- For what a new connection shows, since the message was lost with the old one. `isGone`: her place, or her song. What she
-- did herself is no news.
function MadeWay.TellIfMissed(isGone, text)
  local kSilent = 30  -- seconds: the shortest time after which she is moved on
  if isGone and Time.Real() >= GameUpdater.Instance.latestDeed + kSilent then MadeWay.Tell(text) end
end

local watch = body(Room, 'EnterAudienceSlotRes')
function Room:EnterAudienceSlotRes(stream)
  watch(self, stream)
  local moved = Messages.Read('CS_PacketEnterAudienceSlotRes', stream)
  if moved.hasMadeWay and moved.newslot == self:SelfSlot() then MadeWay.Tell('room_made_way', RoomSlots.Dances) end
end
