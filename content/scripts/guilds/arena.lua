-- The window that leads to the ladder and to the guilds' battle, with the battle's current step.
DanceGameArenaStageWindow = class(WindowScript)

rawset(GuildBattleMgr, 'BattleStep', GuildBattles.Step)  -- the steps of a battle plan
local Step = GuildBattles.Step
local kHour, kDay, kDaysAndHours = 3600, 86400, 167

function DanceGameArenaStageWindow:OnInit()
  self:On('TopLeft/Back', function()
    for _, window in ipairs { 'GuildBattleBatDetailWindow', 'GuildBattleEnteredWindow' } do
      Qm.UIManager.RemoveOpenHistroy(window)  -- else Back would lead to them, and from there back here
    end
    Qm.UIManager.ReturnOpenWindow()
  end)
  self:On('Ladder/Go', function() Qm.UIManager.OpenWindow('LadderWindow', {}) end)
  self:On('Battle/Podium', function() GuildBattleMgr.Instance:OpenSofaDlg() end)
  self:On('Battle/Go', function() self:GoToBattle() end)
end

function DanceGameArenaStageWindow:OnOpen()
  TopUI.Instance:Show { TopName.Tip }
  self.window:StartUpdate()
  self:OnUpdate()
end

local function isOn(plan) return plan.step == Step.Battle or plan.step == Step.BattleReview end

local function span(seconds)
  if seconds < kDay then return Helper.CovertNumberToHHMMSS(seconds, true) end
  return Text(kDaysAndHours, seconds // kDay, seconds % kDay // kHour)
end

function DanceGameArenaStageWindow:OnUpdate()
  local now = Client.Instance:ServerTime()
  if now == self.shown then return false end
  self.shown = now
  if not self.plan or self.plan.stependtime <= now then self.plan = GuildBattleMgr.Instance:GetNextBattlePlan() end
  local left = math.max(self.plan.stependtime - now, 0)
  self:Part('Label', 'Battle/Step').text = Text('battle_step_' .. self.plan.step)
  self:Part('Label', 'Battle/Time').text = span(left)
  return false
end

function DanceGameArenaStageWindow:GoToBattle()
  if GuildManager.Instance.SelfGuildId == 0 then return Hint(Texts.kNoGuild) end
  Qm.UIManager.OpenWindow(isOn(self.plan) and 'GuildBattleBatDetailWindow' or 'GuildBattleEnteredWindow', {})
end
