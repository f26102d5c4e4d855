-- Items that are used up: cards for rounds and rooms, coupons, chests, and fragments.

require 'Lua.items.catalogue'

local big, code = Qm.BIGTYPE, Qm.ITEMCODE
local kRoomProp = 2  -- value of ActiveOpen: the player switches the prop on, and the next round uses it up
local kHour, kForEver, kGold, kDiamonds, kHearts = 3600, -1, 700001, 700000, 700005

local function card(fields)
  fields.Type = big.BIGTYPE_ITEM
  Goods.Add(fields)
end

-- Each prop has a sub-type of its own, so that all can be on at once.
card { ID = code.ITEMCODE_DOUBLE_EXP_ID, SubType = 309, Name = 'Double XP', Avatar = 'card_double_points', Quality = 2,
       ActiveOpen = kRoomProp, Tip = 'Your next round brings twice the XP.', gold = 80, order = 9 }
card { ID = code.ITEMCODE_DOUBLE_GCASH_ID, SubType = 310, Name = 'Double Gold', Avatar = 'card_double_gold', Quality = 2,
       ActiveOpen = kRoomProp, Tip = 'Your next round brings twice the gold.', diamonds = 1, order = 9 }
card { ID = code.ITEMCODE_WUDI_ID, SubType = 311, Name = 'Safety Net', Avatar = 'card_shield', Quality = 3,
       ActiveOpen = kRoomProp, Tip = 'Your next round below grade B pays like a B.', gold = 60, order = 9 }
-- Cards that lift a room in the list, for `Value` seconds.
card { ID = code.ITEMCODE_ROOMTOPCODE2, SubType = 312, Name = 'Golden Spotlight', Avatar = 'card_room_top_gold', Quality = 4,
       Value = kHour, Tip = 'Your room leads the list for an hour.', diamonds = 10, order = 8 }
card { ID = code.ITEMCODE_ROOMTOPCODE1, SubType = 312, Name = 'Spotlight', Avatar = 'card_room_top', Quality = 2,
       Value = kHour, Tip = 'Your room stands near the top for an hour.', gold = 300, order = 8 }

-- Coupons take `Value` diamonds off a cart from `Value2` on, and cost the most gold that so many diamonds buy.
card { ID = code.ITEMCODE_50MCASH_DIYONG_ID, SubType = 304, Name = 'Coupon 50', Avatar = 'coupon_50', Quality = 2,
       Value = 50, Value2 = 100, Tip = 'Takes 50 diamonds off a cart of 100 or more.', gold = 7500 }
card { ID = code.ITEMCODE_100MCASH_DIYONG_ID, SubType = 304, Name = 'Coupon 100', Avatar = 'coupon_100', Quality = 3,
       Value = 100, Value2 = 200, Tip = 'Takes 100 diamonds off a cart of 200 or more.', gold = 15000 }

-- Cards for new names, and for room in the bag.
card { ID = ItemID.ChangeNameCard, SubType = 315, Name = 'Name Card', Avatar = 'card_rename', Quality = 3,
       Tip = 'Use it to take another name.', gold = 2000, order = 7 }
card { ID = ItemID.GuildNameCard, SubType = 316, Name = 'Guild Charter', Avatar = 'guild_charter', Quality = 4,
       Tip = 'Gives your guild another name.', diamonds = 100, unlisted = true }
card { ID = ItemID.BagExpansionCard, SubType = 317, Name = 'Bag Pocket', Avatar = 'backpack', Quality = 3,
       Tip = 'Your bag holds more for it.' }

-- Shards, the money of the zodiac shop. They are items in the bag.
local kStar, kMoon, kSun = 100046, 100047, 100048
for id, shard in pairs { [kStar] = { 'Star', 2, 300 }, [kMoon] = { 'Moon', 3, 300 }, [kSun] = { 'Sun', 4, 300 } } do
  card { ID = id, SubType = 314, Name = shard[1] .. ' Shard', Avatar = 'fragment_' .. shard[1]:lower(), Quality = shard[2],
         Tip = 'The zodiac shop takes these for its finest things.', gold = shard[3] }
end

