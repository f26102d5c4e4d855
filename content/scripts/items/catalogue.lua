-- Fills the item catalogue. A wearable has a code for each colour: its first code plus the row of the palette.
-- Wardrobe.Find(code) returns the wearable.

require 'Lua.items.goods'
require 'Lua.items.wearable_labels'
require 'Lua.items.wearables'

Wardrobe = { first = 20000, step = 20, things = {} }

local add = Goods.Add
local subTypes = { One = 0, Hair = 1, Coat = 2, Pant = 3, Shoes = 4, Face = 5, Wing = 201, Head = 202, HandTake = 203,
                   Ring = 207, Glass = 209 }

local swimwear = { tank = true, crop_top = true, bermudas = true, sport_shorts = true }

local function place(part) return RolePart[part] or IndependentPart[part] + 10 end

function Wardrobe.CodeOf(model, colour)
  for i, thing in ipairs(Wearables) do
    if thing[1] == model then return Wardrobe.first + (i - 1) * Wardrobe.step + (colour or thing[5]) end
  end
end

-- Returns the wearable of an item code, and the palette row of its colour.
function Wardrobe.Find(code)
  local known = Wardrobe.things[code]
  if known then return known[1], known[2] end
end

-- Prices in gold of the lowest quality, for ever. Wearables of the highest quality cost diamonds.
local prices = { One = 2000, Hair = 1200, Coat = 1000, Pant = 800, Shoes = 700, Wing = 2500, Head = 800, HandTake = 500,
                 Glass = 600, Ring = 1500 }
local kDearer, kCharm, kFinest = { 1, 2, 4, 5 }, { 5, 10, 20, 40 }, 4
local kGoldForADiamond = GlobalConfig.values.GOLD_FOR_A_DIAMOND

for i, thing in ipairs(Wearables) do
  local model, name, part, range, own = table.unpack(thing)
  local first, label, colours = Wardrobe.first + (i - 1) * Wardrobe.step, WearableLabels[model], Colourways[range]
  local quality, tag = label[1], label.new and SaleStatus.New or label.hot and SaleStatus.Hot or nil
  local price = prices[part] * kDearer[quality]
  for row, colour in ipairs(colours) do
    local code, isOwn = first + row - 1, row - 1 == own
    Wardrobe.things[code] = { thing, row - 1 }
    add { ID = code, Type = 0, SubType = subTypes[part], Name = colour .. ' ' .. name, Avatar = thing.picture or model,
          Site = place(part), BagType = BagType.TIME, Quality = quality, Charm = kCharm[quality], Tip = label[2], Group = i,
          SwimSuit = swimwear[model] and 1 or 0, CanFly = part == 'Wing' and model:find 'wings' ~= nil,
          IsLoverCoat = isOwn and label.pair ~= nil, LoverCoat = label.pair,
          gold = quality < kFinest and price or nil, diamonds = quality == kFinest and price // kGoldForADiamond or nil,
          -- Shop pages list each wearable in one colour before they list any in a second colour.
          status = isOwn and tag or nil, order = #colours - (row - 1 - own) % #colours }
  end
end

-- Eyes, which suit everybody. A gender's row begins with those of a new character.
Eyes = { 'round_brown', 'round_green', 'round_blue', 'almond_amber', 'lash_brown', 'lash_violet', 'lash_teal' }
for i, eyes in ipairs(Eyes) do
  for first, start in pairs { [ItemDataManager.Face_Boy] = 0, [ItemDataManager.Face_Girl] = 4 } do
    local set = Eyes[(i - 1 + start) % #Eyes + 1]
    Wardrobe.things[first + i - 1] = { { set, 'Eyes', 'Face', 'face' }, 0 }
    add { ID = first + i - 1, Type = 0, SubType = subTypes.Face, Name = set:gsub('_', ' '), Avatar = set, Site = RolePart.Face,
          Quality = 1 }
  end
end

-- Skin tones, from light to dark; worn at the place Skin.
Skins = { first = 22001, count = 5 }
local tones = { 'Ivory', 'Peach', 'Honey', 'Chestnut', 'Cocoa' }
for i = 0, Skins.count - 1 do
  add { ID = Skins.first + i, Type = 1, SubType = 330, Name = tones[i + 1] .. ' Skin', Avatar = 'skin_' .. i + 1,
        Site = place 'Skin', Quality = 1, Tip = 'Use it to change the tone of your skin.', gold = 200 }
end

-- Microphones that everybody has.
for _, code in ipairs { 169, 170 } do
  Wardrobe.things[code] = { Wearables[(Wardrobe.CodeOf 'microphone' - Wardrobe.first) // Wardrobe.step + 1], code - 169 }
  add { ID = code, Type = 0, SubType = subTypes.HandTake, Name = 'Microphone', Avatar = 'microphone', Site = place 'HandTake',
        Quality = 1 }
end

-- Rides and thrones: `Value` counts the seats, the rider's own included.
local ride = Qm.BIGTYPE.BIGTYPE_QICHONG
add { ID = 23001, Type = ride, SubType = 911, Name = 'Kettle Scooter', Avatar = 'scooter', Site = place 'Mount', Value = 2, Value2 = 2,
      BagType = BagType.TIME, Quality = 3, Charm = 40, Tip = 'It hums along.', gold = 12000, order = 10 }
add { ID = 23002, Type = ride, SubType = 911, Name = 'Flying Drum', Avatar = 'flying_drum', Site = place 'Mount', Value = 2, Value2 = 3,
      BagType = BagType.TIME, Quality = 4, Charm = 40, Tip = 'Lands on the beat.', diamonds = 200, order = 10 }
add { ID = 23101, Type = ride, SubType = 912, Name = 'Encore Throne', Avatar = 'throne', Site = place 'Baozuo',
      BagType = BagType.TIME, Quality = 4, Charm = 40, Tip = 'Reserved for you. It stands on your profile only.', diamonds = 240, order = 10 }:SetBinding('parent', '')

-- Diamonds, gold and hearts, which lists of rewards show like items. The server credits them by their type.
add { ID = 700000, Type = Qm.BIGTYPE.BIGTYPE_MCASH, Name = 'Diamonds', Avatar = 'diamond',
      Quality = 4, Tip = 'For the finest things in the shop.' }
add { ID = 700001, Type = Qm.BIGTYPE.BIGTYPE_GCASH, Name = 'Gold', Avatar = 'gold',
      Quality = 2, Tip = 'Every round brings some.', diamonds = 1, pieces = kGoldForADiamond, unlisted = true }
add { ID = 700005, Type = Qm.BIGTYPE.BIGTYPE_REDHEART, Name = 'Hearts', Avatar = 'two_hearts',
      Quality = 1, Tip = 'They grow back by themselves.' }
