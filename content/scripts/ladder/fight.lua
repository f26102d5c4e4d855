-- A ladder fight as a kind of room: no waiting room, an opening, and at the end the ladder's window.

LadderFight = {}

local earned -- the player's record of the latest fight, until he is back at the ladder

function LadderFight.Open(room)
  room:SelectDanceGameMode()
  room.Game.node:GetComponent('DanceGameLadderHideUI'):Hide() -- parts tied to the screen's edges would stay visible
  Qm.UIManager.OpenWindow('DanceGame1v1FightBegin', {})
end

function LadderFight.IsOpening() return Qm.UIManager.GetWindow 'DanceGame1v1FightBegin' ~= nil end

function DanceGame1v1FightBegin:BeginCg() CameraControl.Instance:PlayLadderBeginning() end

local function showFigure(window, side, fighter, record, rivals)
  local looks = Results.LooksOf(fighter.baseinfo.usersn)
  local figure = window:Part('WindowFigure', 'middle/' .. side .. '/Figure')
  local isGlad = record.ladderpoint > rivals.ladderpoint or record.score == rivals.score and record.score > 0
  if looks then figure:Show(looks, isGlad and 'win' or 'lose') end
end

function LadderFight.ShowResults(room, records)
  local recorder = not room.isReplay and GameRecordManager.Instance:Dance()
  if recorder and room.Game then -- a rival who leaves ends the fight early
    recorder.baseInfo.gamelen = math.min(recorder.baseInfo.gamelen, math.max(room.Game.m_MusicTime, 0))
  end
  Qm.UIManager.OpenWindow('DanceGame1v1ResultWindow', { records })
  local window = Qm.UIManager.GetWindow 'DanceGame1v1ResultWindow'
  if not window._minePacketRecord then return end
  earned = not room.isReplay and window._minePacketRecord or nil
  showFigure(window, 'left', window._leftdata, window._leftPacketRecord, window._rightPacketRecord)
  showFigure(window, 'right', window._rightdata, window._rightPacketRecord, window._leftPacketRecord)
end

-- Hides the buttons while the poster takes its picture of the screen.
local openPoster = body(DanceGame1v1ResultWindow, 'OnClickShare')
function DanceGame1v1ResultWindow:OnClickShare()
  local buttons = { self:GetChild 'down/bottom', self:GetChild 'down/autoclosetime' }
  for _, part in ipairs(buttons) do part:SetActive(false) end
  openPoster(self)
  Game.Instance:StartRoutine(function()
    wait(Moment.EndOfFrame)
    for _, part in ipairs(self.Root and buttons or {}) do part:SetActive(true) end
  end)
end

-- Shows the rewards after the results. Returns true if there was a fight.
function LadderFight.HandOutRewards()
  local record, roles = earned, RoleManager.Instance
  earned = nil
  if not record then return false end
  if record.miss_heartgift then Hint 'result_no_gift' end
  if roles.isLevelUp then
    Qm.UIManager.OpenWindow('RoleLevelUpWindow', { roles:SelfData().Level, record.giftid, record.base_gcash })
  elseif #record.giftid > 0 then
    Qm.UIManager.OpenWindow('HeartGiftWindow', { record.giftid, record.base_gcash })
  else
    PetManager.Instance:TellNews()
  end
  return true
end
