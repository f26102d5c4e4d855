-- How much a player can hold. The server reads these too.

require 'Lua.core.global_config'

GlobalConfig.Add {
  BAG_POCKET = 20,         -- so many more kinds of things for each pocket that is bought,
  BAG_POCKET_PRICE = 2000, -- for so much gold
  SELL_PERCENT = 20,       -- of the shop's lowest price, paid in gold
  GOLD_FOR_A_DIAMOND = 100,
  WEALTHEXP_EXCHANGE1 = 1, -- points of spending for a diamond
  GOLD_PACK1 = 10, GOLD_PACK2 = 50, GOLD_PACK3 = 100,  -- the diamonds that are exchanged at once
  BUY_PROP_COUNT1 = 1, BUY_PROP_COUNT2 = 5, BUY_PROP_COUNT3 = 20,  -- the packs in which props are offered
}
GlobalConfig.Tune {
  BAG_LIMIT = 200,         -- kinds of things, without pockets
  BAG_POCKETS_MOST = 10,
  GOLD_FOR_CLOSENESS = 10, -- what a gift from the shop costs for each point, as a rose does
  MAX_HEART = 20,          -- up to here hearts grow again,
  HEART_GROWUP_SEC = 150,  -- one in so many seconds: enough for an evening of rounds
  HEART_PER_GAME = 1,      -- what a round costs for the chance of a gift
}
