-- The lists of tasks, and their rewards.

require 'Lua.core.global_config'

-- Deeds by the numbers of server/tasks/deeds.hpp: picture, window to do them in, and whether rooms serve, too.
Deeds = {
  [1] = { 'menu_dance', 'DanceHallWindow' }, [2] = { 'menu_karaoke', 'SingHallWindow' },
  [3] = { 'star_on', 'DanceHallWindow' }, [4] = { 'menu_letter', 'ChatWindow', inRooms = true },
  [5] = { 'menu_ranking', 'DanceHallWindow' }, [6] = { 'menu_dance', 'DanceHallWindow' },
  [7] = { 'menu_ranking', 'DanceHallWindow' }, [9] = { 'menu_friends', 'SocialSystemWindow', inRooms = true },
  [10] = { 'menu_present', 'SocialSystemWindow', inRooms = true }, [11] = { 'menu_shop', 'ShopWindow' },
  [12] = { 'menu_shop', 'ShopWindow' }, [21] = { 'menu_claw', 'WaWaJiWindow' },
  [13] = { 'menu_check_in', 'DailySign' }, [14] = { 'menu_growth', 'DanceHallWindow' },
  [18] = { 'menu_tasks', 'TaskWindow' }, [27] = { 'menu_karaoke', 'SingHallWindow' },
  [37] = { 'menu_dance', 'DanceMovieSelWindow' }, [38] = { 'menu_dance', 'DanceMovieSelWindow' },
  [39] = { 'menu_dance', 'DanceMovieSelWindow' }, [40] = { 'star_on' },  -- rate in the store: see tasks.lua
}

local kDance, kSong, kStar, kChat, kWin, kNoMiss, kFollow, kPresent, kBuy, kSignIn, kLevel = 1, 27, 3, 4, 5, 6, 9, 10, 11, 13, 14
local kLearnFallingNotes, kLearnDrum, kLearnBubbles, kRate = 37, 38, 39, 40
local kGold, kDiamonds, kHorn, kRose, kWoodenChest, kSilverChest, kGoldenChest = 700001, 700000, 100051, 25001, 27101, 27102, 27103
local prize = Qm.GlobalConfigEnum

local kColumns = { 'id', 'deed', 'goal', 'item', 'count', 'points', 'text' }
local rows = {
  daily = {
    { 1, kSignIn, 1, kGold, 100, 10, 'task_sign_in' },
    { 2, kDance, 1, kGold, 200, 20, 'task_dance_one' },
    { 3, kStar, 6, kGold, 300, 20, 'task_stars' },
    { 4, kSong, 1, kGold, 200, 20, 'task_sing_one' },
    { 5, kChat, 3, kHorn, 1, 10, 'task_chat' },
    { 6, kPresent, 1, kRose, 3, 10, 'task_present' },
    { 7, kDance, 5, kDiamonds, 5, 10, 'task_dance' },
  },
  growth = {
    { 101, kDance, 1, kGold, 500, 0, 'task_dance_one' },
    { 102, kBuy, 1, kGold, 300, 0, 'task_buy' },
    { 103, kFollow, 3, kRose, 5, 0, 'task_follow' },
    { 104, kNoMiss, 1, kDiamonds, 10, 0, 'task_no_miss' },
    { 105, kLevel, 5, kWoodenChest, 1, 0, 'task_level' },
    { 106, kSong, 10, kDiamonds, 20, 0, 'task_sing' },
    { 107, kWin, 10, kDiamonds, 20, 0, 'task_win' },
    { 108, kLevel, 10, kSilverChest, 1, 0, 'task_level' },
    { 109, kStar, 100, kDiamonds, 50, 0, 'task_stars' },
    { 110, kLevel, 20, kGoldenChest, 1, 0, 'task_level' },
    { 111, kRate, 1, kDiamonds, 20, 0, 'task_rate' },
    -- Lessons: the client knows them by these numbers.
    { 10000, kLearnDrum, 1, kGold, 100, 0, 'task_learn_drum' },
    { 10002, kLearnBubbles, 1, kGold, 100, 0, 'task_learn_bubbles' },
    { 10004, kLearnFallingNotes, 1, kGold, 100, 0, 'task_learn_falling' },
  },
  plan = {  -- the growth plan, which costs FUNDS_COST diamonds
    { 201, kLevel, 3, kDiamonds, 30, 0, 'task_plan_level' },
    { 202, kLevel, 5, kDiamonds, 40, 0, 'task_plan_level' },
    { 203, kLevel, 8, kDiamonds, 50, 0, 'task_plan_level' },
    { 204, kLevel, 12, kDiamonds, 60, 0, 'task_plan_level' },
    { 205, kLevel, 16, kDiamonds, 80, 0, 'task_plan_level' },
    { 206, kLevel, 20, kDiamonds, 100, 0, 'task_plan_level' },
  },
  prizes = {  -- for the points of the daily tasks
    { prize.REWARD_POINT1, 0, 30, kGold, 200, 0, 'task_points' },
    { prize.REWARD_POINT2, 0, 50, kHorn, 2, 0, 'task_points' },
    { prize.REWARD_POINT3, 0, 80, kWoodenChest, 1, 0, 'task_points' },
    { prize.REWARD_POINT4, 0, 100, kDiamonds, 10, 0, 'task_points' },
  },
  online = {  -- for minutes online on the same day
    { 1, 0, 5, kGold, 100, 0, 'task_minutes' },
    { 2, 0, 15, kRose, 2, 0, 'task_minutes' },
    { 3, 0, 30, kGold, 300, 0, 'task_minutes' },
    { 4, 0, 60, kDiamonds, 3, 0, 'task_minutes' },
  },
}

GlobalConfig.Add { FUNDS_COST = 100 }
GlobalConfig.Tune { PICTASK_GIFTID = kGoldenChest, PIC_DAILY_CNT = 3, FUNDS_VIP = 0 }

TaskLists = {}
for name, list in pairs(rows) do
  TaskLists[name] = {}
  for i, row in ipairs(list) do
    local task = {}
    for k, column in ipairs(kColumns) do task[column] = row[k] end
    TaskLists[name][i] = task
  end
end
