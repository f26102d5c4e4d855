-- The guild battle's week, points and prices, for the server too. Times are minutes from Monday 00:00.

local HOUR, DAY = 60, 24 * 60

GlobalConfig.Add { FAMILY_FIGHT_AGAIN_MONEY = 20 }  -- diamonds for a song's retry
GlobalConfig.Tune {
  -- Two battles a week: sign-up Monday, battle until Thursday morning; sign-up Thursday noon, battle Friday to Sunday.
  FAMILY_REGISTRATION_START1 = 0, FAMILY_REGISTRATION_DURATION1 = DAY,
  FAMILY_MATCH_START1 = DAY + 5, FAMILY_MATCH_DURATION1 = 2 * DAY + 10 * HOUR - 5, FAMILY_MATCH_SCORE_CLOSE1 = 3 * DAY + 12 * HOUR,
  FAMILY_REGISTRATION_START2 = 3 * DAY + 12 * HOUR, FAMILY_REGISTRATION_DURATION2 = 20 * HOUR,
  FAMILY_MATCH_START2 = 4 * DAY + 8 * HOUR + 5, FAMILY_MATCH_DURATION2 = 2 * DAY + 14 * HOUR - 5, FAMILY_MATCH_SCORE_CLOSE2 = 7 * DAY,

  FAMILY_MATCH_SONG_SCORES1 = 100, FAMILY_MATCH_SONG_SCORES2 = 80, FAMILY_MATCH_SONG_SCORES3 = 60,
  FAMILY_MATCH_SONG_SCORES4 = 40, FAMILY_MATCH_SONG_SCORES5 = 20,

  FAMILY_MATCH_CHALLENGE_NUM = 3,  -- songs that a member may dance
  FAMILY_MATCH_BUY_NUM = 2,        -- retries of each song
  FAMILY_MATCH_SENIOR_GIFT = 27103, FAMILY_MATCH_ORDINARY_GIFT = 27101,  -- gifts for the winners; for the losers
}
