-- Prices and limits for couples. The server reads them, too.

require 'Lua.core.global_config'

GlobalConfig.Add {
  EXPRESSING_COST = 100, SENIOR_EXPRESSING_COST = 10,  -- a love letter in gold, and a fine one in diamonds
  SENIOR_MARRIAGE_COST = 20,                           -- a fine proposal, in diamonds
  MARRIAGE_ROOM_COST_N = 1000, MARRIAGE_ROOM_COST_VIP = 60,  -- the wedding garden in gold, by night in diamonds
  MARRIAGE_ROOM_NUM_N = 10, MARRIAGE_ROOM_NUM_VIP = 16,      -- guests, not counting the couple
  RED_PACKET1 = 5, RED_PACKET2 = 10, RED_PACKET3 = 50,       -- a red packet for a guest, in diamonds
}
GlobalConfig.AddTold {
  MARRIAGE_ROOM_TIME_N = 24, MARRIAGE_ROOM_TIME_VIP = 48,    -- hours for which the couple has the garden
  BLESS_PRICE = 50, BLESS_GOT = 1,                     -- a blessing's price in gold, and how much it counts
}
GlobalConfig.Tune {
  MARRIAGE_LVL = 3,                                    -- the closeness that a proposal needs
  -- The charm level that each row of the table RedBag needs.
  HONGBAO_LEVEL_1 = 1, HONGBAO_LEVEL_2 = 1, HONGBAO_LEVEL_3 = 2, HONGBAO_LEVEL_4 = 3,
  WEDDING_GIFT_COUPLE = 27105, WEDDING_GIFT_OTHERS = 27106,  -- for newlyweds; for helpers and the remarried
  DANCE_CLOSE_PER_GAME = 50,                           -- closeness for a round danced together
  LEISURE_ROOM_LOVERS_EXP = 5,                         -- closeness for each minute together in a social room
}
