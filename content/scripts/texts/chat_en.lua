-- The chat's channels, lines and boards, and what the inhabitants say.
Texts.Add('en', {
  [9002] = 'Big horn',
  [9003] = 'Lobby',
  chat_small_horn = 'Small horn',
  [1152] = 'Whisper',
  [351] = 'Room',
  [13] = 'Guild',
  [2022] = 'System',
  [9005] = 'You can chat again at {0}.',
  [9006] = 'yyyy-MM-dd HH:mm',
  [9008] = 'Welcome to the town!',
  [4197] = 'You can chat in the lobby from level {0}.',

  -- In a room. {0} and {1} are the colours of names and of news.
  [4116] = ' has come in.',
  [4117] = ' has left.',
  [449] = '[{0}]{3}[-][{1}] was removed by [-][{0}]{2}[-][{1}].[-]',
  [450] = "[{0}]{2}[-][{1}] has removed [-][{0}]{3}[-][{1}]'s song from the queue.[-]",
  [451] = '[{0}]{2}[-][{1}] has skipped the song.[-]',
  [454] = '[{0}]{2}[-][{1}] has made [-][{0}]{3}[-][{1}] the host.[-]',
  [455] = '[{0}]{2}[-][{1}] is the host now.[-]',
  [459] = '{0} has skipped the song.',
  [8033] = 'All are ready. In {0} {0:second|seconds} the host is asked to start.',
  [8035] = 'Waiting for the host to start.',
  [8037] = 'The host wants to wait a little.',
  [8039] = 'The teams are not even yet.',

  -- A line on a board: {0} the name, {3} its colour. The menu of a name.
  [2507] = '[{4}]to [-][{3}]{0}:[-]',
  [2508] = '[{3}]{0}:[-]',
  chat_sender = '{0}  [74425a]Lv.{1}   {2}[-]',
  chat_to = 'to {0}',
  chat_hint = 'Tap here to chat',
  chat_say = 'Say something',
  chat_hold = 'Hold to talk',
  chat_whisper_waits = 'Whisper',
  [4118] = 'Follow',
  [4119] = 'Whisper',
  [4120] = 'Profile',
  [4226] = 'Go to their room',
  [9168] = 'That can wait until the song is over.',
  [9169] = 'The chat opens again when the song is over.',

  -- Inhabitants. The sentences of a topic take turns; {0} is a nick, and none is longer than CHAT_MAX_NUM.
  server_talk_greeting = 'Good evening, {0}! [:(1)]|Look who is here: {0}!|Hello {0}, nice shoes.',
  server_talk_remark = 'Who has the beat today?|There is room in the Dance Hall.|I could watch this sunset forever.'
    .. '|Any tips for the falling notes? [:(12)]|Karaoke, anyone? I only sing a little flat.|One more round, then home.',
  server_talk_advice = 'Tap a face in the chat to whisper to them or follow them.|A big horn is heard all over the town.'
    .. '|Whispers to somebody who is away wait until they are back.',
  server_talk_whisper = 'Hello {0}! Good to hear from you. [:(1)]|I am still humming that last song.'
    .. '|Open a room, and I may drop in.|My secret? I listen more than I look. [:(3)]|Ha, tell me about it! [:(2)]',
  server_talk_busy = 'Not just now, {0}. Later?|I am in the middle of something. Later?',
  server_talk_voice = 'It is too loud here to listen. Write it? [:(9)]',
  server_talk_welcome = 'Hello {0}! [:(1)]|Come in, {0}!|Just in time, {0}.',
  server_talk_joins = 'Room for one more? [:(3)]|Ready when you are.|Evening, all!',
  server_talk_idler = "We're starting, {0}! Tap Dance when you are back.",
  server_talk_passed_over = 'The next song, please! Queue yours again, {0}.',
  server_talk_round = 'Good round! [:(2)]|My feet! Again?|That ending gets me every time. [:(12)]',
  server_talk_song = 'I had goosebumps! [:(2)]|What a voice! Who is next?|That chorus stays with me all day. [:(12)]',
  server_talk_agrees = 'Fine by me!|Ha! [:(2)]|You said it, {0}.',
})

ResultCodes.Add {
  ERROR_CHAT_NOTICE = 'Somebody has said something.',
  ERROR_CHAT_OFFLINE = 'They are away, and will read it when they are back.',
  ERROR_CHAT_NOLEVEL = 'You need a higher level to talk here.',
  ERROR_CHAT_BANTALK = 'You are muted for a while.',
  ERROR_CHAT_XIAOLABA_NOMONEY = 'You have no small horn.',
  ERROR_CHAT_DALABA_NOMONEY = 'You have no big horn.',
  ERROR_CHAT_HENGFU_NOMONEY = 'You cannot pay for this banner.',
  ERROR_BUYPEN_NO_MONEY = 'You do not have enough gold.',
  ERROR_BUYPEN_NO_CASH = 'You do not have enough diamonds.',
  ERROR_BUYPEN_VIP = 'That needs a higher VIP level.',
  ERROR_BUYPEN_FAIL = 'That cannot be had right now.',
  ['343'] = 'Not so fast! Take a breath.',
  ['344'] = 'There is nobody here to hear you.',
  ['345'] = 'So many banners are waiting already. Try again in a while.',
}
