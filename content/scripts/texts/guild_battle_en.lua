-- The guild battle.
Texts.Add('en', {
  server_battle = 'Guild battle',
  server_battle_won = 'Your guild has won its battle. This is for your part in it!',
  server_battle_danced = 'The guild battle is over. Thank you for dancing!',
  server_battle_gone = 'Gone home',  -- in place of the name of a rival that has broken up

  guild_battle = 'Guild battle',
  battle_scores = 'Scores',
  battle_podium = 'Podium',
  battle_rules = 'Rules',
  battle_dance = 'Dance',
  battle_again = 'Again',
  battle_done = 'Done',
  battle_songs_left = 'Songs left for you',
  battle_not_chosen = 'You are not in the line-up.',
  battle_prepares = 'Your rivals are coming.',
  battle_broken_off = 'Broken off',
  arena_title = 'Arena',
  arena_ladder = 'One against one, and a step up for each win.',
  arena_battle = 'Dance for your guild against the runs of another.',
  arena_go = 'Go',
  -- The steps of the battle's week, above the time that is left of each
  battle_step_0 = 'Guilds sign up in',
  battle_step_1 = 'The sign-up ends in',
  battle_step_2 = 'The battle begins in',
  battle_step_3 = 'The battle ends in',
  battle_step_4 = 'The results are final in',

  [4250] = 'Guild battle',
  [4251] = 'Twice a week guilds sign up and meet in pairs. Each has up to ten dancers, and each of them may dance three of the four songs once; a retry costs diamonds.\n\nYou dance against the best runs of others. On every song the five best of both guilds earn points: 100, 80, 60, 40 and 20. The guild with more points wins.\n\nRewards come by mail when the results are final.',
  [4273] = 'Your guild has nobody to meet this time.',
  [4274] = 'A secret',
  [4284] = 'Nobody of your guild has danced this song yet.',
  [4293] = 'Battle ends in',
  [4322] = 'Results are final in',

  [4350] = 'Your score counts, but nobody can dance against it: the recording was not sent. Leave without seeing the results? Error ',
  [4351] = 'The server has not confirmed your recording. Leave without seeing the results?',
})

ResultCodes.Add {
  ERROR_GUILD_QUIT_BATTLE = 'You have danced for your guild. Stay until its battle is over.',
  ERROR_CREATE_ROOM_NOT_BATTLETIME = 'No battle is on just now.',
  ERROR_GUILD_BATTLE_SIGN_NOTTIME = 'Guilds cannot sign up now.',
  ERROR_GUILD_BATTLE_SIGN_NODUTY = 'Your duty does not allow this.',
  ERROR_GUILD_BATTLE_SIGN_ALREADY = 'Your guild has signed up already.',
  ERROR_GUILD_BATTLE_MODIFY_MEMBER_NODUTY = 'Your duty does not allow this.',
  ERROR_GUILD_BATTLE_MODIFY_MEMBER_TOOMANY = 'So many cannot dance for one guild.',
  ERROR_GUILD_BATTLE_MODIFY_MEMBER_NOSIGNED = 'Your guild has not signed up.',
  ERROR_GUILD_BATTLE_MODIFY_MEMBER_NOTIME = 'The line-up stands once the battle has begun.',
  ERROR_GUILD_BATTLE_SONGINFO_NOTOPEN = 'The battle has not begun yet.',
  ERROR_GUILD_BATTLE_BUY_TIMES_NOMONEY = 'You do not have enough diamonds.',
}
