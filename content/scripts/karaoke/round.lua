-- A sung round: from the stage to its results. The round itself is the window's SingController.
require 'Lua.rooms.kinds'

local kinds = Qm.ROOMKIND
local kMiddle = 2  -- of the microphones

local function singerOf(room)
  if room.RoomInfo.roomkind == kinds.ROOMKIND_KTV then return room.Singers[1] end
  return room.anchorInfo and room.anchorInfo.usersn
end

-- The singer steps up to a microphone in the middle, and whoever stood there takes his place.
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

local function opener(window)
  return function(room)
    local singer = singerOf(room) or 0
    if not room.isReplay then
      if room.RoomInfo.state == Qm.FIELD_STATE.FIELD_STATE_WAIT then return end  -- over already
      room.RoomInfo.state = Qm.FIELD_STATE.FIELD_STATE_PLAYING
      RoomVoice.Prepare(room, singer == RoleManager.Instance:UID())
    end
    stepUp(room, room:GetRole(singer))
    Raise(MsgHandle.MH_Sing, MsgAction.MA_SingMusicStart)
    Qm.UIManager.OpenWindow(window, {})
  end
end

-- Without results, the next list of slots brings the room back to waiting.
local function endRound(room, records)
  Raise(MsgHandle.MH_Room, MsgAction.MA_ShowResult)
  local window = Qm.UIManager.GetWindow 'SingGameWindow'
  if #records == 0 or not window or not window:IsOpen() then return end
  room.serverMsgGameEnd = true
  local recorder = GameRecordManager.Instance:CurRecorder()
  if recorder then recorder.ktvGameRecord.results = records end
  Qm.UIManager.CloseAllHoverWindow()
  room:ShowResults(records)
end

for kind, window in pairs { [kinds.ROOMKIND_KTV] = 'SingGameWindow', [kinds.ROOMKIND_ANCHOR] = 'AnchorSingWindow',
                            [kinds.ROOMKIND_ANCHOR_SENIOR] = 'AnchorSingWindow' } do
  RoomKinds[kind].OpenRound, RoomKinds[kind].EndRound = opener(window), endRound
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
