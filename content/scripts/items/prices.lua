-- What the server sells and for how much, which holds over the package's terms (goods.lua) once its tables are there. When
-- they change in a running game, nothing is paid until they are shown.

require 'Lua.items.goods'

Prices = {}

local kList = 'PRICES'  -- among the server's values: the number of this list
local kValues = 59      -- the number of their table
-- Where one tap pays, or leads to a till.
local kShops = {
  BabyAdoptWindow = true, BabyShopWindow = true, BabyTaskWindow = true, ConstellationShopWindow = true, LotteryShopWindow = true,
  LotteryWindow = true, LuckyDrawWindow = true, MysteryShopWindow = true, PartyDanceShopWindow = true, PetWindow = true,
  ShopWindow = true, TaskWindow = true,
}
local kTills = {
  'AskForGift', 'BabyFeedWindow', 'BabyModifyNameWindow', 'BabyOutConfirmWindow', 'BabyPlayWindow', 'BrocastBannerWindow',
  'BuyPropWindow', 'CartSaveWindow', 'CartWindow', 'ChatSettingWindow', 'CoupleChangeRingWindow', 'CoupleProposeSelectWindow',
  'CoupleProposeWindow', 'CreateGuildWindow', 'CreateWeddinRoomWindow', 'GiftGiving', 'GoToWishWindow',
  'GuildContributionWindowNew', 'GuildExpansionWindow', 'GuildIconDetailWindow', 'HornWindow', 'InteractSendWindow',
  'InteractWindow', 'ItemBuyWindow', 'ItemPurchaseMessageBox', 'ItemTip2', 'MoneyExchangeWindow', 'PersonalBoardBuy',
  'PersonalBoardSelect', 'PresentSendWindow', 'PresentWindow', 'SendCoupleBlessWindow', 'SeparateWindow', 'StandInStoreWindow',
  'UsePropWindow', 'WishListWindow',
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

-- It may name a price.
local function refuseQuestion()
  local box = Qm.UIManager.GetWindow 'MessageBoxWindow'
  local no = box and box:IsOpen() and box:GetChild 'Mask/Background/Cancel'
  if no and no:IsActive() then box:OnCancelClick(no) end
end

local function closeShops()
  refuseQuestion()
  for _, window in ipairs(kTills) do Qm.UIManager.CloseWindow(window, true) end
  if kShops[Qm.UIManager.Instance:CurOpenWindow()] then Qm.UIManager.ReturnOpenWindow() end
  Hint 'shop_new_prices'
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
