-- Goods.Add adds an item to the catalogue, with its price. Client and server both read it from here.
--
--   Goods.Add { ID = 100004, Type = Qm.BIGTYPE.BIGTYPE_ITEM, SubType = 301, Name = 'Horn', Avatar = 'horn_big',
--               Quality = 2, Tip = 'All of the town hears it.', gold = 200 }
--
-- Fields that begin with a capital are those of an Item, which by default suits everybody and is counted. The others:
--
--   gold, diamonds   the price of one item, or of a timed one for ever, which is also sold for a week and a month;
--                    without a price the item is not for sale
--   pieces           how many one purchase brings, if more than one
--   vip              the VIP level that a buyer needs
--   status, order    the SaleStatus, and the weight on a shop page: greater ones come first
--   class, shop      the ShopClassification and the shop, if the item's type does not decide
--   unlisted         true if no shop page lists the item, since other windows sell it
--
-- A good round brings 100 to 250 gold, and a diamond is worth 100.

require 'Lua.items.values'

-- Finds an item's terms by its name in the shop: Goods.terms['Kettle Scooter'].gold = 900
local function named(terms, name)
  for _, its in pairs(terms) do
    if its.item.Name == name then return its end
  end
  error(("nothing is for sale as '%s'"):format(name), 2)
end

Goods = { terms = setmetatable({}, { __index = named }), listed = {} }  -- terms by item code; those on shop pages
local places = {}  -- by item code: the script line that adds it

-- The fields that are no Item's; whole numbers have their minimum here.
local kTerms = { gold = 0, diamonds = 0, vip = 0, pieces = 1, status = false, order = false, class = false, shop = false,
                 unlisted = false }
local kMost = 0x7fffffff
local kHighestCode = kMost // 10  -- a shop id has one digit more

-- Reports a wrong value at the script line that wrote it, which may be one of your own scripts.
local function check(item, key, value, level)
  local least = kTerms[key]
  if least == nil then error(("a thing has no '%s'"):format(key), level + 1) end
  if value ~= nil and least and (math.type(value) ~= 'integer' or value < least or value > kMost) then
    error(("'%s' of %s (%d) is %s"):format(key, item.Name, item.ID, value), level + 1)
  end
end

local function termsOf(item, terms)
  return setmetatable({ item = item }, { __index = terms, __newindex = function(_, key, value)
    check(item, key, value, 2)
    if value and (key == 'gold' or key == 'diamonds') then terms.gold, terms.diamonds = nil, nil end  -- one price only
    terms[key] = value
  end })
end

local blank = Item {}  -- tells which fields an Item has
local kPresents = { [602] = true, [603] = true, [605] = true }  -- in a room, elsewhere, over the whole screen

function Goods.Add(fields)
  local terms, from = {}, debug.getinfo(2, 'Sl')
  local place = from.short_src .. ':' .. from.currentline
  if places[fields.ID] then
    error(('%s: the code %d is taken at %s'):format(place, fields.ID, places[fields.ID]), 0)
  end
  if not fields.ID or not fields.Name then error("a thing needs an 'ID' and a 'Name'", 2) end
  local code = math.tointeger(fields.ID)
  if not code or code < 1 or code > kHighestCode then
    error(("'ID' of %s is %s, and not a whole number from 1 to %d"):format(fields.Name, fields.ID, kHighestCode), 2)
  end
  places[fields.ID] = place
  for key, value in pairs(fields) do
    if key:find '^%l' then
      check(fields, key, value, 2)
      terms[key] = value
    elseif blank[key] == nil then
      error(("a thing has no '%s'"):format(key), 2)
    end
  end
  for key in pairs(terms) do fields[key] = nil end
  fields.Gender, fields.BagType = fields.Gender or Gender.Both, fields.BagType or BagType.NUM
  local isMade, item = pcall(Item, fields)
  if not isMade then error((item:gsub('^.-:%d+: ', '')), 2) end
  ItemDataManager.Instance:AddItem(item)
  if terms.gold or terms.diamonds then
    terms = termsOf(fields, terms)
    Goods.terms[fields.ID] = terms
    if not terms.unlisted then Goods.listed[#Goods.listed + 1] = terms end
    if item.Type == Qm.BIGTYPE.BIGTYPE_LIWU and not (kPresents[item.SubType] or terms.class or terms.unlisted) then
      error(("'SubType' of %s (%d) is %d, but a present has 602 or 605"):format(item.Name, code, item.SubType), 2)
    end
  end
  return item
end

-- False for an item released since this client started.
function Goods.Knows(code) return places[code] ~= nil end
function Goods.Place(code) return places[code] end  -- such as 'Lua.items.gifts:12', for developers

function Goods.InGold(entry)
  return entry.Cost * (entry.CostType == CostType.Diamond and GlobalConfig.values.GOLD_FOR_A_DIAMOND or 1)
end
