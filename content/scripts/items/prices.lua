-- What the server sells and for how much, which holds over the package's terms (goods.lua) once its tables are there. When
-- they change in a running game, nothing is paid until they are shown.

require 'Lua.items.goods'

Prices = {}

local kList = 'PRICES'  -- among the server's values: the number of this list
local kValues = 59      -- the number of their table
-- A window that names a price has a node of that name, a currency's sign, or its name behind a number: so each new shop is known.
local kSigns = { coin = true, gem = true }
-- Here players write of gold, are among others, are given some, or await an answer.
local kStays = {
  AnchorWaittingWindow = true, ChatRecordWindow = true, ChatWindow = true, CommunityBottomWindow = true, CommunityWindow = true,
  CoupleHouseWindow = true, CoupleProposeSelectWindow = true, CoupleProposeWaitingWindow = true, DanceWaitingWindow = true,
  RecvRedPacketsTip = true, SingWattingWindow = true, SmallChatBoard = true, SmallChatBoardCoupleHouse = true,
  SmallChatBoardRoom = true, SocialRoomWindow = true, WaWaJiWindow = true, WaitingRoomChatBubble = true,
  WeddingWaitingWindow = true,
}

local shown, isFetched = nil, false

-- The offer of a shop id: none when it is not for sale, and false while only the package's terms are known.
function Prices.Of(shopID)
  if not shown then return false end
  local offers = DataManager.Instance._offers
  return offers:ContainsKey(shopID) and offers:GetUnit(shopID, false) or nil
end

local function unload(cart)
  for _, code in ipairs { table.unpack(cart.CartItems) } do
    if #ShopDataManager.Instance:GetItemShops(code) == 0 then cart:RemoveCartItem(code) end
  end
  for _, code in ipairs { table.unpack(cart.SaveItems) } do
    if #ShopDataManager.Instance:GetItemShops(code) == 0 then cart:RemoveSaveItem(code) end
  end
end

local function namesPrice(words)
  words = words:lower()
  for currency in Text('price_words'):gmatch '[^,]+' do
    if words:find('%d[^%a]*' .. currency) then return true end
  end
end

local function showsPrice(node)
  if node:GetComponent 'InputField' then return false end  -- the player's own words
  local name, sprite, label = node.name:lower(), node:GetComponent 'Sprite', node:GetComponent 'Label'
  if name:find 'price' or name:find 'cost' or sprite and kSigns[sprite:SpriteName()] or label and namesPrice(label:Text()) then
    return true
  end
  for i = 0, node:ChildCount() - 1 do
    if showsPrice(node:Child(i)) then return true end
  end
end

local function isShop(name)
  local window = not kStays[name] and Qm.UIManager.GetWindow(name)
  return window and window.Root and showsPrice(window.Root)
end

local function close(name)
  if name ~= 'MessageBoxWindow' then return Qm.UIManager.CloseWindow(name, true) end
  local box = Qm.UIManager.GetWindow(name)
  local no = box:GetChild 'Mask/Background/Cancel'
  if no:IsActive() then box:OnCancelClick(no) end
end

-- A shop that fails to close does not keep the others open, nor the server waiting.
local function try(step, ...)
  local isDone, why = pcall(step, ...)
  if not isDone then Debugger.LogError('{0}', why) end
end

local function closeShops()
  local windows, isOpen = Qm.UIManager.Instance, false
  for _, name in ipairs { table.unpack(windows:OpeningHoverWindow()) } do
    if isShop(name) then
      isOpen = true
      try(close, name)
    end
  end
  local screen = windows:CurOpenWindow()
  if isShop(screen) and Qm.UIManager.GetWindow(screen).ConfigData.isRecord then
    isOpen = true
    try(Qm.UIManager.ReturnOpenWindow)
  end
  if isOpen then Hint 'shop_new_prices' end
end

-- The server's tables have come.
function Prices.Take(isInGame)
  local tables, values, before = DataManager.Instance, GlobalConfig.values, shown
  for name, rows in pairs { offers = tables._offers, values = tables._values } do
    if not rows:LoadInCS(tables._ServerConfigPath .. name .. '.bytes') then return end
  end
  for _, value in pairs(tables._values:GetUnits()) do values[value.name] = value.value end
  if values[kList] == before then return end
  shown = values[kList]
  ShopDataManager.Instance:Clear()
  unload(RoleManager.Instance.Cart)
  if isInGame then closeShops() end
  if isFetched then GameNetHandler.Instance:GetUpdateConfigVerReq() end  -- so the server hears that they are shown
  isFetched = false
end

function GameNetHandler:GetUpdateConfigReq(number)
  isFetched = isFetched or number == kValues
  body(GameNetHandler, 'GetUpdateConfigReq')(self, number)
end
