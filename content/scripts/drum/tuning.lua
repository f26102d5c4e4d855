GlobalConfig.Tune {
  TAIKO_HIT_RANK = 18, -- strokes that a roll needs: the song's tempo divided by this, 5 to 8
  GUIDE_TAIGU = 20023, -- a newcomer's first song in this mode
}
