-- A round: from its start over the stage and the results back to waiting. The match itself is room.Game.

RoomRound = {}

local kModes = 4  -- classic, falling notes, drum, bubbles; the hundreds tell teams, couples or the ladder
local states = Qm.FIELD_STATE

function RoomRound.SendMode(mode, teamMode, isDrawn)
  local gamemode = (mode % 100 - 1) % kModes + 1 + 100 * teamMode
  AskServer('CS_PacketChangeGamemodeReq', { gamemode = gamemode, randgamemode = isDrawn })
end

function Room.ChangeModeReq(gamemode, isDrawn)
  local room = Room.CurrentRoom()
  if room then RoomRound.SendMode(gamemode, room.RoomInfo.teammode, isDrawn) end
end

function Room:ChangeModeRes(stream)
  local answer, info = Messages.Read('CS_PacketChangeGamemodeRes', stream), self.RoomInfo
  info.gamemode, info.randmode, info.teammode = answer.gamemode, answer.randgamemode, answer.gamemode // 100
  RoomFlow.Changed()
end

-- Draws what the master has left to chance. The mode comes first, since not every song suits every mode.
function Room.SetRoomRandomType()
  local info = Room.CurrentRoom().RoomInfo
  local mode = info.randmode and (Room.RandModeReq() - 1) % kModes + 1 or info.gamemode % 100
  if info.randmusic then Room.RandMusicReq(mode) end
  if info.randstage then Room.RandStageReq() end
end

-- The master's choices for the next round are sent again if the connection was lost.
local choices = { ChangeModeReq = 'ChangeModeRes', ChangeStageReq = 'ChangeStageRes', ChangeMusicReq = 'ChangeMusicRes' }
for request, answer in pairs(choices) do
  local choose, hear = body(Room, request), body(Room, answer)
  Room[request] = function(...)
    local room, chosen = Room.CurrentRoom(), { ... }
    if room then
      room.chosen = room.chosen or {}
      room.chosen[request] = function() choose(table.unpack(chosen)) end
    end
    choose(...)
  end
  Room[answer] = function(self, stream)
    if self.chosen then self.chosen[request] = nil end
    hear(self, stream)
  end
end

-- Repeats the master's choices that the server has not answered. The mode comes first here, too.
local function chooseAgain(room)
  local chosen = room.RoomInfo.mastersn == RoleManager.Instance:UID() and room.chosen or {}
  for _, request in ipairs { 'ChangeModeReq', 'ChangeStageReq', 'ChangeMusicReq' } do
    if chosen[request] then chosen[request]() end
  end
end

-- True if the teams can start: of the same size, or two couples of a boy and a girl each.
function Room:PlayerTeamOk()
  local teamMode, red, blue = self.RoomInfo.teammode, {}, {}
  if teamMode ~= 1 and teamMode ~= 2 then return true end
  for index = 0, RoomSlots.dancers - 1 do
    local slot = RoomSlots.At(self, index)
    if slot then table.insert(slot.teamidx == Qm.TEAMIDX.TEAM_RED and red or blue, slot.baseinfo.gender) end
  end
  return #red == #blue and (teamMode == 1 or #red == 2 and red[1] ~= red[2] and blue[1] ~= blue[2])
end

function Room:StartGameRes(stream)
  local answer = Messages.Read('CS_PacketGameStartRes', stream)
  if not Helper.CheckServerErrorCode(answer.res) then return end
  local isRepeated = answer.randseed ~= 0 and answer.randseed == self.randSeed and answer.randnotes == self.randNotes
  if isRepeated then return end  -- repeated after a reconnect
  if answer.gamemode ~= 0 then self.RoomInfo.gamemode = answer.gamemode end
  self.randSeed, self.randNotes = answer.randseed, answer.randnotes
  self:StartGame(false)
end

function Room:StartGame(isReplay)
  Room.StopCountdown()
  self.RoomInfo.state = states.FIELD_STATE_START
  self.phase, self.isReplay, self.Game = 'round', isReplay, nil
  self.gameHasStart, self.serverMsgGameEnd, self.quitsRound = true, false, false
  self.chosen = nil
  if RoomKinds.Of(self).voice then MatchLine.MindSong(self) end
  self.readsSongs = GuideManager.IsShown 'SingSelectSongWindow'
  RoomFlow.GoTo(self, RoomScenes.Stage(self.RoomInfo), function()
    if not RoomKinds.Of(self).voice then MatchStage.Set(SceneManager.Instance:CurrentController()) end
    self:EnterDanceGameFinish()
  end)
end

