-- Limits and prices for the things that a player holds. The server reads them, too.

require 'Lua.core.global_config'

GlobalConfig.Add {
  BAG_POCKET = 20,         -- kinds of things that a bought pocket adds to the bag
  BAG_POCKET_PRICE = 2000, -- gold
  SELL_PERCENT = 20,       -- percent of the shop's lowest price, paid in gold
  GOLD_FOR_A_DIAMOND = 100,
  WEALTHEXP_EXCHANGE1 = 1, -- Riches points for a diamond spent
  GOLD_PACK1 = 10, GOLD_PACK2 = 50, GOLD_PACK3 = 100,  -- diamonds to exchange for gold at once
  BUY_PROP_COUNT1 = 1, BUY_PROP_COUNT2 = 5, BUY_PROP_COUNT3 = 20,  -- packs in which props are sold
}
GlobalConfig.Tune {
  BAG_LIMIT = 200,         -- kinds of things, without pockets
  BAG_POCKETS_MOST = 10,
  GOLD_FOR_CLOSENESS = 10, -- gold of a gift's price for each point of closeness
  MAX_HEART = 20,          -- hearts grow back up to this number
  HEART_GROWUP_SEC = 150,  -- seconds until a heart grows back: enough for an evening of rounds
  HEART_PER_GAME = 1,      -- hearts that a round costs for the chance of a gift
}
