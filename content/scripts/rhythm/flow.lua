-- A match from the signal to begin to its results. Dancing inhabitants rely on the times of its start.

local kNoResults = 814004

local OPENING = 7 -- seconds in which teams and couples present themselves
local COUNT_DOWN = 5
local BOW = 2.5 -- seconds from the last note to the results
local PATIENCE = 30 -- seconds to wait for the results, as long as `finishcountdown` counts

local Mode = Qm.GAMEMODE

local function openStage(game)
  if not game.stage or game.isLadder then return end
  if game.m_FixCamera:Value() then return CameraControl.Instance:FixCamera() end
  if game:IsAlone() then return CameraControl.Instance:PlayBeginning() end
  game:StartRoutine(game.m_TeamMode == Match.COUPLES and 'PlayCoupleOpen' or 'PlayTeamOpen')
end

function DanceGame:GameStart()
  self.called = true
  if not self.prepared or self.m_IsReady or self.m_IsStart then return end
  self.node:Find('Hud/Loading'):SetActive(false)
  self.opentime = self:IsAlone() and 0 or OPENING
  local lead = self.opentime + COUNT_DOWN
  if self.m_GameMode == Mode.SINGLE_GAMEMODE_CLASSIC then -- the count-down runs on the song's first beats
    lead = math.max(self.opentime, 1)
  elseif self.m_GameMode == Mode.SINGLE_GAMEMODE_PAOPAO then -- counts down to the first bubble
    self.opentime = lead
    self:StartRoutine 'ReadyGoBubble'
  else
    self:StartRoutine 'ReadyGo'
  end
  self.m_LastTime = Time.Real()
  self.m_StartTime = self.m_LastTime + lead
  self.m_MusicTime = -lead - self.m_MusicOffset
  self.m_IsReady = true
  openStage(self)
  if self:IsLive() and not self.m_isGuide and self:Dances() then self.node:Find('Hud/HowTo'):SetActive(true) end
  Reviews.OverRecording(self)
end

function DanceGame:OnPlayerMissed(player, miss) self:ShowMissState(player, miss) end

local function hasMiss(echo)
  for _, judgement in ipairs(echo.panding) do
    if judgement == Qm.PANJUNG.MISS then return true end
  end
  return echo.ismiss
end

function DanceGame:OnScoreEcho(slot, echo)
  local id = self.m_SlotSn[slot]
  if not id or id == 0 or not self.prepared then return end
  local isOwn = id == self.m_MyUserSn
  local isAnswer = isOwn and MatchLine.NoteArrived(self, echo.panding)
  if echo.score ~= self.m_RoleScores[id] then
    local recorder = GameRecordManager.Instance:CurRecorder()
    if recorder then recorder:AddPlayerScore(self.m_MusicTime, Qm.DanceIntIntRecord { id = id, value = echo.score }) end
    self:GetScore(id, echo.score, 1)
  end
  -- Own misses show before the echo, except among falling notes. Show times hide misses, except in Classic.
  local told = isAnswer or isOwn and self.m_GameMode ~= Mode.SINGLE_GAMEMODE_VOS
  local busy = (self.inShowTime or self.isLastShowTime) and self.m_GameMode ~= Mode.SINGLE_GAMEMODE_CLASSIC
  if #echo.panding > 0 and not told and not busy then self:OnPlayerMissed(id, hasMiss(echo)) end
end

local function waitForResults(game)
  wait(BOW)
  if game.results then return end
  game:StartRoutine 'finishcountdown'
  wait(PATIENCE)
  if game.results then return end
  TopUI.Instance:ShowTip(kNoResults, 2)
  game:LeaveCallBack(true)
end

function DanceGame:WaitForResults() return function() waitForResults(self) end end

function DanceGame:DanceFinish()
  if self.finishedAt then return end
  self.finishedAt = Time.Game()
  self:CancelCalls 'CountDown'
  self:PlayEndEffect()
  self:DanceFinish1 {}
  if self.m_IsTestGame then
    self:CallLater('OnBack', BOW, 0)
  elseif self.results then
    self:CallLater('ShowResultUI', BOW, 0)
  elseif self:IsLive() then
    self:StartRoutine 'WaitForResults'
  end
end

-- The server has ended the round. Except on the ladder, a late starter hears out the song's last seconds.
function DanceGame:OnGameEnd(records)
  if self.results or not self:IsActive() then return end
  self:checkRecords(records)
  local recorder = GameRecordManager.Instance:CurRecorder()
  if recorder then recorder.baseInfo.results = records end
  self:GetResult(records)
end

function DanceGame:GetResult(records)
  if self.results then return end
  self.results = records
  self.mRoom.serverMsgGameEnd = true
  self:StopRoutine 'finishcountdown'
  self.m_FinishCountDownLable.node:SetActive(false)
  if self.finishedAt and not self.m_IsReplay then
    self:CallLater('ShowResultUI', math.max(self.finishedAt + BOW - Time.Game(), 0), 0)
  elseif not self.finishedAt and (self.isLadder or not self.m_IsStart or self.m_LeftTime > COUNT_DOWN) then
    self.finishedAt = Time.Game()
    self:CancelCalls 'CountDown'
    self:CallLater('ShowResultUI', BOW, 0)
  end
end

function DanceGame:ShowResultUI()
  Qm.UIManager.CloseWindow('MessageBoxWindow', true) -- it is too late to ask about leaving
  self.mRoom:ShowResults(self.results)
end