-- `Value` fragments make the item in `SubItems`, which is permanent.
local kFirstFragment = 27001
local fragments = {
  { 'green', Wardrobe.CodeOf 'sun_hat', 10, 150 }, { 'blue', Wardrobe.CodeOf 'cat_ears', 15, 200 },
  { 'pink', Wardrobe.CodeOf 'cape', 20, 450 }, { 'gold', 23101, 30, 700 },
}
for i, fragment in ipairs(fragments) do
  local colour, whole, needed, gold = table.unpack(fragment)
  local name = ItemDataManager.Instance:GetItem(whole).Name
  Goods.Add { ID = kFirstFragment + i - 1, Type = big.BIGTYPE_FRAG, Name = name .. ' Piece', Avatar = 'fragment_' .. colour,
              Quality = i, Value = needed, SubItems = { whole }, SubItemNums = { kForEver }, gold = gold,
              Tip = ('%d of these make the %s.'):format(needed, name) }
end
local kGreen, kBlue, kPink, kGolden = kFirstFragment, kFirstFragment + 1, kFirstFragment + 2, kFirstFragment + 3

-- Adds a box, which gives all `lines`, or a chest, which gives `Value` of them at random.
local function pack(fields, lines)
  fields.SubItems, fields.SubItemNums, fields.order = {}, {}, 5
  for i, line in ipairs(lines) do fields.SubItems[i], fields.SubItemNums[i] = line[1], line[2] end
  Goods.Add(fields)
end
local kRose, kCake, wear = 25001, 25008, Wardrobe.CodeOf

pack({ ID = 27101, Type = big.BIGTYPE_RANDOM, Name = 'Wooden Chest', Avatar = 'chest_wood', Quality = 1, Value = 2, gold = 500,
       Tip = 'Holds two small things,\\nsuch as pieces, roses or gold.' },
     { { kGreen, 2 }, { kBlue, 1 }, { kStar, 1 }, { kRose, 10 }, { kGold, 200 }, { kHearts, 3 }, { 100000, 3 } })
pack({ ID = 27102, Type = big.BIGTYPE_RANDOM, Name = 'Silver Chest', Avatar = 'chest_silver', Quality = 2, Value = 3, gold = 2000,
       Tip = 'Holds three things, such as shards,\\nor something to wear for a month.' },
     { { kBlue, 4 }, { kPink, 2 }, { kMoon, 3 }, { kSun, 3 }, { kCake, 2 }, { kDiamonds, 5 }, { wear 'headphones', 30 },
       { wear 'flares', 30 } })
pack({ ID = 27103, Type = big.BIGTYPE_RANDOM, Name = 'Golden Chest', Avatar = 'chest_gold', Quality = 4, Value = 3, diamonds = 240,
       status = SaleStatus.Hot, Tip = 'Holds three fine things.\\nWith luck, a pair of wings.' },
     { { kGolden, 4 }, { kPink, 5 }, { kSun, 8 }, { kGold, 2000 }, { 100009, 1 }, { wear 'stage_suit', kForEver },
       { wear 'star_glasses', kForEver }, { wear 'butterfly_wings', kForEver } })
pack({ ID = 27104, Type = big.BIGTYPE_BOX, Name = "Dancer's Box", Avatar = 'present_plum', Quality = 2, gold = 700,
       status = SaleStatus.New, Tip = 'Three each of Double XP,\\nDouble Gold and Safety Net, and ten roses.' },
     { { 100000, 3 }, { 100001, 3 }, { 100003, 3 }, { kRose, 10 } })

-- The box that players get at the festival.
pack({ ID = 27107, Type = big.BIGTYPE_RANDOM, Name = 'Lagoon Box', Avatar = 'lagoon_box', Quality = 3, Value = 3,
       Tip = 'Holds three things,\\nperhaps something that glitters.' },
     { { kGold, 200 }, { kRose, 5 }, { kHearts, 3 }, { 100051, 1 }, { 29001, 1 }, { 29002, 1 }, { 29003, 1 }, { 29004, 1 } })

-- Presents for newlyweds, and for helpers and players who marry again. Two of the first and five of the second are worth
-- less than the cheapest wedding: else new accounts could earn by marrying.
pack({ ID = 27105, Type = big.BIGTYPE_BOX, Name = 'Wedding Basket', Avatar = 'present_plum', Quality = 4, Tip = 'For the newlyweds.' },
     { { kDiamonds, 2 }, { kCake, 2 }, { kRose, 33 } })
pack({ ID = 27106, Type = big.BIGTYPE_BOX, Name = 'Wedding Favour', Avatar = 'wedding_favour', Quality = 2, Tip = 'To remember a wedding by.' },
     { { kGold, 50 }, { kCake, 1 }, { kRose, 5 } })
