-- The tasks on which babies can be sent. The server reads them, too; a task's stars multiply its reward.

require 'Lua.core.global_config'

local kMoon, kSun, kBottle, kRattle = 920101, 920102, 920202, 920211

-- By task id: name, duration, the food, joy or activity that it costs the baby, growth points, and the reward.
BabyTasks = {
  { text = 'baby_task_1', minutes = 5, feed = 10, growth = 15, gift = kMoon, gifts = 1 },
  { text = 'baby_task_2', minutes = 15, happy = 15, growth = 25, gift = kMoon, gifts = 1 },
  { text = 'baby_task_3', minutes = 30, activity = 20, growth = 40, gift = kMoon, gifts = 2 },
  { text = 'baby_task_4', minutes = 30, feed = 20, growth = 40, gift = kRattle, gifts = 1 },
  { text = 'baby_task_5', minutes = 60, happy = 25, growth = 60, gift = kBottle, gifts = 2 },
  { text = 'baby_task_6', minutes = 60, activity = 25, growth = 60, gift = kSun, gifts = 1 },
  { text = 'baby_task_7', minutes = 120, feed = 35, growth = 90, gift = kSun, gifts = 1 },
  { text = 'baby_task_8', minutes = 240, activity = 40, growth = 140, gift = kSun, gifts = 2 },
}

-- Returns a task with the server's current values. A task newer than this client has only a general name.
function BabyTasks.Of(id)
  local task = { text = BabyTasks[id] and BabyTasks[id].text or 'item_new' }
  for member, name in pairs { minutes = 'SECONDS', feed = 'FEED', happy = 'HAPPY', activity = 'ACTIVITY', growth = 'GROWTH',
                              gift = 'GIFT', gifts = 'GIFTS' } do
    task[member] = Helper.GetGlobalConfig('BABY_TASK_' .. id .. '_' .. name)
  end
  task.minutes = task.minutes // 60
  return task
end

GlobalConfig.Tune { BABY_TASKS = #BabyTasks }
for id, task in ipairs(BabyTasks) do
  for name, value in pairs { SECONDS = task.minutes * 60, FEED = task.feed or 0, HAPPY = task.happy or 0,
                             ACTIVITY = task.activity or 0, GROWTH = task.growth, GIFT = task.gift, GIFTS = task.gifts } do
    GlobalConfig.Add { ['BABY_TASK_' .. id .. '_' .. name] = value }
  end
end
