-- The dance round, and the drum.
Texts.Add('en', {
  [378] = '{0}', -- strokes of a roll, in the drawn digits; the word is a picture
  [412] = '0',
  [8053] = 'Waiting for the others: {0}',
  [814000] = 'Waiting for the others...',
  [814001] = 'Space',
  [814002] = 'The steps of this song cannot be read.',
  [814003] = 'The song could not be fetched.',
  [814004] = 'The results did not arrive.',
  [814005] = 'The line is lost. Dance on!',
  [814006] = 'Hide stage',
  [814007] = 'Half a drum: hit its side. A whole one: hit both',
  [814008] = 'Hold camera',
  match_new_song = 'This song came while you played. Start the game again to dance to it.',
})
