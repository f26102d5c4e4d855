-- Texts that several features use.
Texts.Add('en', {

  -- Money and things
  [27] = 'You do not have enough gold.',
  [28] = 'You do not have enough diamonds.',
  [31] = 'Gold',
  [32] = 'Diamonds',
  [123] = 'Forever',
  [170] = '×{0}',
  [171] = 'For {0} {0:day|days}',
  [2210] = 'The reward is yours.',
  reward_title = 'For you', reward_in_mail = 'Your bag is full. The reward is in your mail.',

  -- Rooms and rounds
  [124] = 'Easy',
  [125] = 'Normal',
  [126] = 'Hard',
  [381] = 'Classic',
  [382] = 'Falling notes',
  [383] = 'Drum',
  [384] = 'Bubbles',
  [310] = 'Any song',
  [311] = 'Any stage',
  [312] = 'Any mode',
  [325] = 'Remove this player from the room?',
  [362] = 'Only the host can invite.',
  [367] = 'Not so fast!',
  [415] = 'This wedding stage is not yours yet.',
  [416] = 'This grand wedding stage is not yours yet.',
  [2386] = 'This name has words or characters that cannot be used.',

  -- Other players
  [1153] = 'Profile',
  [4010] = 'Follow',
  [4011] = 'Whisper',

  [268] = 'Do you want to leave?',  -- a round, or the game
  quit_title = 'Quit the game', leave_room = 'Leave the room', leave_round = 'Leave the round',
  leave_fight = 'Whoever leaves during the song loses the fight. Do you want to leave?',
  leave_run = 'This song counts as one of your three, and this try brings no score. Do you want to leave?',
  leave_round_and_room = 'You leave the room, too, and earn nothing for this song. Do you want to leave?',
  leave_watched_round = 'You leave the room, too. Do you want to leave?',

  -- Labels of a message box's button in place of OK
  leave = 'Leave', delete = 'Delete', send_out = 'Remove',
  recording_delete = 'Delete this recording forever?',

  back = 'Back',
  done = 'Done',
  tag_new = 'New',
})
