Texts.Add('en', {
  -- Relations
  [4017] = 'Resting',
  [4018] = 'Dancing',
  [4026] = 'Offline',
  [4027] = 'Online',
  [4020] = 'You follow this player now.',
  [4023] = 'This player is blocked.',
  [4024] = 'This player is no longer blocked.',
  [4025] = 'You no longer follow this player.',
  [6014] = '{0} follows you now.',
  [2509] = 'Stop following this player?',
  [9178] = 'Block this player? Their messages, gifts and invitations will no longer reach you.',
  [411] = 'Saved.',
})

ResultCodes.Add {
  ERROR_SOCIAL_FAILED = 'Your list of blocked players is full.',
  ERROR_SOCIAL_OPERATE_REPEAT = 'That is done already.',
  ERROR_SOCIAL_FRIEND_ALREADY = 'You follow this player already.',
  ERROR_SOCIAL_FRIEND_LIMIT = 'Your list of friends is full.',
  ERROR_SOCIAL_USER_NOEXIST = 'There is no such player.',
  ERROR_SOCIAL_BLACKLIST_ALREADY = 'You have blocked this player.',
  ERROR_SOCIAL_BLACKLIST_EXIST = 'This player does not want to hear from you.',
}
