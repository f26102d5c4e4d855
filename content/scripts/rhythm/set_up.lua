-- Prepares a match, from the opening of its window until it can begin, and restores the device's settings at its end.

Match = { TEAMS = 1, COUPLES = 2, LADDER = 3 } -- the hundreds of a game mode; `current` is the match on the screen

local kWaitsForOthers, kUnreadableSteps, kNoSong, kNewSong = 814000, 814002, 814003, 'match_new_song'

local FRAMES_PER_SECOND = 60
USUAL_MUSIC_OFFSET = 0.08
local LESSON, LESSON_MUSIC = 30000, 'MusicBg/100.mp3' -- the lesson stops at every note, so its music loops
local QUIET_WAIT = 1 -- seconds before the screen says that it waits; the server ends the wait

local function seatDancers(game, room)
  for slot = 0, 3 do
    local id = room and room:SlotID(slot) or 0
    game.m_SlotSn[slot] = id
    if id ~= 0 then
      local role = room:RoleAt(slot)
      game.m_Roles[id] = role
      game.m_RoleDatas[id] = role and role:Data() or RoleData.GetRoleData(room.Players[slot + 1])
      game.m_RoleScores[id] = 0
    end
  end
end

local function copy(message, name) return Messages.Read(name, Messages.Write(message)) end

-- Stores the room in the recording, as it is now: it will have changed when the recording is saved.
local function beginRecording(game)
  local recorder, room = GameRecordManager.Instance:CurRecorder(), game.mRoom
  local info = Qm.RoomInfoRecord {
    date = Client.Instance:ServerTime(),
    self = RoleManager.Instance:UID(),
    roominfo = copy(room.RoomInfo, 'Qm.PacketRoomInfo'),
  }
  for _, slot in ipairs(room.Players) do info.players:Add(copy(slot, 'Qm.PacketSlotUserInfo')) end
  recorder.roomInfo = info
  recorder.baseInfo.gamelen = game.m_SongData:Time()
  recorder:SetDanceSongData(DataManager.Instance._danceSongDatas:GetUnit(game.m_SongData:ID()))
end

-- Returns a dancer to the room. The round goes on without him.
local function giveUp(game, text)
  TopUI.Instance:ShowTip(Text(text), 3)
  if not game:IsLive() then return game:OnBack() end
  Room.WaitingRoomAutoReady()
  game.mRoom.Game = nil
  GameRecordManager.Instance:SetRecorder(nil)
  Room.GameEndReq(0) -- so that nobody waits for this dancer
  Room.GetRoomSlotReq(true)
end

local function pathOf(id) return 'Optional_2/music/' .. id .. '.mp3' end

-- Downloads the room's song while players wait for the round. A random song is known only at the start.
function DanceWaitingWindow:UpdateUI()
  body(DanceWaitingWindow, 'UpdateUI')(self)
  local room = Room.CurrentRoom().RoomInfo
  local song = not room.randmusic and self.mSongData
  if not song then return end
  if song:ID() == self.songAhead then return end
  self.songAhead = song:ID()
  OptionalFiles.Fetch(self.Root, pathOf(song:ID()), function() end)
end

local function say(game, text) -- nil hides the text
  local plate = game.node:Find 'Hud/Loading'
  if text then plate:Part('Label', 'Label').text = Text(text) end
  plate:SetActive(text ~= nil)
end

-- Loads the song. If this takes long, shows the button to leave, since the others may dance already.
local function fetchSong(game, id)
  local loader, done, clip = Common.ResourceLoader, false, nil
  if id == LESSON then return loader.Load(LESSON_MUSIC, 'AudioClip') end
  loader.LoadOptionalAsync(pathOf(id), 'AudioClip', function(loaded) done, clip = true, loaded end)
  local since, isTold = Time.Game(), false
  while not done do
    if not isTold and Time.Game() > since + QUIET_WAIT then
      isTold = true
      say(game, 'sing_fetching')
      game.m_Back.node:SetActive(true)
      game.m_ArrowGrid:Reposition()
    end
    wait()
  end
  if isTold then game:OnRoleEnterRoom {} end -- hides the button again, unless the player watches
  return clip
