-- The server's offers and prices: they override the packaged ones (goods.lua) once its tables have arrived. When they
-- change at runtime, nobody pays a changed price before it is shown.

require 'Lua.items.goods'

Prices = {}

-- Names of server values: checksums of all prices, and of the tables that hold prices.
local kList, kTables = 'PRICES', 'PRICE_TABLES'
local kAhead = 60  -- seconds that prices may have been read before their page opens
-- Windows that mention gold but are no shops: chat, singing, gifts, waiting, players' own prices. They stay open when
-- prices change, like the windows of rooms.
local kStays = {
  AnchorSelectSongWindow = true, AnchorSettingWindow = true, AnchorSingWindow = true, ChatRecordWindow = true,
  ChatWindow = true, CommunityBottomWindow = true, CommunityWindow = true, CoupleHouseWindow = true,
  CoupleProposeSelectWindow = true, CoupleProposeWaitingWindow = true, RecvRedPacketsTip = true,
  RoleLevelUpWindow = true, SmallChatBoard = true, SmallChatBoardCoupleHouse = true, SmallChatBoardRoom = true,
  WaWaJiWindow = true, WaitingRoomChatBubble = true, WeddingWindow = true,
}

local list       -- checksum of the current prices; nil while only packaged ones are known
local terms = {} -- the current offers and prices: see termsNow
local shown = 0  -- the value of `list` that all windows show; 0 while they differ

-- The offer for a shop id: nil when not for sale, false while only the packaged prices are known.
function Prices.Of(shopID)
  Readings.Note(shopID)
  if not list then return false end
  local offers = DataManager.Instance._offers
  return offers:ContainsKey(shopID) and offers:GetUnit(shopID, false) or nil
end

-- Enables a button that pays, or writes on it that an item is no longer sold.
function Prices.OfferToPay(button, shopIDs)
  local areSold = true
  for _, id in ipairs(shopIDs) do areSold = areSold and Prices.Of(id) ~= nil end
  button:GetComponent 'Button':SetIsEnabled(areSold)
  if not areSold then button:Part('Label', 'Face/Label').text = Text 'price_gone' end
  return areSold
end

-- Removes items that are no longer sold from the cart and the saved look.
local function unload(cart)
  local function isGone(code) return not terms[code * 10 + 1] end
  for _, code in ipairs { table.unpack(cart.CartItems) } do
    if isGone(code) then cart:RemoveCartItem(code) end
  end
  for _, code in ipairs { table.unpack(cart.SaveItems) } do
    if isGone(code) then cart:RemoveSaveItem(code) end
  end
end

-- True if the player has typed more than digits into a field of `node`.
local function isWritten(node)
  local field = node:GetComponent 'InputField'
  if field then return field:Value() ~= field:Placeholder() and field:Value():find '[^%d%s]' ~= nil end
  for i = 0, node:ChildCount() - 1 do
    if isWritten(node:Child(i)) then return true end
  end
  return false
end

local function isRoom(name)
  for _, kind in pairs(RoomKinds) do
    if type(kind) == 'table' and kind.window == name then return true end
  end
end

-- True for an open shop that shows prices. A hidden one reads them anew when it comes back.
local function isShop(name)
  local window = not kStays[name] and not isRoom(name) and Qm.UIManager.GetWindow(name)
  return window and window:IsOpen() and PriceTag.StandsIn(window.Root)
end

local function openWindows()
  local windows = Qm.UIManager.Instance
  return { windows:CurOpenWindow(), table.unpack(windows:OpeningHoverWindow()) }
end

local function close(name)
  if name ~= 'MessageBoxWindow' then return Qm.UIManager.CloseWindow(name, true) end
  local box = Qm.UIManager.GetWindow(name)
  local no = box:GetChild 'Mask/Background/Cancel'
  if no:IsActive() then box:OnCancelClick(no) end
end

-- Runs `step` and logs its error, so that a shop that fails to close does not keep the others open.
local function try(step, ...)
  local isDone, why = pcall(step, ...)
  if not isDone then Debugger.LogError('{0}', why) end
