-- The ways to learn a mode: a tutorial to watch, and a lesson to dance with the teacher in a room of one's own.

Tutorials = { DANCE = 0, MUSIC = 1, TAIGU = 2, PAOPAO = 4 }

local kLeaveRoomFirst, kFirstSteps = 860006, 860005
local kModes = { [Tutorials.DANCE] = 1, [Tutorials.MUSIC] = 2, [Tutorials.TAIGU] = 3, [Tutorials.PAOPAO] = 4 }
local kLessonSong, kEasy, kStage = 30000, 1, 1
local windows = Qm.UIManager
local isLessonAsked = false

function Tutorials.Play(type) DanceMovieMgr.Instance:Start(type, false) end

function Tutorials.Introduce(type)
  DanceMovieMgr.Instance.gamemovietype = type
  DanceMovieMgr.Instance:ConverLocalRecordData()
  windows.OpenWindow('DanceMoviePrefixWindow', {})
end

function Tutorials.Practise(type)
  if Room.CurrentRoom() then return TopUI.Instance:ShowTip(kLeaveRoomFirst, 3) end
  DanceMovieMgr.Instance.gamemovietype = type -- the teacher tells the server which lesson was taken
  isLessonAsked = true
  AskServer('CS_PacketRoomCreateReq', {
    roomname = Text(kFirstSteps), roomkind = Qm.ROOMKIND.ROOMKIND_NORMAL,
    passwd = tostring(math.random(100000, 999999)), -- so that nobody joins a lesson
    gamemode = kModes[type], musicid = kLessonSong, musicdiff = kEasy, randmusic = false, stage = kStage, wutai = kStage,
  })
end

-- A lesson's room starts its round by itself.
function Tutorials.OnRoomEntered(room)
  room.isLesson = isLessonAsked and room.RoomInfo.musicid == kLessonSong
  isLessonAsked = false
  if room.isLesson then Room.StartGameReq(0) end
end

-- Opens the teacher's window just before the match's, since a match looks for its teacher when it wakes.
function Tutorials.OnRoundOpens(room)
  local movies = DanceMovieMgr.Instance
  if room.isLesson then
    windows.OpenWindow('DanceGuideWindow', {})
  elseif room.isReplay and movies.IsPlaying then
    movies.IsGuide = movies.IsGuide or movies._isqiangzhiyindao
    windows.OpenWindow('DanceMovieWindow', {})
    windows.GetWindow('DanceMovieWindow'):AutoHideCollider()
  end
end

-- Ends a lesson without results if it has no score: the bubbles' lesson reports none, and would be graded F.
function Tutorials.EndsUngraded(records)
  if #records > 0 and records[1].score > 0 then return false end
  GameRecordManager.Instance:SetRecorder(nil)
  Room.LeaveRoomReq(function()
    Room.LeaveRoomeSceneFinish()
    TopUI.Instance:ShowTip(Text 'lesson_done', 3)
  end)
  return true
end

local open = body(DanceMovieSelWindow, 'OnOpen')
function DanceMovieSelWindow:OnOpen(pars)
  open(self, pars)
  GameNetHandler.Instance:GetSelfUserInfoReq() -- the tutorial's dancer wears the player's current clothes
  for path, way in pairs { ['bg/About'] = Tutorials.Introduce, ['bg/Practise'] = Tutorials.Practise } do
    self:OnTap(path, function()
      local type = self:Chosen()
      windows.CloseWindow('DanceMovieSelWindow', true)
      way(type)
    end)
  end
end
