-- Karaoke rooms and anchors' rooms between their songs.
Texts.Add('en', {
  karaoke_players = 'Players',
  karaoke_queue = 'Queue',
  karaoke_queued = 'You are number {0} in the queue.',
  karaoke_next = 'Next on stage: {0} with {1}.',
  karaoke_your_turn = 'Your turn! Tap Sing when you are ready.',
  karaoke_made_way = 'The others were waiting, so your song was passed over. You can pick it again.',
  karaoke_missed = 'Your song left the queue while you were offline. You can pick it again.',
  [347] = 'In the queue: {0}',
  [348] = 'In the room: {0}',
  [349] = 'The queue is empty.',
  karaoke_sing = 'Sing',
  karaoke_pick = 'Pick a song',
  karaoke_mixer = 'Mixer',
  karaoke_not_your_turn = 'Not your turn!',
  karaoke_for = 'for',
  karaoke_place_closed = 'This place is closed. Tap it to open it again.',
  karaoke_place_open = 'This place is free again.',
  karaoke_place_taken_away = 'The host has closed this place.',

  -- Choosing a song
  karaoke_songs = 'Choose a song',
  karaoke_hot = 'Hot',
  karaoke_classic = 'Classic',
  karaoke_men = 'Men',
  karaoke_women = 'Women',
  karaoke_mine = 'Mine',
  karaoke_search = 'Song or artist',
  karaoke_no_songs = 'No songs here.',
  karaoke_get = 'Get',
  karaoke_join = 'Join the queue',
  [2223] = 'Choose a song first.',
  [2224] = 'Get this song first.',
  karaoke_fetching = 'Loading',
  [9173] = 'The download failed.',

  -- A recording as an MP3 file
  export_title = 'Making your song',
  export_unsupported = 'Not Support!',
  export_failed = 'This recording cannot be exported.',
  [9093] = 'This song is not known.',

  -- Anchors
  anchor_request = 'Request',
  anchor_price = 'Price',
  anchor_price_title = 'Your price',
  anchor_slow_line = 'Your connection is slow.',
  [842000] = 'The host has left, and the room is closed. You get your money back for songs that were not sung.',
  [478] = 'From {0} to {1} {1:diamond|diamonds} a request',
  [479] = 'Each song earns you {0} popularity.',
  [480] = 'Times sung: {0}',

  server_room_karaoke = 'Rooftop songs',
  server_room_anchor = '{0} sings for you',
  -- Comments of inhabitants who listen, picked at random. None is longer than CHAT_MAX_NUM.
  server_song_comments = 'Sing it![:(5)]|What a voice!|I know this one by heart.|[:(4)][:(4)]|Louder!|The high notes!|Bravo!|This gives me goosebumps.|Encore![:(2)]'
    .. '|Lanterns up!|That note!|Hush, my favourite part!|I am humming along.|More of that![:(3)]'
    .. '|Straight to my feet.|Hold it, hold it...',
})

ResultCodes.Add {
  ERROR_ANCHOR_ADD_SONG_NOMONEY = 'You do not have enough diamonds.',
  ERROR_ANCHOR_ADD_SONG_NOMASTER = 'The host is not here.',
  ERROR_ANCHOR_ADD_SONG_ALREADY = 'You have asked for this song already.',
  ERROR_ANCHOR_SET_PRICE_INVALID = 'You cannot ask this price.',
  ERROR_ANCHOR_SET_PRICE_NOTICE = 'The price of a request has changed.',
}
