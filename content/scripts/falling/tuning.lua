GlobalConfig.Tune {
  GUIDE_VOS = 20023, -- a newcomer's first song in this mode
}