-- Creates the next dancer's avatar, which takes a frame. Returns true until all are there.
local function bringDancer(room)
  for index = 0, RoomSlots.dancers - 1 do
    local isChallenger = index == 1 and room.RoomInfo.roomkind == Qm.ROOMKIND.ROOMKIND_CHALLENGE
    if not isChallenger and room:TryCreateRole(index, index) then return true end
  end
end

function Room:EnterDanceGameFinish()
  self.Scene = SceneManager.Instance:CurrentController()
  if bringDancer(self) then return RoomFlow.NextFrame(function() self:EnterDanceGameFinish() end) end
  self.isStaged = true
  self:CreateRoles()
  RoomFlow.Staged(self)
  local open = RoomKinds.Of(self).OpenRound or Room.SelectDanceGameMode
  RoomFlow.NextFrame(function()
    Tutorials.OnRoundOpens(self)
    open(self)
  end)
end

local sendSync = body(Room, 'SendGameSyncReq')
function Room.SendGameSyncReq()
  local room = Room.CurrentRoom()
  if room and room.Game then room.Game.hasLoaded = true end
  sendSync()
end

-- Repeats messages about choices, loading or giving up, which the connection may have lost.
function RoomRound.SayAgain(room)
  chooseAgain(room)
  if room.quitsRound then return Room.GameEndReq(0) end
  if room.Game and room.Game.hasLoaded and not room.Game.isSynced then sendSync() end
end

function Room:GetGameSyncRes()
  if not self.Game or self.Game.isSynced then return end
  self.RoomInfo.state, self.Game.isSynced, self.Game.calledAt = states.FIELD_STATE_PLAYING, true, Time.Real()
  self.Game:OnAllPlayerReady()
end

function Room:GetGameScoreRes(stream)
  local report = Messages.Read('CS_PacketGameInGameRes', stream)
  if not report.echo then return end
  if self.song and report.slot == self:SelfSlot() then MatchLine.NoteArrived(self.song, report.echo.panding) end
  if self.Game and self:IsSlot(report.slot, 'GetGameScoreRes') then self.Game:OnScoreEcho(report.slot, report.echo) end
end

function Room:GameEndRes(stream)
  local records = Messages.Read('CS_PacketGameEndRes', stream).record
  self.RoomInfo.state = states.FIELD_STATE_WAIT
  for _, slot in ipairs(self.Players) do
    slot.ready = false
    if slot.baseinfo then SocialSystemMgr.Ins:AddRecentlyUser(slot.baseinfo) end
  end
  Room.GetRoomSlotReq(false)  -- levels have changed
  if self.phase ~= 'round' or self.serverMsgGameEnd then return end
  if RoomKinds.Of(self).EndRound then return RoomKinds.Of(self).EndRound(self, records) end
  if not self.Game then return end
  if #records == 0 and RoomKinds.Of(self).window then return end  -- nobody danced to the end: back to waiting
  self.serverMsgGameEnd = true
  self.Game:OnGameEnd(records)
end

function Room:ShowResults(records)
  self.phase = 'results'
  if self.isLesson and Tutorials.EndsUngraded(records) then return end
  local show = RoomKinds.Of(self).ShowResults
  if show then return show(self, records) end
  local teamMode = self.RoomInfo.teammode
  Qm.UIManager.OpenWindow(teamMode == 0 and 'DanceResultWindow' or 'DanceResultTeamWindow', { records, teamMode })
end

-- True during a dance: late answers must not open windows over the notes.
function RoomRound.IsDanced()
  local room = Room.CurrentRoom() or Room.Replay
  return room ~= nil and room.phase == 'round' and not RoomKinds.Of(room).voice
end

-- True from a round's start until the player leaves its results. Meanwhile, changes of avatars are not shown.
function RoomRound.HasPeople()
  local room = Room.CurrentRoom()
  return Room.IsGaming() or room ~= nil and room.phase ~= 'waiting'
end

-- The player gives the round up. If he stays in the room, the next list of slots brings him back to waiting.
function Room.WaitingRoomAutoReady()
  local room = Room.CurrentRoom()
  if room then room.quitsRound = true end
end

-- True if a spectator's client has slept through the song: nobody can join the round under way.
local kOpening = 15  -- seconds before the song, at most
local function watchesAnOldOne(room)
  local game = room.Game
  return game and game.calledAt and game.prepared and room:SelfSlot() >= RoomSlots.dancers
    and Time.Real() > game.calledAt + kOpening + game.m_SongData:Time()
end

-- True if the player is on the stage, but will get no results: he gave up, or the round ended without him.
function RoomRound.HasDroppedOut(room)
  if room.phase ~= 'round' or Room.sIsLeave then return false end
  local isOver = room.RoomInfo.state == states.FIELD_STATE_WAIT or watchesAnOldOne(room)
  return room.quitsRound or not room.serverMsgGameEnd and isOver
end
