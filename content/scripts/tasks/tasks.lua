-- The player's tasks as sent by the server, and the windows in which they can be done.

require 'Lua.tasks.lists'

Tasks = {}

local kPicture = 48
local kSecondsToAskAgain = 20
local kRate = 40  -- the deed of rating the game

function Tasks.Has(list, id)
  for _, each in ipairs(list) do
    if each == id then return true end
  end
  return false
end

-- Returns a list with the server's current values. Tasks without a text here appear after a restart.
function Tasks.List(name)
  local rows, words, list = GlobalConfig.values['TASKS_' .. name], {}, {}
  if not rows then return { table.unpack(TaskLists[name]) } end  -- not received yet
  for _, task in ipairs(TaskLists[name]) do words[task.id .. ' ' .. task.deed] = task.text end
  for i = 1, rows do
    local task = GlobalConfig.Of('TASKS_' .. name .. '_' .. i .. '_')
    task.text = words[task.id .. ' ' .. task.deed]
    if task.text then list[#list + 1] = task end
  end
  return list
end

-- Returns the growth plan as one task on offer, with the sum of its rewards and its last goal.
function Tasks.Offer()
  local plan, count = Tasks.List 'plan', 0
  for _, task in ipairs(plan) do count = count + task.count end
  local last = plan[#plan]
  return last and { id = 0, deed = last.deed, goal = last.goal, item = last.item, count = count, points = 0, text = 'task_plan' }
end

-- Returns { task, done, isTaken } for each task of `list`. `stand(task)` reads the last two from an answer.
local function standings(list, stand)
  local all = {}
  for i, task in ipairs(list) do
    local done, isTaken = stand(task)
    all[i] = { task = task, done = isTaken and task.goal or math.min(done, task.goal), isTaken = isTaken }
  end
  return all
end

function Tasks.Daily(answer)
  local done = {}
  for _, line in ipairs(answer.process_info) do done[line.id] = line.process end
  return standings(Tasks.List 'daily', function(task) return done[task.id] or 0, Tasks.Has(answer.done_id, task.id) end)
end

-- Includes the growth plan's tasks for its owners. Tasks missing in the answer count as taken.
function Tasks.Growth(answer, hasPlan)
  local done, list = {}, Tasks.List 'growth'
  for i, id in ipairs(answer.taskid) do done[id] = answer.process[i] or 0 end
  for _, task in ipairs(Tasks.List 'plan') do
    if hasPlan or done[task.id] then list[#list + 1] = task end
  end
  return standings(list, function(task) return done[task.id], not done[task.id] end)
end

function Tasks.Prizes(answer)
  return standings(Tasks.List 'prizes', function(task) return answer.activitypoint, Tasks.Has(answer.gotactivitypoint, task.id) end)
end

function Tasks.Online(answer)
  return standings(Tasks.List 'online', function(task) return answer.server_process // 60, Tasks.Has(answer.val, task.id) end)
end

function Tasks.CanTake(standing) return not standing.isTaken and standing.done >= standing.task.goal end

local function put(list, id, isIn)
  if isIn and not Tasks.Has(list, id) then list:Add(id) end
  for i = #list, 1, -1 do
    if not isIn and list[i] == id then list:Remove(i) end
  end
end

local function note(manager, standing)
  put(manager.finishiTasks, standing.task.id, standing.isTaken)
  put(manager.canGetTasks, standing.task.id, Tasks.CanTake(standing))
end

function TaskManager:Init() self:Clear() end

function TaskManager:onGetQuestInfoRes(stream)
  for _, standing in ipairs(Tasks.Daily(Messages.Read('CS_PacketQuestInfoRes', stream))) do
    put(self.dailyTask, standing.task.id, true)
    note(self, standing)
  end
end

function TaskManager:onGetGrowthInfoRes(stream)
  local open = {}
  for _, standing in ipairs(Tasks.Growth(Messages.Read('CS_PacketGrowTaskInfoRes', stream))) do
    if not standing.isTaken then open[standing.task.id] = { standing.done, standing.task.goal } end
    note(self, standing)
  end
  self.growTaskInfos = open
end

function TaskManager:onGetQuestAchInfoRes(stream)
  local answer = Messages.Read('CS_PacketAchInfoRes', stream)
  for _, id in ipairs(answer.done_id) do put(self.badgeTask, id, true) end
  for _, line in ipairs(answer.process_info) do put(self.badgeTask, line.id, true) end
end

-- Asks the player to rate the game. A phone opens the store for it, a desktop has none.
local function rate()
  Box.Ask(Text 'rate_title', Text(Device.IsPhone() and 'rate_in_store' or 'rate_here'), function()
    if Device.IsPhone() then Device.OpenAddress(ClientConfigs.Instance.versionUrl) end
    AskServer 'CS_PacketActivityHaopingReq'
  end)
end

-- `id` is a deed, or else a page of the shop (TraceWindowType).
function Helper.OpenTraceWindowById(id, callback)
  local room, deed = Room.CurrentRoom(), Deeds[id]
  if room then
    local isHere = deed and (deed.inRooms or deed[2] and RoomKinds.Of(room).hall == deed[2])
    return TopUI.Instance:ShowTip(Text(isHere and 'task_right_here' or 'task_not_from_room'), 1, nil)
  end
  if id == kRate then return rate() end
  Helper.isTraceing = true
  local window, pars = 'ShopWindow', { id }
  if deed then window, pars = deed[2], {} end
  local opens, failure = pcall(Qm.UIManager.OpenWindow, window, pars)
  Helper.isTraceing = false  -- else the guide would never begin again
  if not opens then error(failure, 0) end
  if callback then callback() end
end

-- Base class of windows that repeat their requests every kSecondsToAskAgain. They define `Ask`, and call
-- `KeepAsking` when they open.
AskingWindow = class(WindowScript)

function AskingWindow:KeepAsking()
  self.asked = Time.Real()
  self:AskEachDay(function() self:Ask() end)
  self.window:StartUpdate()
end

function AskingWindow:OnUpdate()
  if not self.window:IsOpen() then return true end
  if Time.Real() - self.asked < kSecondsToAskAgain then return end
  self.asked = Time.Real()
  self:Ask()
end

function Tasks.Celebrate(item, count)
  Qm.UIManager.OpenWindow('CommonRewardWindow', { { item }, { count }, Text 'task_yours' })
end

-- Shows an item and its count. The cells are wide, so that the count fits; the picture stays square.
function Tasks.ShowThing(cell, item, count)
  ItemCell.Show(cell, item, count)
  cell:Part('Image', 'Icon'):SetSize(kPicture, kPicture)
end
