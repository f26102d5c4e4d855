-- The claw machine and the windows beside it.

Texts.Add('en', {
  [2110] = 'None yet',
  [9349] = 'Tap Start to put in a token. You get a free one each day that you come.|' ..
           'Steer the claw with the stick. Drag the machine to see it from the side.|' ..
           'Tap Grab. A toy that falls into the chute is yours.|' ..
           'Rare toys slip more easily, and bring more points.',
  [9352] = 'So close! Have another try.',
  [9353] = 'You have no tokens. Tap + to get some.',
  [9354] = 'Tap Start first.',
  [9356] = '{0} h {1} min',
  [9357] = '{0} min',
  claw_title = 'Claw Corner',
  claw_my_toys = 'My toys',
  claw_ranking = 'Ranking',
  claw_swap = 'Rewards',
  claw_event = 'Events',
  claw_rules = 'Rules',
  claw_refill = 'New toys in',
  claw_start = 'Start',
  claw_grab = 'Grab',
  claw_week = 'This week',
  claw_ever = 'All time',
  claw_my_place = 'My rank',
  claw_my_points = 'My points',
  claw_nobody = 'Nobody has caught a toy yet.',
  claw_prizes = 'Toys',
  claw_points = 'Points',
  claw_swap_about = 'Each token that you play brings 10 token points.',
  claw_progress = '{0} of {1} token points',
  claw_take = 'Collect',
  claw_taken = 'Collected',
  claw_caught = 'Toys from the claw',
  claw_none_caught = 'No toys yet. They are won in the claw corner.',
  server_claw_title = 'From the claw corner',
  server_claw_unclaimed = 'The claw had a firm hold of your {0}, so we have put it into your bag.',
})

ResultCodes.Add {
  ERROR_CLAWTOY_NOTOKEN = 'You have no tokens.',
  ERROR_CLAWTOY_ERROR = 'You cannot afford these tokens.',
  ERROR_WAWA_REWARD_ALREADY = 'You have already collected this.',
  ERROR_WAWA_REWARD_NOENOUGH = 'Play a little more to get this gift.',
}