end

-- Closes the open shops. Returns the name of one in which the player has typed text: it stays open.
local function closeShops()
  local windows, written, isClosed = Qm.UIManager.Instance, nil, false
  for _, name in ipairs { table.unpack(windows:OpeningHoverWindow()) } do
    if isShop(name) then
      if isWritten(Qm.UIManager.GetWindow(name).Root) then
        written = name
      else
        isClosed = true
        try(close, name)
      end
    end
  end
  local screen = windows:CurOpenWindow()
  if not written and isShop(screen) and Qm.UIManager.GetWindow(screen).ConfigData.isRecord then
    isClosed = true
    try(Qm.UIManager.ReturnOpenWindow)
  end
  if written then
    Helper.CheckServerErrorCode(Qm.ret_error_code.ERROR_SHOP_BUY_UNKNOWN)  -- tells the player to reopen it
  elseif isClosed then
    Hint 'shop_new_prices'
  end
  return written
end

local function isOpen(name)
  local window = Qm.UIManager.GetWindow(name)
  return window and window:IsOpen()
end

local function tell() AskServer('CS_PacketBinFileUpdateReq', { prices = shown }) end

-- True while a shop awaits the answer of a purchase: only that window knows what stays in the cart.
local function isPaying()
  for _, name in ipairs(openWindows()) do
    local busy = isShop(name) and Qm.UIManager.GetWindow(name):FindChild 'Busy'
    if busy and busy:IsActive() then return true end
  end
end

-- Closes the shops with old prices, and then tells the server, which takes no money before.
local function show(new)
  local written
  repeat
    while isPaying() or written and isOpen(written) do
      wait(0.1)
      if list ~= new then return end
    end
    written = closeShops()
  until not written
  shown = new
  tell()
end

-- Returns the offers by shop id, and the other prices by name. A shop id that ends in 0 is no offer.
local function termsNow()
  local tables, now = DataManager.Instance, {}
  for id, offer in pairs(tables._offers:GetUnits()) do
    if id % 10 ~= 0 then now[id] = ('%d %d %d %d'):format(offer.cost, offer.costType, offer.times, offer.needVipLv) end
  end
  for name, value in pairs(tables._values:GetUnits()) do
    if not value.isTuning then now[name] = value.value end
  end
  return now
end

-- True if an open shop may show an outdated price: the shop, or its opener, has read it.
local function mayShow(before)
  local since = Time.Real()
  for _, name in ipairs(openWindows()) do
    if isShop(name) then since = math.min(since, Qm.UIManager.GetWindow(name).openedAt) end
  end
  for key, own in pairs(before) do
    if terms[key] ~= own and Readings.AreSince(key, since - kAhead) then return true end
  end
  return false
end

-- Takes over the server's offers and values when their tables have arrived.
function Prices.Take()
  local tables, values, before, termsBefore = DataManager.Instance, GlobalConfig.values, list, terms
  local priceTables = values[kTables]
  for name, rows in pairs { offers = tables._offers, values = tables._values } do
    if not rows:LoadInCS(tables._ServerConfigPath .. name .. '.bytes') then return end
  end
  for _, value in pairs(tables._values:GetUnits()) do GlobalConfig.Take(value.name, value.value) end
  list = values[kList]
  if list == before then return end
  terms = termsNow()
  ShopDataManager.Instance:Clear()
  unload(RoleManager.Instance.Cart)
  local isShown = not GameNetHandler.Instance.isInGame or
    shown == before and values[kTables] == priceTables and not mayShow(termsBefore)
  shown = isShown and list or 0
  tell()
  if not isShown then Game.Instance:StartRoutine(function() show(list) end) end
end

-- First on each new connection: tells the server which prices are shown.
function GameNetHandler:GetUpdateConfigVerReq()
  tell()
  body(GameNetHandler, 'GetUpdateConfigVerReq')(self)
end