end

local function waitForAll(game)
  if not game.called and not game.isLadder then game:GetReady() end -- the ladder's opening reports it instead
  local since = Time.Game()
  while not game.called do
    if LadderFight.IsOpening() then since = Time.Game() end
    say(game, Time.Game() > since + QUIET_WAIT and kWaitsForOthers or nil)
    wait()
  end
end

-- Prepares a match over several frames, so that none is long.
local function prepare(game)
  game:OnAwake() -- sets the mode
  if game:IsLive() and not (game.m_SongData and game.m_SongData:IsInModel(game.m_GameMode)) then
    return giveUp(game, kNewSong) -- the song is newer than this client
  end
  if not game.m_IsReplay then game:SetRecorder() end
  local loaded, fault = pcall(game.LoadGameData, game)
  if not loaded then
    Debugger.LogError(fault)
    return giveUp(game, kUnreadableSteps)
  end
  local song = game.m_SongData
  game.m_LeftTime = song:Time()
  game.m_SongInfo:SetInfo(song)
  game.m_labWatchCount.node:Parent():SetActive(game:IsLive() and not game.m_isGuide)
  if game.m_isGuide then game:OnRoleEnterRoom {} end -- shows the button to leave in a lesson
  if game:IsLive() then beginRecording(game) end
  wait()
  game:SetAnimation()

  game.m_AudioClip = fetchSong(game, song:ID())
  if not game:IsActive() then return end -- the player has left
  while game:IsDecodingSong() do wait() end -- else the music would begin late, and stay behind the notes
  if not game:HasSong() then return giveUp(game, kNoSong) end
  SoundController.Instance:StopSong()
  SoundController.Instance:MusicAudioOrigin().clip = game.m_AudioClip
  game.prepared = true

  if game.called or not (game:IsLive() or game.isLadder) then game:OnAllPlayerReady() end
  if not game:IsLive() then return end
  waitForAll(game)
  MatchLine.Mind(game)
end

function DanceGame:Prepare() return function() prepare(self) end end

function DanceGame:Awake()
  local tester = NotesTest.Instance
  self.m_IsTestGame = tester ~= nil
  self.m_IsReplay = GameRecordManager.Instance:IsReplay()
  local room = self.m_IsReplay and Room.Replay or Room.CurrentRoom()
  local kind = room and room.RoomInfo.gamemode // 100 or 0
  self.mRoom = room
  self.isLadder = room ~= nil and room.RoomInfo.roomkind == Qm.ROOMKIND.ROOMKIND_LADDER
  self.m_TeamMode = kind == Match.LADDER and 0 or kind
  local songs = MusicManager.Instance
  self.m_SongData = tester and songs:GetDanceSongDataOffline(tester.musicid)
    or songs:GetDanceSongData(room.RoomInfo.musicid)
  self.m_MusicOffset = Settings.GetFloat('MusicOffset', USUAL_MUSIC_OFFSET)
  seatDancers(self, room)
  if room then room.Game = self end
  self:ListenToRoom()
  self:OnRoleEnterRoom {}

  Match.current = self
  self.framesBefore, Device.framesPerSecond = Device.framesPerSecond, FRAMES_PER_SECOND
  if TrottingHorseLamp.ins then TrottingHorseLamp.ins.Hide = true end
  if SuperHorn.ins then SuperHorn.ins:SetisHide(true) end
  SoundController.Instance:StopBackground()
  MatchStage.Open(self)
  MatchRanking.Open(self)
  Listener.Get(self.m_SongInfo.node):SetClick(function()
    if self:IsLive() then Qm.UIManager.OpenWindow('DanceGameInfoTip', { self.m_SongInfo }) end
  end)
end

function DanceGame:OnMatchGone()
  if Match.current == self then Match.current = nil end
  Device.framesPerSecond = self.framesBefore or Device.framesPerSecond
  MatchStage.Close(self)
  MatchLine.ShowCallers(self.node.layer)
end
