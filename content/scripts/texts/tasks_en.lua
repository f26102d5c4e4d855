-- Tasks, the daily sign-in, the list of events, the first seven days and the jigsaw.

require 'Lua.core.texts'
require 'Lua.core.result_codes'

Texts.Add('en', {
  task_daily = 'Today', task_prizes = 'Prizes', task_growth = 'Growth', task_online = 'Play time',
  task_achievements = 'Badges', task_collect = 'Collect', task_go = 'Go', task_missed = 'Missed',
  task_worth = '+{0} {0:point|points}', task_yours = 'For you', task_not_from_room = 'Leave the room first.',
  task_right_here = 'You can do that right here.',
  task_sign_in = 'Collect the daily gift', task_dance_one = 'Dance a round', task_dance = 'Dance {0} rounds',
  task_sing_one = 'Sing or listen to a song', task_sing = 'Sing or listen to {0} songs', task_stars = 'Earn {0} stars',
  task_chat = 'Say {0} things in the chat', task_present = 'Give somebody a present', task_buy = 'Buy something',
  task_follow = 'Follow {0} players', task_no_miss = 'Dance without a miss', task_level = 'Reach level {0}',
  task_win = 'Win {0} rounds', task_points = 'Earn {0} task points', task_minutes = 'Play {0} minutes today',
  task_plan = 'Growth plan', task_plan_about = 'More diamonds as you rise', task_plan_level = 'Growth plan: level {0}',
  task_plan_ask = 'Buy the growth plan for {0} {0:diamond|diamonds}? By level {2} it brings you {1}.',
  task_plan_yours = 'The growth plan is yours.', task_plan_vip = 'Opens at VIP {0}',
  task_rate = 'Rate the game in the store', rate_title = 'Rate the game', rate_in_store = 'The store opens now. Give the game as many stars as you like!',
  rate_here = 'There is no store here to rate the game in. Count it as done?',
  task_learn_drum = 'Take the drum lesson', task_learn_bubbles = 'Take the bubbles lesson',
  task_learn_falling = 'Take the falling notes lesson',

  sign_title = 'Daily gift', sign_button = 'Collect', sign_day = 'Day {0} is waiting for you',
  sign_done = 'Day {0} is yours. See you tomorrow!', sign_vip = 'Double from VIP {0}',

  event_seven = 'New tasks and a prize each day.', event_jigsaw = 'Each task uncovers a piece.',
  event_sign = 'A gift for each day you come by.', event_claw = 'Steer the claw and take a toy home.',
  event_lottery_name = 'Lucky lights', event_lottery = 'Where will the lights stop?',
  event_wishes_name = 'Wishes', event_wishes = 'Make one, or make one come true.',
  holiday_title = 'Festival parcel', holiday_ready = 'One is here for you!', holiday_next = 'The next one comes in {0}.',
  code_title = 'Gift code', event_code = 'Have you got one? It brings a gift.',
  code_about = 'Capitals or small letters: both will do.', code_none = 'Enter your code first.',

  seven_title = 'Your first week', seven_prize = "The day's grand prize", [2506] = 'Ends in', [9166] = 'Day {0}',
  [9155] = '0', [9156] = '1', [9157] = '2', [9158] = '3', [9159] = '4', [9160] = '5', [9161] = '6', [9162] = '7',
  [9163] = '8', [9164] = '9', [9165] = '10',

  jigsaw_title = 'Jigsaw', jigsaw_tasks = 'Each task lights a piece', jigsaw_light = 'Light this piece',
  jigsaw_today = 'Today', jigsaw_see = 'See the prize', jigsaw_prize = 'The whole picture wins',
  jigsaw_lit = 'A piece is lit!', jigsaw_whole = 'The picture is whole!', jigsaw_ok = 'Lovely',
  [9643] = 'Each piece brings a small gift.#Three pieces can be lit a day.#All twelve win a golden chest.',
  [9644] = 'No more pieces today. Come back tomorrow!',
})

ResultCodes.Add {
  ERROR_QUEST_GET_FAIL = 'This event is over.',
  ERROR_SEVENDAY_ALREADY = 'You have this reward already.',
  PIC_TASK_GET_NOT_REACH = 'This task is not finished yet.',
  ERROR_HOLIDAY_CD = 'The next parcel is still on its way.',
  ERROR_HOLIDAY_CLOSE = 'The festival is over. There will be another one!',
  PIC_TASK_GET_TODAY_FULL = 'No more pieces today. Come back tomorrow!',
}
