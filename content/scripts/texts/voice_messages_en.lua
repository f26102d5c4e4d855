-- Voice messages.
Texts.Add('en', {
  [2292] = 'Too short. Hold the button while you speak.',
  [2297] = 'No voice messages while somebody sings.',
  [9167] = 'No voice messages while somebody sings.',
  [9009] = 'That was not sent. {0}',
  [9010] = 'The server did not keep it.',
  voice_seconds = '{0} s',
  voice_speak = 'Speak now, and let go to finish',
  voice_listen = 'Listen to it, or send it',
  voice_discard = 'Discard',
  voice_unplayable = 'This voice message cannot be played.',
})
