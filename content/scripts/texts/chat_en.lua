-- The chat's channels, lines and boards, and what the inhabitants say.
Texts.Add('en', {
  [9002] = 'Horn',
  [9003] = 'Lobby',
  [1152] = 'Private',
  [351] = 'Room',
  [13] = 'Guild',
  [2022] = 'News',
  [9005] = 'You may talk again at {0}.',
  [9006] = 'yyyy-MM-dd HH:mm',
  [9008] = 'Welcome to the town!',
  [4197] = 'You may talk to the whole town from level {0}.',

  -- In a room. {0} and {1} are the colours of names and of news.
  [4116] = ' has come in.',
  [4117] = ' has left.',
  [449] = '[{0}]{3}[-][{1}] was shown the door ([-][{0}]{2}[-][{1}]).[-]',
  [450] = '[{0}]{2}[-][{1}] has struck a song of [-][{0}]{3}[-][{1}].[-]',
  [451] = '[{0}]{2}[-][{1}] has skipped the song.[-]',
  [454] = '[{0}]{2}[-][{1}] has made [-][{0}]{3}[-][{1}] the host.[-]',
  [455] = '[{0}]{2}[-][{1}] is the host now.[-]',
  [459] = '{0} has skipped the song.',
  [8033] = 'All are ready. The dance begins in {0} seconds.',
  [8035] = 'Waiting for the host to start.',
  [8037] = 'The host wants to wait a little.',
  [8039] = 'The teams are not even yet.',

  -- A line on a board: {0} the name, {3} its colour. The menu of a name.
  [2507] = '[{4}]to [-][{3}]{0}:[-] ',
  [2508] = '[{3}]{0}:[-] ',
  [4118] = 'Follow',
  [4119] = 'Whisper',
  [4120] = 'Profile',
  [4226] = 'Go to their room',
  [9168] = 'That can wait until the song is over.',
  [9169] = 'The chat opens again when the song is over.',
})
