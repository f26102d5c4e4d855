-- Items for babies: food, toys, clothes, and charms for their growth.

require 'Lua.items.goods'
require 'Lua.babies.rules'

local add, big, small, sc = Goods.Add, Qm.BIGTYPE, Qm.SMALLTYPE, ShopClassification
local kBabyShop = 3

-- Baby clothes by item code. `model` is a part in content/models/babies, or a set of faces; `row` is its colour in the
-- palette; `covers` lists the body parts that it hides. New babies wear three of the first six.
BabyWardrobe = {}

local kHair, kBody, kFace, kWing = 801, 802, 803, 804
local kClasses = { [kHair] = sc.SC_BabyHair, [kBody] = sc.SC_BabyBody, [kFace] = sc.SC_BabyFace, [kWing] = sc.SC_BabyWing }
local short, bare, whole = { 'suit', 'feet' }, { 'suit', 'feet', 'legs' }, { 'suit', 'feet', 'arms', 'legs' }
local garments = {
  { 'curl', 'Curl', kHair, row = 9 }, { 'romper', 'Romper', kBody, row = 0, covers = short },
  { 'pigtails', 'Pigtails', kHair, row = 2 }, { 'pinafore', 'Pinafore', kBody, row = 1, covers = bare },
  { 'lashes', 'Lashes', kFace }, { 'button', 'Button Eyes', kFace },
  { 'sprout', 'Sprout', kHair, row = 0, gold = 300 }, { 'bowl', 'Bowl Cut', kHair, row = 3, gold = 300 },
  { 'puffs', 'Puffs', kHair, row = 12, gold = 500 }, { 'ringlets', 'Ringlets', kHair, row = 11, gold = 800 },
  { 'bear_hood', 'Bear Hood', kHair, row = 10, diamonds = 20 }, { 'bunny_hood', 'Bunny Hood', kHair, row = 14, diamonds = 20 },
  { 'dungarees', 'Dungarees', kBody, row = 8, covers = short, gold = 500 },
  { 'sailor', 'Sailor Suit', kBody, row = 5, covers = short, gold = 800 },
  { 'strawberry', 'Strawberry', kBody, row = 4, covers = bare, gold = 1000 },
  { 'bear_suit', 'Bear Suit', kBody, row = 10, covers = whole, diamonds = 30 },
  { 'bee_suit', 'Bee Suit', kBody, row = 2, covers = whole, diamonds = 30 },
  { 'drummer', 'Drummer', kBody, row = 15, covers = whole, diamonds = 50, stage = 2 },
  { 'freckles', 'Freckles', kFace, gold = 300 }, { 'sky', 'Sky Eyes', kFace, gold = 500 },
  { 'violet', 'Violet Eyes', kFace, gold = 500 },
  { 'bee_wings', 'Bee Wings', kWing, row = 2, gold = 1500 }, { 'feather_wings', 'Feather Wings', kWing, row = 6, diamonds = 40 },
  { 'butterfly_wings', 'Butterfly Wings', kWing, row = 13, diamonds = 60, stage = 2 },
}
local kFirstGarment = GlobalConfig.values.BABY_BOY_HAIR
for i, garment in ipairs(garments) do
  local code, stage = kFirstGarment + i - 1, garment.stage or 1
  BabyWardrobe[code] = { model = garment[1], row = garment.row or 0, covers = garment.covers or {} }
  add { ID = code, Type = big.BIGTYPE_BABY_AVATAR, SubType = garment[3], Name = garment[2], Avatar = 'baby_' .. garment[1],
        Quality = garment.diamonds and 3 or garment.gold and 2 or 1, Value = stage, Tip = 'For your baby.',
        gold = garment.gold, diamonds = garment.diamonds, shop = kBabyShop, class = kClasses[garment[3]] }
end

-- Charms that babies need to grow. Their tasks bring them.
local kCharms = { { 'Moon Charm', 'charm_moon' }, { 'Sun Charm', 'charm_sun' } }
local kFirstCharm, kGrowth = 920101, 920100
add { ID = kGrowth, Type = big.BIGTYPE_BABYEXP, Name = 'Growth', Avatar = 'star', Quality = 2, Tip = 'Your baby learns something.' }
for kind, charm in ipairs(kCharms) do
  local code = kFirstCharm + kind - 1
  add { ID = code, Type = big.BIGTYPE_BABY_EVOL_ITEM, Name = charm[1], Avatar = charm[2], Quality = 2 + kind,
        Tip = 'Babies need these to grow up. They find them on their tasks.' }
  GlobalConfig.Add { ['BABY_CHARM_' .. kind] = code }
end

-- Each of `things` lists name, picture, quality, how much it adds, and the price.
local function addAll(first, kind, tip, things)
  for i, thing in ipairs(things) do
    add { ID = first + i - 1, Type = big.BIGTYPE_ITEM, SubType = thing.kind or kind, Name = thing[1], Avatar = thing[2],
          Quality = thing[3], Value = thing[4], Tip = (thing.tip or tip):format(thing[4]), Halo = thing.clip or '',
          gold = thing.gold, diamonds = thing.diamonds, unlisted = true }
  end
end
addAll(920201, small.SMALLTYPE_BABYFOOD, 'For a hungry baby: Food +%d.', {
  { 'Apple', 'baby_apple', 1, 10, diamonds = 1 }, { 'Bottle', 'baby_bottle', 1, 20, diamonds = 2 },
  { 'Biscuit', 'baby_biscuit', 2, 35, diamonds = 3 }, { 'Porridge', 'baby_porridge', 3, 60, diamonds = 5 },
})
-- Toys. `Halo` names the baby's clip for playing with one.
local kFirstToy = 920211
addAll(kFirstToy, small.SMALLTYPE_BABYTOY, 'For a bored baby: Joy +%d.', {
  { 'Rattle', 'baby_rattle', 1, 10, clip = 'play_rattle', gold = 60 }, { 'Ball', 'baby_ball', 1, 20, clip = 'play_ball', gold = 110 },
  { 'Blocks', 'baby_blocks', 2, 35, clip = 'play_drum', gold = 180 }, { 'Duck', 'baby_duck', 2, 35, clip = 'play_rattle', gold = 180 },
  { 'Rocking Horse', 'baby_horse', 3, 60, kind = small.SMALLTYPE_BABYTOY2, clip = 'play_dance', gold = 260,
    tip = 'For a bored baby, when both parents are at home: Joy +%d.' },
})
GlobalConfig.Tune { BABY_CHARMS = #kCharms, BABY_GROWTH = kGrowth, BABY_FIRST_TOY = kFirstToy }
