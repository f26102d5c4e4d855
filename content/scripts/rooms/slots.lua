-- The room's slots, as sent by the server.

RoomSlots = { dancers = 4, avatars = 20 }  -- numbers of slots that dance, and that may have an avatar

-- Returns the record of a slot, or nil if it is free.
function RoomSlots.At(room, index) return room:SlotID(index) ~= 0 and room.Players[index + 1] or nil end
function RoomSlots.Of(room, id) return RoomSlots.At(room, room:IDSlot(id)) end
function RoomSlots.Dances(room) return room:SelfSlot() >= 0 and room:SelfSlot() < RoomSlots.dancers end  -- the player

-- Notes a new master, who may have changed while the player was entering or offline, and not notified.
function RoomSlots.TakeHost(room, id, nick)
  local info = room.RoomInfo
  if id == info.mastersn then return end
  info.mastersn, info.masternick = id, nick
  room.isNewHost = id == RoleManager.Instance:UID() and info.roomkind ~= Qm.ROOMKIND.ROOMKIND_LADDER
  Raise(MsgHandle.MH_Chat, MsgAction.MA_ChangeMaster, Room.ChatName(id, nick, false))
end

local function readHost(room)
  for index = 0, #room.Players - 1 do
    local player = RoomSlots.At(room, index)
    if player and player.ismaster and player.baseinfo.usersn ~= room.RoomInfo.mastersn then
      RoomSlots.TakeHost(room, player.baseinfo.usersn, player.baseinfo.nick)
      if room.RoomInfo.roomkind ~= Qm.ROOMKIND.ROOMKIND_KTV then return end
      local seats, seat = room.RoomInfo.ktvpos, room:GetKtvIndex(index)
      if seat >= 0 then seats[seat + 1] = Room.KTV_POS_EMPTY end
      seats[1] = index  -- the master's seat
    end
  end
end

local function hasTeam(slot, message)
  if slot.teamidx >= Qm.TEAMIDX.TEAM_SINGLE and slot.teamidx < Qm.TEAMIDX.TEAM_MAX then return true end
  Debugger.LogError(('%s is dropped: there is no team %d'):format(message, slot.teamidx))
end

function Room:GetRoomSlotlistRes(stream)
  local answer = Messages.Read('CS_PacketRoomSlotlistRes', stream)
  for _, slot in ipairs(answer.userinfo) do
    if not hasTeam(slot, 'GetRoomSlotlistRes') then return end
  end
  if RoomKinds.Of(self).Join then RoomKinds.Of(self).Join(self, answer.userinfo) end
  local before, danced = {}, RoomSlots.Dances(self)
  for index = 0, #self.Players - 1 do before[#before + 1] = self:SlotID(index) end
  self.Players = answer.userinfo
  readHost(self)
  Tumblers.Take(self, answer.budaoweng_sn, answer.randseed)
  local dances = not RoomKinds.Of(self).voice
  self.quitsRound = self.quitsRound or dances and Room._isEnterRoom and self.isStaged and not self.Game
  Room._isEnterRoom = false
  if self:SelfSlot() < 0 then  -- out of the room, unless the reconnect is still under way
    return self.isReturning or Room.ReturnToSquare(Room.TaskLeaveCallback or Room.LeaveRoomeSceneFinish)
  end
  local isNewLine = not self.knowsPeople
  self.knowsPeople = true
  local hasWatchers = RoomKinds.Of(self).window == 'DanceWaitingWindow'
  if isNewLine and hasWatchers and danced and not RoomSlots.Dances(self) then
    MadeWay.Tell('room_missed', RoomSlots.Dances)
  end
  for _, id in ipairs(before) do
    if id ~= 0 and self:IDSlot(id) < 0 then Raise(MsgHandle.MH_Room, MsgAction.MA_LeaveRoom, id) end
  end
  if RoomRound.HasDroppedOut(self) then
    self.RoomInfo.state = Qm.FIELD_STATE.FIELD_STATE_WAIT
    SoundController.PlayIfSilent()
    return self:BackToWaiting()
  end
  if isNewLine then RoomAvatars.MakeAnew(self) end
  self:UpdateRoles()
  RoomFlow.Changed()
  RoomFlow.CheckEntered(self)
  self:CheckCountdown()
