-- The microphone and loudspeaker of a singing room, also while an anchor talks between songs.

RoomVoice = {}

function RoomVoice.Prepare(room, speaks)
  room._receiveAudioBuffer = room._receiveAudioBuffer or ReceiveAudioBuffer()
  if speaks and not room._micRecord then room._micRecord = MicRecord.Init() end  -- nil without a device
end

function RoomVoice.Hush(room)
  if not room.roomAudioController then return end
  ChatRecord.Instance:ktvend()
  room.roomAudioController:StopSing()
  room.roomAudioController:StopRecive()
  destroy(room.roomAudioController)
  room.roomAudioController = nil
end

function RoomVoice.Release(room)
  if not room.RoomInfo or not RoomKinds.Of(room).voice then return end
  SingMix.Reset()
  RoomVoice.Hush(room)
  if room._micRecord then
    room._micRecord:StopAndSettle()
    destroy(room._micRecord.node)
  end
  if room._receiveAudioBuffer then room._receiveAudioBuffer:Silence() end
  room._micRecord, room._receiveAudioBuffer = nil, nil
end

function RoomVoice.BetweenSongs(room)
  if room.RoomInfo.roomkind == Qm.ROOMKIND.ROOMKIND_KTV then return end
  SoundController.Instance:StopBackground()  -- the anchor's microphone would pick up the music
  local anchor = room.anchorInfo and room.anchorInfo.usersn or room.RoomInfo.mastersn
  local speaks = anchor == RoleManager.Instance:UID()
  RoomVoice.Prepare(room, speaks)
  local voice = room.Scene.node:AddComponent 'RoomAudioController'
  room.roomAudioController = voice
  if not speaks then return voice:StartRecive() end
  RecordPermission.Instance:Auth(function()
    if room.roomAudioController ~= voice then return end
    ChatRecord.Instance:ktvbegin()  -- a voice message would take the microphone away
    voice:StartSing()
  end)
end

-- Moves the avatar's mouth while the anchor talks, at a volume above this.
local kTalking = 30
function RoomAudioController:UpdateVolume(volume)
  local anchor = self._room:GetMyRole()
  if not anchor then return end
  if volume > kTalking then anchor:OpenMouth() else anchor:CloseMouth() end
end

function RoomAudioController:MusicStart()
  self:StopSing()
  self:StopRecive()
end

function BlendManager:Initialize()
  local rooms = DataManager.Instance._reverbDatas
  self.mData[BlendMode.Origin] = BlendModeData { Room = -10000 }
  for _, mode in ipairs { BlendMode.Studio, BlendMode.Concert, BlendMode.Karaoke } do
    local row = rooms:GetUnit(mode)
    self.mData[mode] = BlendModeData {
      DryLevel = row.dry_level, Room = row.room, RoomHF = row.room_HF, RoomLF = row.room_LF, DecayTime = row.decay_time,
      DecayHFRatio = row.decay_HFradio, Reflactions = row.reflections, ReflactionsDelay = row.reflections_delay,
      Reverb = row.reverb, ReverbDelay = row.reverb_delay, Diffusion = row.diffusion, Density = row.density,
      HFReference = row.HF_reference, LFReference = row.LF_reference,
    }
  end
end
