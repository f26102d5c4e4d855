-- How a thing gets into the catalogue, with its price. Client and server both know it from here.
--
--   Goods.Add { ID = 100004, Type = Qm.BIGTYPE.BIGTYPE_ITEM, SubType = 301, Name = 'Horn', Avatar = 'horn_big',
--               Quality = 2, Tip = 'All of the town hears it.', gold = 200 }
--
-- Fields in capitals are those of an Item; it suits anybody and is counted unless they say otherwise. The others:
--
--   gold, diamonds   the price of one, or of a timed thing for ever, which is also lent for a week and for a month;
--                    without either it is not for sale
--   pieces           how many one purchase brings, if more than one
--   vip              the level that its buyer needs
--   status, order    its SaleStatus, and its weight on a page: a greater one stands earlier
--   class, shop      its ShopClassification and its shop, where its kind does not tell
--   unlisted         it is sold where it is needed, and on no page
--
-- A good round brings 100 to 250 gold, and a diamond is worth 100.

require 'Lua.items.values'

-- `Goods.terms['Kettle Scooter'].gold = 900`: a thing also goes by its name in the shop.
local function named(terms, name)
  for _, its in pairs(terms) do
    if its.item.Name == name then return its end
  end
  error(("nothing is for sale as '%s'"):format(name), 2)
end

Goods = { terms = setmetatable({}, { __index = named }), listed = {} }  -- by item code; in the order in which they came
local places = {}  -- of each thing in the sources, by its code

-- With the least of those that are whole numbers.
local kTerms = { gold = 0, diamonds = 0, vip = 0, pieces = 1, status = false, order = false, class = false, shop = false,
                 unlisted = false }
local kMost = 0x7fffffff
local kHighestCode = kMost // 10  -- a shop id has one digit more

-- A mistake is told with the line that wrote it, which may be one of your own scripts.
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
    if value and (key == 'gold' or key == 'diamonds') then terms.gold, terms.diamonds = nil, nil end  -- it has one price
    terms[key] = value
  end })
end

local blank = Item {}  -- it has each field that a thing can have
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

-- A running client does not know a newly released item until it restarts.
function Goods.Knows(code) return places[code] ~= nil end
function Goods.Place(code) return places[code] end  -- 'Lua.items.gifts:12', for developers

function Goods.InGold(entry)
  return entry.Cost * (entry.CostType == CostType.Diamond and GlobalConfig.values.GOLD_FOR_A_DIAMOND or 1)
end
