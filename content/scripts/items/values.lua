-- How much a player can hold. The server reads these too.

require 'Lua.core.global_config'

GlobalConfig.Add {
  BAG_LIMIT = 200,         -- kinds of things
  SELL_PERCENT = 20,       -- of the shop's lowest price, paid in gold
  GOLD_FOR_A_DIAMOND = 100,
  WEALTHEXP_EXCHANGE1 = 1, -- points of spending for a diamond
  BUY_PROP_COUNT1 = 1, BUY_PROP_COUNT2 = 5, BUY_PROP_COUNT3 = 20,  -- the packs in which props are offered
  MAX_HEART = 10,          -- up to here hearts grow again,
  HEART_GROWUP_SEC = 300,  -- one in so many seconds
}
