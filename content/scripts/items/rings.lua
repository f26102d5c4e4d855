-- Rings for couples, and the card that ends a couple.

require 'Lua.items.catalogue'

local add, big = Goods.Add, Qm.BIGTYPE

-- `Value` counts the blessings that come with a ring. All rings have the same model on the hand.
local kFirstRing, kRingPlace = 28001, IndependentPart.Ring + 10
local rings = {
  { 'Ribbon Ring', 'ring_ribbon', 1, 5, gold = 500 }, { 'Pearl Ring', 'ring_pearl', 2, 10, gold = 1500 },
  { 'Sun Ring', 'ring_sun', 3, 30, gold = 4000 }, { 'Heart Ring', 'ring_heart', 3, 50, diamonds = 60 },
  { 'Diamond Ring', 'ring_diamond', 4, 99, diamonds = 120 },
}
for i, ring in ipairs(rings) do
  local code = kFirstRing + i - 1
  Wardrobe.things[code] = Wardrobe.things[Wardrobe.CodeOf('ring', i)]
  add { ID = code, Type = big.BIGTYPE_AVATAR, SubType = Qm.SMALLTYPE.SMALLTYPE_RING, Name = ring[1], Avatar = ring[2],
        Quality = ring[3], Value = ring[4], Site = kRingPlace, Tip = 'For two who belong together.',
        gold = ring.gold, diamonds = ring.diamonds, unlisted = true }
end

add { ID = ItemID.CoupleDivorceCard, Type = big.BIGTYPE_ITEM, SubType = 318, Name = 'Parting Card', Avatar = 'love_letter',
      Quality = 2, Tip = 'Ends a couple at once, without a question.', diamonds = 20, unlisted = true }
