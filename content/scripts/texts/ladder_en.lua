-- The ladder.
Texts.Add('en', {
  ladder_title = 'Ladder',
  ladder_season = '{0}, {1} left',
  ladder_points = 'Ladder points',
  ladder_place = 'My rank',
  ladder_this_season = 'This season',
  ladder_last_season = 'Last season',
  ladder_fights = 'My fights',
  ladder_no_Season = 'Nobody is on the ladder yet.',
  ladder_no_LastSeason = 'This is the first season.',
  ladder_no_Fights = 'You have not fought yet. Find a rival!',
  ladder_level = 'Lv.{0}',
  ladder_stakes = 'A win brings {0}, a loss costs {1}',
  ladder_closed = 'The ladder is closed just now',
  ladder_rules = 'You and a rival dance a song that is drawn for you. The higher score wins points, the lower loses '
    .. 'some. Whoever leaves during the song loses.',
  ladder_find = 'Find a rival',
  ladder_looking = 'Looking for a rival',
  ladder_cancel = 'Cancel',
  ladder_found = 'Your rival is',
  ladder_n_points = '{0} {0:point|points}',
  ladder_escaped = 'Left before the end',
  ladder_streak = '{0} wins in a row!',
  ladder_rung_up = 'From {0} to {1}',
  ladder_rung_reward = 'Its reward, once a season: {0}',
  ladder_rewards = 'Rewards',
  ladder_rewards_note = 'You get each reward once a season. The top three must have won a fight. When the season ends, points are halved.',
  [4201] = 'Your rival has left. The fight is off, and costs you nothing.',
  [4221] = 'Your rival has left.',
})

ResultCodes.Add {
  ERROR_LADDER_PP_NOTICE = 'A rival is found.',
  ERROR_LADDER_PP_NOTTIME = 'The ladder opens later.',
  ERROR_LADDER_PP_CLOSE = 'The ladder is closed.',
  ERROR_LADDER_PP_FAILED = 'No rival was found. Please try again.',
  ERROR_LADDER_PP_ALREADY = 'You are looking for a rival already.',
}
