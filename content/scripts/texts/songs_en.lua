Texts.Add('en', {
  -- The song chooser
  songs_title = 'Next dance',
  songs_speed = 'Speed',
  songs_search = 'Song or artist',
  songs_ok = 'OK',
  songs_none_found = 'No song fits. Try other words, or an easier level.',
  [417] = 'This stage opens at VIP level {0}.',
  [418] = 'This stage is for VIP dancers.',
  [458] = 'Beginners dance on Easy here. Other channels have more.',

  -- Stars
  songs_star_rewards = 'Star rewards',
  songs_star_rule = 'Each song and level has three stars: finish with a C, reach an A, and miss nothing. Team rounds bring none.',
  [414] = 'This reward cannot be collected now.',
  [9174] = 'Star reward',

  challenge_title = 'Challenge',
  challenge_ask = 'Dance against one opponent, for stars? You choose the song and the mode.',
  tester_title = 'Note tester',
})

ResultCodes.Add {
  ERROR_QUEST_GET_ALREADY = 'You have this reward already.',
  ERROR_QUEST_GET_NO_GOAL = 'You have not earned this reward yet.',
}
