Texts.Add('en', {
  settings_background = 'Background music',
  settings_songs = 'Songs',
  settings_effects = 'Sounds',
  settings_offset = 'Music offset',
  settings_offset_help = 'Raise it if you hear the beat later than you see it.',
  settings_milliseconds = '{0} ms',
  settings_invitations = 'Invitations to rooms',
  settings_orders = 'Requests for presents',
  settings_love_letters = 'Love letters',
  settings_shake = 'Shake on a miss',
})
