require 'Lua.core.global_config'

GlobalConfig.Add {
  GUIDE_BUBBLE = 20023, -- a newcomer's first song
}
