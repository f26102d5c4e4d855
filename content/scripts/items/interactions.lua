-- Interactions of two avatars in a room. The first two are free.

require 'Lua.items.goods'

local kFirst, kInteraction, kValuePerSecond = 23501, 323, 10000

-- Each lists name, name of the clips, seconds, quality, price in gold, and a sentence.
local interactions = {
  { 'High Ten', 'high_ten', 4, 1, 0, 'Both hands up, and a clap.' },
  { 'Hug', 'hug', 4, 1, 0, 'Good after a round, and before one.' },
  { 'Hooray', 'wedding_cheer', 4, 2, 50, 'Some joys take two to cheer.' },
  { 'Peck', 'peck', 4, 3, 80, 'A quick one, on the cheek.' },
  { 'I Like You', 'confess', 5, 3, 150, 'Say it with your whole heart.' },
}
for i, interaction in ipairs(interactions) do
  local name, clips, seconds, quality, gold, tip = table.unpack(interaction)
  Goods.Add { ID = kFirst + i - 1, Type = Qm.BIGTYPE.BIGTYPE_ITEM, SubType = kInteraction, Name = name, Tip = tip,
              Avatar = 'together_' .. clips, Quality = quality, Value = seconds * kValuePerSecond, gold = gold,
              Halo = clips .. '_left#' .. clips .. '_right' }
end
