-- Matches and torches, which light fireworks in a social room; see rooms/fireworks.lua.

require 'Lua.items.goods'

local kSubType = 340
local function add(fields)
  fields.Type, fields.SubType, fields.order = Qm.BIGTYPE.BIGTYPE_ITEM, kSubType, 6
  return Goods.Add(fields).ID
end

GlobalConfig.Add {
  MATCH_ITEMCODE1 = add { ID = 100071, Name = 'Match', Avatar = 'match', Quality = 1, gold = 100,
                          Tip = 'Lights five rockets over you,\\nin a social room.' },
  MATCH_ITEMCODE2 = add { ID = 100072, Name = 'Torch', Avatar = 'torch', Quality = 3, gold = 500,
                          Tip = 'Lights twenty rockets over you,\\nin a social room.' },
}
GlobalConfig.Tune {
  NORMAL_FIRECNT = 1, SENIOR_FIRECNT = 4,      -- volleys of a match; of a torch
  FIRE_GIFTID1 = 25001, FIRE_GIFTID2 = 25007,  -- gift for lighting a match; a torch
}
