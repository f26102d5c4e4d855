-- Pets, their food, and what they need to evolve. Their skills stand in petinfo.table.

require 'Lua.items.goods'

local add, big = Goods.Add, Qm.BIGTYPE

-- Each kind of pet has ten codes; the last digit is the stage. Only the first stage is sold.
local kFirstPet, kStages = 24000, 3
local kGold, kExperience = 'It brings more gold from every round.', 'It brings more XP from every round.'
local pets = {
  { 'turtle', 'Tambourine Turtle', kGold, gold = 1500 },
  { 'dog', 'Accordion Pup', kExperience, gold = 1500 },
  { 'chick', 'Maraca Chick', kGold, gold = 3000 },
  { 'elephant', 'Trumpet Elephant', kExperience, gold = 3000 },
  { 'panda', 'Drummer Panda', kGold, diamonds = 60 },
  { 'jelly', 'Bell Jelly', kExperience, diamonds = 60 },
}
for kind, pet in ipairs(pets) do
  for stage = 1, kStages do
    local price = stage == 1 and pet or {}
    add { ID = kFirstPet + (kind - 1) * 10 + stage, Type = big.BIGTYPE_AVPET, Name = pet[2],
          Avatar = pet[1] .. '_' .. stage, Quality = stage + 1, Tip = 'A pet that follows you. ' .. pet[3],
          gold = price.gold, diamonds = price.diamonds, order = 100 }
  end
end

-- Foods list name, picture, quality, fullness, price in gold. A round costs a pet 10 fullness.
local kFirstFood, kFood = 24101, 324
local foods = {
  { 'Kibble', 'pet_bowl', 1, 10, 10 }, { 'Carrot', 'pet_carrot', 1, 20, 18 },
  { 'Bone', 'pet_bone', 2, 50, 40 }, { 'Fish', 'pet_fish', 3, 100, 70 },
}
for i, food in ipairs(foods) do
  add { ID = kFirstFood + i - 1, Type = big.BIGTYPE_ITEM, SubType = kFood, Name = food[1], Avatar = food[2],
        Quality = food[3], Value = food[4], Tip = ('Pet food: %d more fullness.'):format(food[4]),
        UseTips = 'Fullness +{0}', gold = food[5], unlisted = true }
end

add { ID = 100201, Type = big.BIGTYPE_ITEM, Name = 'Paw Crystal', Avatar = 'pet_crystal', Quality = 3,
      Tip = 'Pets need these to evolve.', gold = 120, unlisted = true }
