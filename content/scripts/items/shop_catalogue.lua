-- The shop's entries, made from the terms of goods.lua on first use. A shop id is the item's code with one more digit,
-- which counts its durations from 1.

require 'Lua.items.goods'
require 'Lua.items.prices'

local kDurations = { { days = 7, percent = 20 }, { days = 30, percent = 50 }, { days = -1, percent = 100 } }
local kOnePiece = { { days = 1, percent = 100 } }
local kNormalShop, kFinest = 1, 4
local kOnlyGold, kOnlyDiamonds, kCheapFirst = 1, 2, 1

local entries, pages = {}, {}

local function entryOf(terms, choice)
  local item = terms.item
  local duration = (item.BagType == BagType.TIME and kDurations or kOnePiece)[choice]
  if not duration then return end
  local id, price = item.ID * 10 + choice, terms.gold or terms.diamonds
  Readings.Note(id)
  if entries[id] then return entries[id] end
  local entry, offer = ShopItem {
    ID = item.ID, ShopID = id, Name = item.Name, Times = terms.pieces or duration.days, Sale = price ~= nil, IsShow = not terms.unlisted,
    Cost = ((price or 0) * duration.percent + 99) // 100,
    CostType = terms.gold and CostType.Gold or CostType.Diamond, NeedVipLv = terms.vip or 0,
    Status = terms.status or SaleStatus.Common, Order = terms.order or 0, ShopType = terms.shop or kNormalShop }, Prices.Of(id)
  if offer then
    entry.Cost, entry.CostType, entry.Times, entry.NeedVipLv = offer.cost, offer.costType, offer.times, offer.needVipLv
  end
  if offer ~= false then entry.Sale = offer ~= nil end
  entries[id] = entry
  return entry
end

-- Returns an entry for an item newer than this client, or no longer sold: friends may ask for it.
local function entryOfOthers(id)
  local code, offer = id // 10, Prices.Of(id)
  if code == 0 then return ShopItem {} end
  if offer then
    return ShopItem { ID = code, ShopID = id, Cost = offer.cost, CostType = offer.costType, Times = offer.times, Sale = true }
  end
  local isTimed = Goods.Knows(code) and ItemDataManager.Instance:GetItem(code).BagType == BagType.TIME
  local duration = (isTimed and kDurations or kOnePiece)[id % 10]
  return duration and ShopItem { ID = code, ShopID = id, Times = duration.days } or ShopItem {}
end

