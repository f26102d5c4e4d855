-- The player's items: which are new or worn, and what happens when the player uses one.

OwnThings = {}

local kGiveUpSpotlight = 8226
local kHorn, kBanner, kSkin, kRoomProp = 301, 302, 330, 2
local big = Qm.BIGTYPE
local seen, seenBy  -- codes of items that are not new, and the player who owns them
local owned = {}     -- the server's record of each item, by its code
local wore           -- the look in the server's last record
local ride, rideChoices = 0, 0  -- the ride chosen last, and how many choices the server has yet to answer

local function looksOf(me)
  local codes = { me:DefaultColor() }
  for _, code in ipairs(me.Avatar) do codes[#codes + 1] = code .. '/' .. (me.glitter[code] or '') end
  return table.concat(codes, ' ')
end

-- Takes the items in the player's record. During a round and its results, the avatar keeps its clothes.
function OwnThings.Take(things)
  local infos = {}
  owned = {}
  for _, info in ipairs(things) do
    owned[info.itemcode] = info
    if Goods.Knows(info.itemcode) then infos[#infos + 1] = info end  -- else newly released, or withdrawn
  end
  local bag, me, room = BagDataManager.Instance, RoleManager.Instance:SelfData(), Room.CurrentRoom()
  local avatar = room and room:GetMyRole() or RoleManager.Instance:Self()
  if rideChoices > 0 then me:SetMountID(ride) end  -- the record is older than the player's choice
  bag.BagLimit = BagRoom.Count(infos)
  bag:ResetBag(infos)
  bag:RemoveItem(ItemID.BagExpansionCard)  -- part of the bag, not an item in it
  local isFirst, stillSeen, props = seenBy ~= me.ID, {}, {}
  for _, info in ipairs(infos) do
    stillSeen[info.itemcode] = isFirst or seen[info.itemcode] or info.inuse
    if ItemDataManager.Instance:IsPropItem(info.itemcode) then props[info.itemcode] = info.inuse end
  end
  seen, seenBy, me.RoomItemStates = stillSeen, me.ID, props
  local wears = looksOf(me)
  if avatar and not isFirst and wears ~= wore and not RoomRound.HasPeople() then avatar:UpdateData(me) end
  wore = wears
end

-- The avatar mounts before the server confirms; without `wore`, it follows the next record in any case.
Ears():Listen(MsgHandle.MH_YanHuaZuoJi, MsgAction.MA_YanHuaZuoJi, function(pars)
  wore, ride, rideChoices = nil, pars[2], rideChoices + 1
end)
Ears():Listen('CS_PacketItemEquipRes', function(answer)
  local code = answer.itemcode  -- 0 if the server has failed
  local isRide = code == 0 or ItemDataManager.Instance:GetItem(code).Type == big.BIGTYPE_QICHONG
  if isRide then rideChoices = math.max(rideChoices - 1, 0) end
end)
Ears():Listen(MsgHandle.MH_Reconnect, MsgAction.MA_Refresh, function(pars)
  if pars[2] then rideChoices = 0 end  -- the answers were lost
end)
Ears():Listen(MsgHandle.MH_RESET, MsgAction.MA_RESET, function() rideChoices = 0 end)  -- at sign-out

function OwnThings.IsNew(code) return not seen[code] end
function OwnThings.See(code) seen[code] = true end

function OwnThings.IsWearable(item) return item.Type == big.BIGTYPE_AVATAR or item.Type == big.BIGTYPE_QICHONG end

-- True if the player wears or uses an item. For clothes the bag decides: default ones may lie in it unworn.
function OwnThings.IsOn(item)
  local me = RoleManager.Instance:SelfData()
  if item.Type == big.BIGTYPE_AVATAR then return owned[item.ID] ~= nil and owned[item.ID].inuse end
  return item.Type == big.BIGTYPE_QICHONG and me.Avatar[item.Site + 1] == item.ID or me:GetItemUsedStates(item.ID)
end

-- Returns the code of the glitter on one of the player's items, worn or not; nil without glitter.
function OwnThings.GlitterOn(code)
  local glitter = owned[code] and owned[code].effectid or 0
  return glitter ~= 0 and glitter or nil
end

-- Returns the codes of the clothes that the player wears, ordered by their places.
function OwnThings.Worn()
  local codes = {}
  for _, code in ipairs(RoleManager.Instance:SelfData().Avatar) do
    local item = code ~= 0 and ItemDataManager.Instance:GetItem(code)
    if item and item.Type == big.BIGTYPE_AVATAR and OwnThings.IsOn(item) then codes[#codes + 1] = code end
  end
  return codes
end

-- Returns a timed item's time left, short and as a sentence; both empty for counted and permanent items.
function OwnThings.TimeLeft(item, expiry)
  if item.BagType ~= BagType.TIME or ItemCell.LastsForEver(expiry) then return '', '' end
  local short = TimeLeft.ToKeep(expiry - Client.Instance:ServerTime())
  return short, Text('item_left', short)
end

local function equip(item) AskServer('CS_PacketItemEquipReq', { itemcode = item.ID, inuse = not OwnThings.IsOn(item) }) end

local function isPack(item) return item.Type == big.BIGTYPE_BOX or item.Type == big.BIGTYPE_RANDOM end

local function use(item)
  local using = AwaitedAnswer('CS_PacketItemUseRes', OwnThings.ShowUse, { findOut = function(tell)
    if isPack(item) then return Hint 'lottery_in_bag' end
    tell { res = 0, itemcode = item.ID, gotcode = {} }
  end })
  using:Ask('CS_PacketItemUseReq', { itemcode = item.ID, itemcnt = 1 })
end

local function liftRoom(item)
  local me = RoleManager.Instance:SelfData()
  if item.ID ~= Qm.ITEMCODE.ITEMCODE_ROOMTOPCODE2 or me.mRoomTopCode ~= Qm.ITEMCODE.ITEMCODE_ROOMTOPCODE1 or
      me.mRoomTopTime <= Client.Instance:ServerTime() then
    return use(item)
  end
  Box.Ask(item.Name, Text(kGiveUpSpotlight), function() use(item) end)
end

-- Lets the player choose clothes in the bag for the glitter.
local function sprinkle(_, bag)
  bag:Part('Toggle', 'Right/Page/Clothes').value = true
  Hint 'glitter_choose'
end

local function showFragment(item) Qm.UIManager.OpenWindow('FragmentItemTipWindow', { item.ID }) end
local function writeBanner(item) Qm.UIManager.OpenWindow('BrocastBannerWindow', { item.ID }) end

-- Returns the action for an item in the bag: the name of its text, and a function that gets the item and the bag's
-- window. Nil for items used elsewhere.
function OwnThings.Deed(item)
  if item.Type == big.BIGTYPE_QICHONG then return OwnThings.IsOn(item) and 'bag_put_away' or Texts.kUse, equip end
  if OwnThings.IsWearable(item) then return OwnThings.IsOn(item) and 'bag_take_off' or 'bag_wear', equip end
  if item.ActiveOpen == kRoomProp then return OwnThings.IsOn(item) and 'props_off' or Texts.kUse, equip end
  if ItemDataManager.Instance:IsPropItem(item.ID) then return Texts.kUse, liftRoom end
  if isPack(item) then return 'bag_open', use end
  if item.Type == big.BIGTYPE_FRAG then return 'fragment_join', showFragment end
  if item.SubType == kSkin then return Texts.kUse, use end
  if Glitter.Is(item) then return Texts.kUse, sprinkle end
  if Fireworks.Is(item) then return Texts.kUse, Fireworks.Light end
  if item.ID == ItemID.ChangeNameCard then return Texts.kUse, NameCard.Use end
  if item.ID == ItemID.GuildNameCard then return Texts.kUse, GuildName.Use end
  if item.SubType == kHorn then return Texts.kUse, ChatInput.OpenWithHorn end
  if item.SubType == kBanner then return Texts.kUse, writeBanner end
end

-- Returns the gold for selling all `number` of an item. Nil if it is lent, or not sold by the shop.
function OwnThings.Proceeds(item, number)
  local entry, isTimed = ShopDataManager.Instance:GetItemByItemId(item.ID), item.BagType == BagType.TIME
  if not entry.Sale or isTimed and not ItemCell.LastsForEver(number) then return end
  local worth = Goods.InGold(entry) * Helper.GetGlobalConfig 'SELL_PERCENT' // 100
  return isTimed and worth or worth * number // entry.Times  -- one purchase may bring many
end

function OwnThings.Sell(item, number)
  local isMany = item.BagType ~= BagType.TIME and number > 1
  local price = OwnThings.Proceeds(item, number)
  local question = Text(isMany and 'bag_sell_all' or 'bag_sell_one', item.Name, price, number)
  Box.Ask(item.Name, question, function()
    AskServerOnce('CS_PacketItemSellReq', { itemcode = { item.ID }, price = price })  -- the number may have grown by now
  end, nil, Text 'bag_sell')
end

function OwnThings.ShowUse(answer)
  if not Helper.CheckServerErrorCode(answer.res) then return end
  local name = ItemDataManager.Instance:GetItem(answer.itemcode).Name
  if #answer.gotcode == 0 then return Hint('item_used', name) end
  Qm.UIManager.OpenWindow('CommonRewardWindow', { answer.gotcode, answer.gotcnt, name })
end
