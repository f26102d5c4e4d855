-- Announces the next singer in a karaoke room with two players or more, whenever the first in the queue changes.

local function nextSinger(room)
  local waits = room.phase == 'waiting' and room.RoomInfo.state == Qm.FIELD_STATE.FIELD_STATE_WAIT
  return waits and room.knowsSongs and room.Singers[1] or 0
end

local function tellTurn()
  local room = Room.CurrentRoom()
  if not room or room.RoomInfo.roomkind ~= Qm.ROOMKIND.ROOMKIND_KTV then return end
  local id = nextSinger(room)
  if id == (room.calledSinger or 0) then return end
  room.calledSinger = id
  local singer, song = room:GetRoleData(id), MusicManager.Instance:GetSingSongData(room.Songs[1] or 0)
  if not singer or not song or room:GetSNSPlayerNum() < 2 then return end
  Raise(MsgHandle.MH_Chat, MsgAction.MA_RoomTip, Text('karaoke_next', Room.ChatName(id, singer.nick, true), song:Name()))
  if id == RoleManager.Instance:UID() then Hint 'karaoke_your_turn' end
end

Ears():Listen(MsgHandle.MH_Room, MsgAction.MA_Refresh, tellTurn)