end

function Room:EnterRoomNoticeRes(stream)
  local notice = Messages.Read('CS_PacketEnterRoomNoticeRes', stream)
  local player = notice.userinfo and notice.userinfo.baseinfo
  if not player or not self:IsSlot(notice.slotidx, 'EnterRoomNoticeRes') then return end
  if not hasTeam(notice.userinfo, 'EnterRoomNoticeRes') then return end
  self.Players[notice.slotidx + 1] = notice.userinfo
  self:UpdateRoles()
  Raise(MsgHandle.MH_Room, MsgAction.MA_EnterRoom, player.usersn)
  Raise(MsgHandle.MH_Chat, MsgAction.MA_EnterRoom, Room.ChatName(player.usersn, player.nick, false))
  RoomFlow.Changed()
end

function Room:LeaveRoomNoticeRes(stream)
  local notice = Messages.Read('CS_PacketRoomLeaveNoticeRes', stream)
  local id = self:IsSlot(notice.slot, 'LeaveRoomNoticeRes') and self:SlotID(notice.slot) or 0
  if id == 0 then return end
  self.Players[notice.slot + 1] = Messages.New 'PacketSlotUserInfo'
  local seat = self:GetKtvIndex(notice.slot)
  if seat >= 0 then self.RoomInfo.ktvpos[seat + 1] = Room.KTV_POS_EMPTY end
  Raise(MsgHandle.MH_Room, MsgAction.MA_LeaveRoom, id)
  Raise(MsgHandle.MH_Chat, MsgAction.MA_LeaveRoom, Room.ChatName(id, notice.nick, false))
  self:UpdateRoles()
  RoomFlow.Changed()
  self:CheckCountdown()
end

-- Notes whether the singer's client is in the background. For other players it does not matter.
function Room:OnQieHouTaiRes(stream)
  local notice = Messages.Read('CS_PacketHoutaiRes', stream)
  if notice.usersn == self.Singers[1] then Raise(MsgHandle.MH_Sing, MsgAction.MA_SingerQiehoutai, notice.houtai) end
end

-- A present's effect shows how many were given. Equal presents during the effect are added up beside it.
local kEffectSeconds = 4
local function countPresents(room, gift)
  local row, now = room.latestPresents, Time.Real()
  local isRepeated = row and row.item == gift.itemcode and now - row.time < kEffectSeconds
  room.latestPresents = { item = gift.itemcode, time = now, count = gift.itemcnt + (isRepeated and row.count or 0) }
  if not isRepeated then return end
  ChatManager.Instance:NewShuaPing(gift.itemcode)
  local counter = Qm.UIManager.GetWindow 'Shuabing'
  counter.itemnum = room.latestPresents.count
  counter:Refresh()
end

function Room:onItemSendRes(stream)
  local gift = Messages.Read('CS_PacketItemSendPresentRes', stream)
  if gift.res ~= Qm.ret_error_code.ERROR_SEND_PRESENT_NOTICE then  -- the answer to the player's own present
    self.waitPresentRes = false
    return
  end
  local giver = self:GetRoleData(gift.sourcesn)
  if not giver then return end
  Raise(MsgHandle.MH_Chat, MsgAction.MA_RoomTip, Text('room_present',
    Room.ChatName(gift.sourcesn, giver.nick, true), Room.ChatName(gift.targetsn, gift.targetnick, true), gift.itemcnt,
    ItemCell.ThingOf(gift.itemcode).Name))
  if not self.Game then countPresents(self, gift) end  -- the count would lie over the notes
end

local kCaughtPrize = 4225
function Room:onClaWtoyBroadcast(stream)
  local catch = Messages.Read('CS_PacketClawToyBroadcastRes', stream)
  Raise(MsgHandle.MH_Chat, MsgAction.MA_RoomTip,
    Text(kCaughtPrize, Room.ChatName(catch.usersn, catch.nick, true), ItemCell.ThingOf(catch.itemid).Name))
end
