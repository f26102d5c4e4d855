-- The guild battle.
Texts.Add('en', {
  server_battle = 'Guild battle',
  server_battle_won = 'Your guild has won its battle. This is for your part in it!',
  server_battle_danced = 'The guild battle is over. Thank you for dancing!',
  server_battle_gone = 'Gone home',  -- in place of the name of a rival that has broken up

  [4350] = 'Your score counts, but others cannot dance against it: the recording was not sent. Error ',
  [4351] = 'The server has not answered in time. Your score counts, if it heard you dance to the end. Leave the stage?',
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
