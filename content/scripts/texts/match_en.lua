-- The dance round, and the drum.
Texts.Add('en', {
  [378] = '{0}', -- strokes of a roll, in drawn digits; the word beside them is a picture
  [412] = '0',
  [8053] = 'Waiting for the others: {0}',
  [814000] = 'Waiting for the others',
  [814001] = 'Space',
  [814002] = 'The steps of this song cannot be read.',
  [814003] = 'The song did not load.',
  [814004] = 'The results did not arrive.',
  [814005] = 'Connection lost. Dance on!',
  [814006] = 'Hide stage',
  [814007] = 'Half a drum: hit that side. A whole one: both',
  [814008] = 'Lock camera',
  match_new_song = 'This song is new. Restart the game to dance to it.',
})
