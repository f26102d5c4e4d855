-- Presents that players send each other, the toys of the claw machine, and pets.

local function add(fields)
  fields.Gender, fields.BagType = Gender.Both, BagType.NUM
  ItemDataManager.Instance:AddItem(Item(fields))
end

-- Name, picture, the effect that shows it, popularity for who gets it, quality.
local kFirstPresent = 25001
local presents = {
  { 'Rose', 'rose', 301, 1, 1 },
  { 'Lollipop', 'present_lollipop', 303, 2, 1 },
  { 'Lemonade', 'lemonade', 313, 3, 1 },
  { 'Ice Cream', 'ice_cream', 304, 5, 1 },
  { 'Chocolate', 'chocolate', 312, 8, 2 },
  { 'Balloons', 'balloons', 307, 10, 2 },
  { 'Bouquet', 'bouquet', 302, 20, 2 },
  { 'Cake', 'cake', 305, 30, 3 },
  { 'Surprise Box', 'present_plum', 306, 50, 3 },
  { 'Teddy', 'plush_bear', 308, 80, 3 },
  { 'Crown', 'present_crown', 309, 200, 4 },
  { 'Rocket', 'fireworks', 310, 500, 4 },
  { 'Hot-air Balloon', 'present_balloon', 311, 1000, 4 },
}
for i, present in ipairs(presents) do
  local name, picture, effect, popularity, quality = table.unpack(present)
  add { ID = kFirstPresent + i - 1, Type = Qm.BIGTYPE.BIGTYPE_LIWU, Name = name, Avatar = picture, EffectItem = effect,
        Value = popularity, Quality = quality }
end

-- Each has its model in wawaji/<code>.prefab.
local kFirstToy = 26001
local toys = {
  { 'Plush Bear', 'plush_bear' }, { 'Plush Bunny', 'plush_bunny' }, { 'Plush Cat', 'plush_cat' },
  { 'Plush Duck', 'plush_chick' }, { 'Plush Frog', 'plush_frog' }, { 'Plush Whale', 'plush_whale' },
  { 'Plush Octopus', 'plush_octopus' }, { 'Plush Star', 'plush_star' },
}
for i, toy in ipairs(toys) do
  add { ID = kFirstToy + i - 1, Type = Qm.BIGTYPE.BIGTYPE_WAWA, Name = toy[1], Avatar = toy[2], Quality = 2 }
end

-- The codes of petinfo.table: ten for each kind, the last digit is the stage.
local kFirstPet, kStages = 24000, 3
local pets = {
  { 'turtle', 'Tambourine Turtle' }, { 'dog', 'Accordion Pup' }, { 'chick', 'Maraca Chick' },
  { 'elephant', 'Trumpet Elephant' }, { 'panda', 'Drummer Panda' }, { 'jelly', 'Bell Jelly' },
}
for kind, pet in ipairs(pets) do
  for stage = 1, kStages do
    add { ID = kFirstPet + (kind - 1) * 10 + stage, Type = Qm.BIGTYPE.BIGTYPE_AVPET, Name = pet[2],
          Avatar = pet[1] .. '_' .. stage, Quality = stage + 1 }
  end
end