function ShopDataManager:GetItem(shopID)
  local terms = rawget(Goods.terms, shopID // 10)
  return terms and entryOf(terms, shopID % 10) or entryOfOthers(shopID)
end

-- An item newer than this client is timed if the shop also sells it for ever, or if choice 0 says so.
local parcelOf = body(ItemCell, 'ThingOf')
function ItemCell.ThingOf(code)
  local item = parcelOf(code)
  if item.BagType ~= 0 then return item end
  local isTimed = Prices.Of(code * 10 + #kDurations) or Prices.Of(code * 10)
  item.BagType = isTimed and BagType.TIME or BagType.NUM
  return item
end

function ShopDataManager:GetItemByItemId(code) return self:GetItem(code * 10 + 1) end

function ShopDataManager:GetItemShops(code)
  local terms, found = rawget(Goods.terms, code), {}
  for choice = 1, terms and #kDurations or 0 do
    local entry = entryOf(terms, choice)
    if entry and entry.Sale then found[#found + 1] = entry end
  end
  return found
end

function ShopDataManager:Clear() entries, pages = {}, {} end

local sc, big = ShopClassification, Qm.BIGTYPE
local classOfSubType = {
  [0] = sc.SC_Suit, sc.SC_Hair, sc.SC_Coat, sc.SC_Pant, sc.SC_Shoes, sc.SC_Face,
  [201] = sc.SC_Wing, [207] = sc.SC_Ring, [209] = sc.SC_Face, [323] = sc.SC_Interact, [330] = sc.SC_SKINCOLOR,
  [336] = sc.SC_PersonalBoard, [602] = sc.SC_Room_Present, [603] = sc.SC_Other_Present, [605] = sc.SC_Bapin_Present,
  [911] = sc.SC_Mounts, [912] = sc.SC_Baozuo,
}
local classOfType = { [big.BIGTYPE_BOX] = sc.SC_Package, [big.BIGTYPE_RANDOM] = sc.SC_Package,
                      [big.BIGTYPE_FRAG] = sc.SC_Package }

local function classOf(terms)
  local item = terms.item
  local isWorn = (item.Type or 0) == big.BIGTYPE_AVATAR
  return terms.class or classOfType[item.Type] or (isWorn or item.SubType ~= 0) and classOfSubType[item.SubType] or
    isWorn and sc.SC_Body or sc.SC_Function
end

-- Shop pages that also list other classes.
local gathers = {
  [sc.SC_Cloth] = { sc.SC_Hair, sc.SC_Coat, sc.SC_Pant, sc.SC_Suit, sc.SC_Shoes },
  [sc.SC_Decorations] = { sc.SC_Wing, sc.SC_Body, sc.SC_Face, sc.SC_Ring },
  [sc.SC_Gift] = { sc.SC_Room_Present, sc.SC_Other_Present, sc.SC_Bapin_Present },
  [sc.SC_Function] = { sc.SC_Mounts, sc.SC_Baozuo },
  [sc.SC_Body] = { sc.SC_Ring },
}

local function standsOn(page, terms)
  if page == sc.SC_Fine then return terms.item.Quality == kFinest end
  if page == sc.SC_Lovers then return terms.item.IsLoverCoat end
  local class = classOf(terms)
  for _, gathered in ipairs(gathers[page] or {}) do
    if class == gathered then return true end
  end
  return class == page
end

-- Returns the sorted entries of a shop page. The newcomers' guide has an order of its own.
local function pageOf(manager, class)
  local key = class * 2 + (GuideManager and GuideManager.Instance:IsForceGuiding() and 1 or 0)
  if pages[key] then return pages[key] end
  local page, compare = {}, class == sc.SC_Lovers and manager.ComepareLovers or manager.Comepare
  for _, terms in ipairs(Goods.listed) do
    local entry = standsOn(class, terms) and entryOf(terms, 1)
    if entry and entry.Sale then page[#page + 1] = { terms = terms, entry = entry } end
  end
  table.sort(page, function(left, right)
    local order = compare(manager, left.entry, right.entry)
    return order < 0 or order == 0 and left.terms.item.ID < right.terms.item.ID
  end)
  pages[key] = page
  return page
end

-- Sorts the shop's first page before the game starts: that takes a third of the shop's first opening.
function Goods.SortFirstShelf() Readings.Unshown(pageOf, ShopDataManager.Instance, sc.SC_Hair) end

function ShopDataManager:GetClassifications(shop, gender, class, _, money, order, tag, search)
  local found = {}
  for _, line in ipairs(pageOf(self, class)) do
    local terms, item = line.terms, line.terms.item
    Readings.Note(line.entry.ShopID)
    if (terms.shop or kNormalShop) == shop and (item.Gender == Gender.Both or item.Gender == gender) and
        (money ~= kOnlyGold or line.entry.CostType == CostType.Gold) and
        (money ~= kOnlyDiamonds or line.entry.CostType == CostType.Diamond) and
        (tag == 0 or tag == terms.status) and (search == '' or NameSearch.Finds(item.Name, search)) then
      found[#found + 1] = line.entry
    end
  end
  if order ~= 0 then
    table.sort(found, function(left, right)
      local dearer = Goods.InGold(left) - Goods.InGold(right)
      if dearer == 0 then return left.ID < right.ID end
      return (dearer < 0) == (order == kCheapFirst)
    end)
  end
  return found
end

-- Buys an item. `done` gets whether it was bought. Other purchases may be under way.
function Goods.Buy(shopID, count, done)
  local purchase = AwaitedAnswer('CS_PacketItemShopBuyRes', function(answer)
    if not answer.shopbatch then Helper.CheckServerErrorCode(answer.res) end  -- a lost answer: not yet told
    done(answer.res == 0)
  end, { about = shopID })
  purchase:Ask('CS_PacketItemShopBuyReq', { shopbatch = Qm.ShopBatch { shopid = { shopID }, buycnt = { count } } })
end

function HearOfPurchases()
  Ears():Listen('CS_PacketItemShopBuyRes', function(_, stream) ShopDataManager.Instance:onShopBuyRes(stream) end)
end
