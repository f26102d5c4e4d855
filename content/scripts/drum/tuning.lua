GlobalConfig.Tune {
  TAIKO_HIT_RANK = 18, -- a roll wants the song's tempo divided by this in strokes: 5 to 8
  GUIDE_TAIGU = 20023, -- a newcomer's first song
}
