require 'Lua.core.global_config'

GlobalConfig.Tune {
  GUIDE_CLASSIC = 20023, -- a newcomer's first song in this mode
}
