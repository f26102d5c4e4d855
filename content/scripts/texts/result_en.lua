-- The results of a round.
Texts.Add('en', {
  result_score = 'Score',
  result_experience = 'XP',
  result_perfect = 'Perfect',
  result_great = 'Great',
  result_combo = 'Combo',
  result_miss = 'Miss',
  result_star_1 = 'Grade C or better',
  result_star_2 = 'Grade A or better',
  result_star_3 = 'No miss',
  result_red_team = 'Red team',
  result_blue_team = 'Blue team',
  result_red_couple = 'Red couple',
  result_blue_couple = 'Blue couple',
  result_watched = 'The best of the round',
  result_no_gift = 'No hearts left, so no gift',
  result_save = 'Save',
  result_share = 'Share',
  result_ok = 'OK',
  [212] = 'Saved! It is in the Library, under "Mine".',
  [379] = '{0} drum {0:hit|hits}',
  [2327] = '{0}', -- seconds until the results close
  [8050] = 'Karaoke',
})

local SPEEDS, FASTEST = 126, 10 -- text before "speed 1" of falling notes; highest speed
for speed = 1, FASTEST do Texts.Add('en', { [SPEEDS + speed] = 'speed ' .. speed }) end
