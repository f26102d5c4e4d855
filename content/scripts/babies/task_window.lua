-- The window of the babies' tasks, and the one that tells a baby's new level.

require 'Lua.babies.tasks'
require 'Lua.core.class'
require 'Lua.core.windows'

local kFull, kWhole = 100, 100
local kEnough, kTooLittle = '[2B1322]%d %s[-]', '[C23A1D]%d %s[-]'
local kValues = { feed = 'house_food', happy = 'house_joy', activity = 'house_activity' }
local kGenders = { [Qm.GENDER.GENDER_MALE] = Gender.Boy, [Qm.GENDER.GENDER_FEMALE] = Gender.Girl }

local function timeOf(minutes)
  if minutes % 60 > 0 then return Text('time_minutes', minutes) end
  return Text('time_hours', minutes // 60)
end

-- Updates the name and level above the baby that the window shows: the partner may have renamed it.
function NameBabyOnShow(window, baby)
  local shown = window.m_Baby
  if not baby or not shown or shown.babyData.id ~= baby.id then return end
  shown.babyData.name, shown.babyData.level = baby.name, baby.level
  shown:ShowName(true, true)
end

function BabyTaskWindow:RefreshBabyInfo()
  local baby = BabyManager.Instance:GetBaby(self.m_babyId)
  NameBabyOnShow(self, baby)
  for group, value in pairs { BabyFeed = 'feed', BabyHappy = 'happy', BabyActivity = 'activity' } do
    local path, amount = 'Mask/TopLeft/' .. group .. '/progressBar', baby and baby[value] or 0
    self:Part('ProgressBar', path):SetValue(amount / kFull)
    self:Part('Label', path .. '/label').text = amount .. '/' .. kFull
  end
  self:RefreshBabyTask()  -- updates which tasks the baby can do
end

function BabyTaskItemInfo:SetData(pars)
  local task, chosen = pars[1], BabyManager.Instance:GetBaby(pars[2])
  local rules, isFree = BabyTasks.Of(task.taskid), task.babyid == 0
  self.m_task, self.m_isFinish = task, false
  self:Part('Label', 'lab_name').text = Text(rules.text)
  self:Part('Label', 'time/lab_time').text = timeOf(rules.minutes)
  for stars = 2, 3 do self.m_Root:Find('Star/StarSprite/' .. stars):SetActive(task.star >= stars) end

  self.m_Root:Find 'Cost':SetActive(isFree)
  for value, word in pairs(kValues) do
    local cost = rules[value]
    self.m_Root:Find('Cost/spritecost' .. value):SetActive(cost > 0)
    if cost > 0 then
      self:Part('Label', 'Cost/labelcost').text =
        (chosen and chosen[value] >= cost and kEnough or kTooLittle):format(cost, Text(word))
    end
  end

  local percent, values = GlobalConfig.values['BABY_TASK_STAR' .. task.star], GlobalConfig.values
  self.items = { BagData { ID = values.BABY_GROWTH, Number = rules.growth * percent // kWhole },
                 BagData { ID = rules.gift, Number = rules.gifts * percent // kWhole } }
  for slot, reward in ipairs(self.items) do
    local item, path = ItemDataManager.Instance:GetItem(reward.ID), 'item' .. slot
    ItemPicture.Show(self:Part('Image', path .. '/tex_icon'), item)
    Helper.SetCommomItemQuality(self:Part('Sprite', path .. '/frame'), item.Quality)
    self:Part('Label', path .. '/count').text = tostring(reward.Number)
  end

  for _, button in ipairs { 'btn_Start', 'btn_Finish', 'btn_Reward' } do
    self.m_Root:Find(button):SetActive(isFree and button == 'btn_Start')
  end
  self.m_Root:Find 'LeftTime':SetActive(not isFree)
  local busy = BabyManager.Instance:GetBaby(task.babyid)
  if busy then Profile.ShowGender(self:Part('Sprite', 'LeftTime/gender'), kGenders[busy.gender]) end
  self:OnUpdate()
end

-- Offers to finish the task at once, for diamonds. Meanwhile the partner may finish it, or replace the tasks.
function BabyTaskItemInfo:OnBtnFinishClicked()
  local task, price = self.m_task.taskid, BabyManager.Instance.m_TaskFastCompletePrice
  Box.Ask(Text 'baby_tasks', Text('baby_finish_now', price), function()
    if not Qm.UIManager.GetWindow 'BabyTaskWindow' then return end
    self:OnFinishConfirm(self.m_task.taskid == task and not self.m_isFinish)
  end)
end

function BabyTaskWindow:onBtnRefreshClicked()
  self.shownTasks = BabyManager.Instance.m_TaskList  -- the partner may replace them while the box is open
  Box.Ask(Text 'baby_tasks', Text('baby_redraw', Helper.GetGlobalConfig 'BABY_TASK_REFRESH_COST'), function()
    if Qm.UIManager.GetWindow 'BabyTaskWindow' then self:SendBabyTasRefreshReq() end
  end)
end

local function showLevels()
  local window = Qm.UIManager.GetWindow 'BabyTaskWindow'
  if window then window:OnRewardClosed() end
end

-- Shows the reward of a task. BabyManager reports refusals.
function BabyTaskWindow:OnBabyTaskGetRewardRes(stream)
  local answer = Messages.Read('CS_PacketBabyTaskGetRes', stream)
  if answer.res ~= 0 or not self:IsOpen() then return end
  Qm.UIManager.OpenWindow('CommonRewardWindow', { answer.itemcode, answer.itemcnt, Text 'baby_reward' })
  Game.Instance:StartRoutine(function()
    while Qm.UIManager.GetWindow 'CommonRewardWindow' do wait(0.1) end
    showLevels()
  end)
end

BabyLevelUpWindow = class(WindowScript)

function BabyLevelUpWindow:OnInit()
  self:On('Board/Ok', function()
    Qm.UIManager.CloseWindow('BabyLevelUpWindow', true)
    showLevels()  -- the other baby may have a new level, too
  end)
end

function BabyLevelUpWindow:OnOpen(pars)
  local before, baby = pars[1], pars[2]
  for path, gender in pairs { Boy = Qm.GENDER.GENDER_MALE, Girl = Qm.GENDER.GENDER_FEMALE } do
    self.window:GetChild('Board/' .. path):SetActive(baby.gender == gender)
  end
  self:Part('Label', 'Board/Name').text = baby.name
  self:Part('Label', 'Board/Level').text = Text('baby_levels', before, baby.level)
end
