-- A sung round: from the stage to its results. The round itself is the window's SingController.
require 'Lua.rooms.kinds'

local kinds = Qm.ROOMKIND
local kMiddle = 2  -- the microphone in the middle

local function singerOf(room)
  if room.RoomInfo.roomkind == kinds.ROOMKIND_KTV then return room.Singers[1] end
  return room.anchorInfo and room.anchorInfo.usersn
end

-- The singer steps up to a microphone in the middle, swapping places with a player there.
local function stepUp(room, singer)
  local mark = room.Scene.singPositions[kMiddle] or room.Scene.positions[kMiddle]
  if not singer or not mark then return end
  local from, facing = singer:GetPosition(), singer.node:Forward()
  for index = 0, RoomSlots.avatars - 1 do
    local other = room:RoleAt(index)
    if other and other.karaokeSeat == kMiddle - 1 then
      other:SetPosition(from)
      other:SetDirection(facing)
    end
  end
  singer:SetPosition(mark:Position())
  singer:SetDirection(mark:Forward())
end

-- Tells why a song ended early. Players who go straight back to waiting read it there.
local function tellWhy(room)
  if room.whyItEnded then room.whyItEnded() end
  room.whyItEnded = nil
end

-- Keeps the song of a singer who stops in the queue, since the results name it, and notes why it ended.
local function noteStop(room)
  local singer = room:GetRoleData(singerOf(room) or 0)
  if not singer or singer.usersn == RoleManager.Instance:UID() then return end
  local name = Room.ChatName(singer.usersn, singer.nick, false)
  room.whyItEnded = function() Raise(MsgHandle.MH_Chat, MsgAction.MA_SkipSong, name) end
end

local takeSong = body(Room, 'DeleteSongRes')
function Room:DeleteSongRes(stream)
  local gone = Messages.Read('CS_PacketRoomDeleteSongRes', stream)
  if self.phase == 'round' and gone.usersn == self.Singers[1] and not gone.isnext then return noteStop(self) end
  takeSong(self, stream)
  if gone.hasMadeWay and gone.usersn == RoleManager.Instance:UID() then MadeWay.Tell 'karaoke_made_way' end
end

local takeRequest = body(Room, 'AnchorDeleteSongRes')
function Room:AnchorDeleteSongRes(stream)
  local gone, sung = Messages.Read('CS_PacketAchorDelsongRes', stream), self.anchorSongList[1]
  local isSung = self.phase == 'round' and sung and gone.usersn == sung.usersn and gone.musicid == sung.musicid
  if isSung then return noteStop(self) end
  takeRequest(self, stream)
end

-- True if the queue has a song of the player, from `place` on.
local function isQueued(room, place)
  for index = place, #room.Singers do
    if room.Singers[index] == RoleManager.Instance:UID() then return true end
  end
  return false
end

-- After a reconnect, tells the player if her song has left the queue.
for _, name in ipairs { 'GetRoomSongListRes', 'GetAnchorSongListRes' } do
  local take = body(Room, name)
  Room[name] = function(self, stream)
    local isNewLine, waited = not self.knowsSongs, isQueued(self, self.sang and 2 or 1)
    self.knowsSongs = true
    take(self, stream)
    if isNewLine and waited and not isQueued(self, 1) then MadeWay.Tell 'karaoke_missed' end
  end
end

local function knowsSong(room)
  return room.knowsSongs and singerOf(room) and (#room.Songs > 0 or #room.anchorSongList > 0)
end

local function opener(window)
  local function open(room)
    local singer = singerOf(room) or 0
    if not room.isReplay then
      if room.RoomInfo.state == Qm.FIELD_STATE.FIELD_STATE_WAIT then return end  -- the song is over
      if not knowsSong(room) then  -- just entered: the song list is on its way
        return RoomFlow.NextFrame(function() open(room) end)
      end
      room.RoomInfo.state = Qm.FIELD_STATE.FIELD_STATE_PLAYING
      RoomVoice.Prepare(room, singer == RoleManager.Instance:UID())
    end
    stepUp(room, room:GetRole(singer))
    Raise(MsgHandle.MH_Sing, MsgAction.MA_SingMusicStart)
    Qm.UIManager.OpenWindow(window, {})
    if room.readsSongs and singer ~= RoleManager.Instance:UID() then  -- keeps the song list open
      Qm.UIManager.OpenWindow('SingSelectSongWindow', {})
    end
    room.readsSongs = false
  end
  return open
end

-- True if the player sees results. Those of an anchor's song are for the anchor alone.
local function showsResults(room, records)
  if #records == 0 then return false end
  local isKtv = room.RoomInfo.roomkind == kinds.ROOMKIND_KTV
  local window = Qm.UIManager.GetWindow(isKtv and 'SingGameWindow' or 'AnchorSingWindow')
  if not window or not window:IsOpen() then return false end
  return isKtv or records[1].usersn == RoleManager.Instance:UID() and records[1].base_exp > 0
end

-- Shows the results of a song. Without any, the next list of slots brings the room back to waiting.
local function endRound(room, records)
  Raise(MsgHandle.MH_Room, MsgAction.MA_ShowResult)
  if #records == 0 then room.whyItEnded = function() Hint 'sing_singer_left' end end
  if not showsResults(room, records) then return end
  room.serverMsgGameEnd = true
  local recorder = GameRecordManager.Instance:CurRecorder()
  if recorder then recorder.ktvGameRecord.results = records end
  Winnings.PutAside()
  Qm.UIManager.CloseAllHoverWindow()
  room:ShowResults(records)
  tellWhy(room)
end

for kind, window in pairs { [kinds.ROOMKIND_KTV] = 'SingGameWindow', [kinds.ROOMKIND_ANCHOR] = 'AnchorSingWindow',
                            [kinds.ROOMKIND_ANCHOR_SENIOR] = 'AnchorSingWindow' } do
  RoomKinds[kind].OpenRound, RoomKinds[kind].EndRound = opener(window), endRound
  RoomKinds[kind].Staged = function(room)
    if room.phase == 'waiting' then tellWhy(room) end
    SceneManager.Instance:CurrentController():UpdateAnchorPhotos()
  end
end

-- Shows the anchor's pictures on the stage. The record may come before the stage is there, or after.
local takeAnchor = body(Room, 'GetAnchorRoomInfoRes')
function Room:GetAnchorRoomInfoRes(stream)
  takeAnchor(self, stream)
  if self.isStaged then SceneManager.Instance:CurrentController():UpdateAnchorPhotos() end
end

function SingController:BeforeDestroy()
  local singer = self._room and self._room:GetRole(singerOf(self._room) or 0)
  if singer then singer:CloseMouth() end
end

function SingController:InitDrawNotes() self:DrawNotes() end

function SingGame:OnGameStart()
  local microphone = self._isSinger and not self._isReplay and self._loadFinish and self._room._micRecord
  if microphone then microphone:StartRecord(function() self:OnStartSing() end, nil, nil) end
end
