-- BabyManager: requests the babies and their tasks, and updates the red dots about them.

local kAsked = 1  -- value of m_TaskRefreshTime while the list of tasks is requested

function BabyManager:Init()
  self.m_TaskRefreshTime = 0  -- requests the tasks again, too: this may be a reconnect
  BabyManager.GetBabyInfo()
end

function CanBabyGrow(baby)
  local needs, manager = BabyStages[baby.evol], BabyManager.Instance
  local me = RoleManager.Instance:SelfData()
  if baby.evol >= #BabyStages or baby.level < needs.LEVELS or not me or me.CoupleLv < needs.CLOSENESS then return false end
  for kind = 1, GlobalConfig.values.BABY_CHARMS do
    if manager:GetItemCount(GlobalConfig.values['BABY_CHARM_' .. kind]) < needs['CHARM_' .. kind] then return false end
  end
  return true
end

function IsBabyOnTask(id)
  local now = Client.Instance:ServerTime()
  for _, task in ipairs(BabyManager.Instance.m_TaskList) do
    if task.babyid == id and task.sec > now then return true end
  end
  return false
end

local function canTake(task, baby)
  local needs = BabyTasks.Of(task.taskid)
  return task.babyid == 0 and baby.feed >= needs.feed and baby.happy >= needs.happy and baby.activity >= needs.activity
end

-- No message tells that a baby's task has ended, so a timer updates the red dots.
local function look() BabyManager.Instance:CheckBabyReady() end
local function lookAgain(seconds)
  TimerManager.Instance:DelTimer(look)
  if seconds then TimerManager.Instance:AddTimer(seconds, look, {}) end
end

function BabyManager:CheckBabyReady()
  local babies, now, next = self:MyBabyInfo(), Client.Instance:ServerTime(), nil
  if #babies == 0 then self.m_TaskList, self.m_TaskRefreshTime = {}, 0 end  -- later babies have other tasks
  if #babies > 0 and self.m_TaskRefreshTime == 0 then
    self.m_TaskRefreshTime = kAsked
    BabyManager.SendBabyTaskInfoReq()
  end
  local task, growth, reward = false, false, false
  for _, baby in ipairs(babies) do
    growth = growth or Readings.Unshown(CanBabyGrow, baby)
    local isFree = baby.usersn == 0 and not IsBabyOnTask(baby.id)
    for _, each in ipairs(isFree and self.m_TaskList or {}) do task = task or Readings.Unshown(canTake, each, baby) end
  end
  for _, each in ipairs(self.m_TaskList) do
    if each.babyid ~= 0 and each.sec <= now then reward = true end
    if each.babyid ~= 0 and each.sec > now then next = math.min(next or each.sec, each.sec) end
  end
  self.m_BabyTaskReady, self.m_BabyEvolutionReady, self.m_BabyTaskRewardReady = task, growth, reward
  lookAgain(next and next - now + 1)
  Raise(MsgHandle.MH_Baby, MsgAction.MA_RedDot)
  ShowOwnBaby()
  ShowBabiesOnTask()
end

-- Reports a refusal, and reloads tasks and babies. BabyTaskWindow shows the reward.
function BabyManager:OnBabyTaskGetRewardRes(stream)
  Helper.CheckServerErrorCode(Messages.Read('CS_PacketBabyTaskGetRes', stream).res)
  BabyManager.SendBabyTaskInfoReq()
  BabyManager.GetBabyInfo()
end
