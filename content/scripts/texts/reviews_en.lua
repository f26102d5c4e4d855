-- Comments that fly over songs and recordings.
Texts.Add('en', {
  [2393] = 'Write something first.',
  [4316] = 'Somebody has whispered to you. Read it after the song.',
  review_title = 'Your comment',
  review_hint = 'It flies over the stage',
  review_comments = 'Comments',
  -- Comments that the input field suggests, one at a time
  review_offers = 'Well danced!|What a round!|Teach me that!|Bravo!|Again, please!',
  review_song_offers = 'Well sung!|What a voice!|Goosebumps!|Bravo!|Again, please!',
})
