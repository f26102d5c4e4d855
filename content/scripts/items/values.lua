-- How much a player can hold. The server reads these too.

require 'Lua.core.global_config'

GlobalConfig.Add {
  BAG_LIMIT = 200,         -- kinds of things
  MAX_HEART = 10,          -- up to here hearts grow again,
  HEART_GROWUP_SEC = 300,  -- one in so many seconds
}
