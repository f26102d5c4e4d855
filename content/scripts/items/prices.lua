-- What the server sells and for how much, which holds over the package's terms (goods.lua) once its tables are there. When
-- they change in a running game, nothing is paid until they are shown.

require 'Lua.items.goods'

Prices = {}

local kList = 'PRICES'  -- among the server's values: the number of this list
local kValues = 59      -- the number of their table
-- A window that names a price has a node of that name, a currency's sign, or its name behind a number: so each new shop is known.
local kSigns = { coin = true, gem = true }
-- Here players write of gold, are among others, sing, are given some, await an answer, or name prices of their own. So it is
-- in the windows of rooms.
local kStays = {
  AnchorSelectSongWindow = true, AnchorSettingWindow = true, AnchorSingWindow = true, ChatRecordWindow = true,
  ChatWindow = true, CommunityBottomWindow = true, CommunityWindow = true, CoupleHouseWindow = true,
  CoupleProposeSelectWindow = true, CoupleProposeWaitingWindow = true, RecvRedPacketsTip = true,
  RoleLevelUpWindow = true, SmallChatBoard = true, SmallChatBoardCoupleHouse = true, SmallChatBoardRoom = true,
  WaWaJiWindow = true, WaitingRoomChatBubble = true, WeddingWindow = true,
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

-- Whether a node below is such a one. Where the test gives false, it looks no deeper.
local function has(node, test)
  local answer = test(node)
  if answer ~= nil then return answer end
  for i = 0, node:ChildCount() - 1 do
    if has(node:Child(i), test) then return true end
  end
  return false
end

local function showsPrice(node)
  if node:GetComponent 'InputField' or node.name == 'Symbol' then return false end  -- a player's words, and smileys in them
  local name, sprite, label = node.name:lower(), node:GetComponent 'Sprite', node:GetComponent 'Label'
  if name:find 'price' or name:find 'cost' or sprite and kSigns[sprite:SpriteName()] then return true end
  if label and label.markup and namesPrice(label:Text()) then return true end  -- what players have written has no markup
end

local function isWritten(node)
  local field = node:GetComponent 'InputField'
  if field then return field:Value() ~= field:Placeholder() and field:Value():find '[^%d%s]' ~= nil end
end

local function isRoom(name)
  for _, kind in pairs(RoomKinds) do
    if type(kind) == 'table' and kind.window == name then return true end
  end
end

local function isShop(name)
  local window = not kStays[name] and not isRoom(name) and Qm.UIManager.GetWindow(name)
  return window and window.Root and has(window.Root, showsPrice)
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

-- False while one is open in which the player has written something: it waits for her, with the screen below it.
local function closeShops(hint)
  local windows, isOpen, waits = Qm.UIManager.Instance, false, false
  for _, name in ipairs { table.unpack(windows:OpeningHoverWindow()) } do
    if isShop(name) then
      isOpen = true
      if has(Qm.UIManager.GetWindow(name).Root, isWritten) then
        waits = true
      else
        try(close, name)
      end
    end
  end
  local screen = windows:CurOpenWindow()
  if not waits and isShop(screen) and Qm.UIManager.GetWindow(screen).ConfigData.isRecord then
    isOpen = true
    try(Qm.UIManager.ReturnOpenWindow)
  end
  if isOpen and hint then Hint(hint) end
  return not waits
end

-- Until no window shows the old prices, the server does not hear that the new ones are shown, and takes no money.
local function showInGame(list)
  local game, hint = GameNetHandler.Instance, 'shop_new_prices'
  while not closeShops(hint) do
    hint = nil
    wait(0.5)
    if shown ~= list or isFetched or not game.isInGame then return end
  end
  game:GetUpdateConfigVerReq()
end

-- The server's tables have come.
function Prices.Take()
  local tables, values, before = DataManager.Instance, GlobalConfig.values, shown
  for name, rows in pairs { offers = tables._offers, values = tables._values } do
    if not rows:LoadInCS(tables._ServerConfigPath .. name .. '.bytes') then return end
  end
  for _, value in pairs(tables._values:GetUnits()) do values[value.name] = value.value end
  shown = values[kList]
  if shown ~= before then
    ShopDataManager.Instance:Clear()
    unload(RoleManager.Instance.Cart)
  elseif not isFetched then
    return
  end
  isFetched = false
  if GameNetHandler.Instance.isInGame then
    Game.Instance:StartRoutine(function() showInGame(shown) end)
  else
    GameNetHandler.Instance:GetUpdateConfigVerReq()
  end
end

function GameNetHandler:GetUpdateConfigReq(number)
  isFetched = isFetched or number == kValues
  body(GameNetHandler, 'GetUpdateConfigReq')(self, number)
end
