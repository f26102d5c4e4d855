-- Feeding babies, playing with them, taking them out and sending them on tasks.

Texts.Add('en', {
  [8275] = 'Your baby is not at home.',
  [8276] = 'Your baby is busy. One moment!',
  [8278] = 'Done!',
  [8289] = 'You are busy just now.',
  [8290] = 'This takes the two of you: your partner is not at home.',
  [8291] = 'Your partner is busy just now.',
  [8313] = 'And off we go!',
  [8320] = 'Tasks cost your baby food, joy or activity, and go on while you are away. They bring growth and charms: ' ..
    'with enough of both, your baby grows up.',
  [8432] = 'Stand up first.',
  [8433] = 'Your partner has to stand up first.',
  baby_food = 'What is for dinner?', baby_toys = 'What shall we play?',
  baby_feed = 'Feed', baby_play = 'Play',
  baby_out = 'A walk', baby_out_question = 'Shall your baby come along?', baby_out_ok = 'Let\'s go!',
  baby_tasks = 'Baby tasks', baby_new_tasks = 'New tasks in',
  baby_no_tasks = 'All done!', baby_no_tasks_hint = 'More come soon, or for a few diamonds.',
  baby_start = 'Start', baby_finish = 'Finish', baby_collect = 'Collect',
  baby_finish_now = 'Finish this now for {0} {0:diamond|diamonds}?', baby_redraw = 'Look for new tasks for {0} {0:diamond|diamonds}?',
  baby_reward = 'Well done!',
  baby_levels = 'Lv.{0} → {1}',
})
