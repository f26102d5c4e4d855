-- Presents that players send each other, and the toys of the claw machine.

require 'Lua.items.goods'

local add = Goods.Add

-- Presents list name, picture, effect, popularity for the receiver, quality, sentence. The last two fill the screen.
local kFirstPresent, kRoomPresent, kGrandPresent = 25001, 602, 605
local kGoldForAPoint, kPointsForADiamond, kFinest, kFirstGrandEffect = 10, 10, 4, 310
local presents = {
  { 'Rose', 'rose', 301, 1, 1, 'One is enough to be noticed.' },
  { 'Lollipop', 'present_lollipop', 303, 2, 1, 'For a sweet round.' },
  { 'Lemonade', 'lemonade', 313, 3, 1, 'Dancing is thirsty work.' },
  { 'Ice Cream', 'ice_cream', 304, 5, 1, 'Give it before it melts.' },
  { 'Chocolate', 'chocolate', 312, 8, 2, 'Says thank you, or sorry.' },
  { 'Balloons', 'balloons', 307, 10, 2, 'For somebody who lifts the room.' },
  { 'Bouquet', 'bouquet', 302, 20, 2, 'What the star gets after the show.' },
  { 'Cake', 'cake', 305, 30, 3, 'There is always something to celebrate.' },
  { 'Surprise Box', 'present_lagoon', 306, 50, 3, 'It opens before their eyes.' },
  { 'Teddy', 'plush_bear', 308, 80, 3, 'A hug that stays.' },
  { 'Crown', 'present_crown', 309, 200, 4, 'For the best dancer in the room.' },
  { 'Rocket', 'fireworks', 310, 500, 4, 'Lights up the whole room for them.' },
  { 'Hot-air Balloon', 'present_balloon', 311, 1000, 4, 'The grandest way to say bravo.' },
}
for i, present in ipairs(presents) do
  local name, picture, effect, popularity, quality, tip = table.unpack(present)
  local isGrand = quality == kFinest and effect >= kFirstGrandEffect
  add { ID = kFirstPresent + i - 1, Type = Qm.BIGTYPE.BIGTYPE_LIWU, SubType = isGrand and kGrandPresent or kRoomPresent,
        Name = name, Avatar = picture, EffectItem = effect, Value = popularity, Quality = quality,
        Tip = tip .. '\\nGive it in a room or on a profile.',
        gold = quality < kFinest and popularity * kGoldForAPoint or nil,
        diamonds = quality == kFinest and popularity // kPointsForADiamond or nil }
end

-- Toys of the claw machine. Their models are wawaji/<code>.prefab; the number is the points for catching one.
local kFirstToy = 26001
local toys = {
  { 'Plush Bear', 'plush_bear', 10 }, { 'Plush Bunny', 'plush_bunny', 10 }, { 'Plush Cat', 'plush_cat', 15 },
  { 'Plush Duck', 'plush_chick', 10 }, { 'Plush Frog', 'plush_frog', 15 }, { 'Plush Whale', 'plush_whale', 25 },
  { 'Plush Octopus', 'plush_octopus', 40 }, { 'Plush Star', 'plush_star', 60 },
}
for i, toy in ipairs(toys) do
  add { ID = kFirstToy + i - 1, Type = Qm.BIGTYPE.BIGTYPE_WAWA, Name = toy[1], Avatar = toy[2], Quality = 2,
        Value = toy[3], Tip = 'Won at the claw machine.' }
end
