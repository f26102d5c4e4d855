-- The shop's window: trying on, the buttons that count what is picked, and the buttons to the other shops.

GlobalConfig.AddTold { REFRESH_COST = 200, ZODIAC_REDRAW_STEP = 2 }
GlobalConfig.Tune { GIVE_NEED_LEVEL = 1 }

local kToAPage, kCouplesTab = 2, 3  -- first parameter, if the second names a page; the tab for couples
local kSheetBelow = Vector3(0, -420, 0)
local kTitles = { Normal = 'menu_shop', Boutique = 'shop_boutique', Sale = 'shop_sale' }

local function cart() return RoleManager.Instance.Cart end
local function itemOf(code) return ItemDataManager.Instance:GetItem(code) end
local function buysLook() return #cart().CartItems == 0 and #LookToBuy() > 0 end  -- the large button buys it
local function mark(code) Raise(MsgHandle.MH_ShopItemSelect, MsgAction.MA_ShopItemSelect, code) end

local function findParts(self)
  for field, part in pairs {
    shopNormal = { 'ShopNormal', 'Right/Shelves' }, currentShop = { 'ShopNormal', 'Right/Shelves' },
    returnbtn = { 'Button', 'TopLeft/Back' }, bag = { 'Button', 'Right/Bag' }, cart = { 'Button', 'Right/Cart' },
    saveBtn = { 'Button', 'Right/Look' }, _btnOtherShop = { 'Button', 'Right/Others' },
    buyNumLab = { 'Label', 'Right/Cart/Count' }, saveNumLab = { 'Label', 'Right/Look/Count/Label' },
    _labelShopTitle = { 'Label', 'TopLeft/Title' },
    _toggleShopNormal = { 'Toggle', 'Right/Doors/Sheet/Normal' }, _toggleShopSale = { 'Toggle', 'Right/Doors/Sheet/Sale' },
    _toggleShopBoutique = { 'Toggle', 'Right/Doors/Sheet/Boutique' },
    _btnConstellation = { 'Button', 'Right/Doors/Sheet/ConstellationShopWindow' },
    _btnMysterious = { 'Button', 'Right/Doors/Sheet/MysteryShopWindow' },
  } do self[field] = self:Part(part[1], part[2]) end
  self._FlyPanel, self._maskOtherShop = self:GetChild 'Right/Fly', self:GetChild 'Right/Doors'
  self._layerOtherShop = self:GetChild 'Right/Doors/Sheet'
  self.shopNormal.m_Shop = self
end

local function showHeading(self)
  local words = self.page == 'Boutique' and 'shop_boutique_note' or self.shopNormal._SelectFrist == kCouplesTab and 'shop_couples_note'
  self:Part('Label', 'Right/Shelves/Heading').text = words and Text(words) or ''
end

local function showPage(self, page)
  local shelves = self.shopNormal
  self.page = page
  self._maskOtherShop:SetActive(false)
  self:GetChild('TopLeft/Note'):SetActive(page ~= 'Sale')
  self._labelShopTitle.text = Text(kTitles[page])
  self:GetChild('Right/Sale'):SetActive(page == 'Sale')
  self:GetChild('Right/Shelves/Tabs'):SetActive(page == 'Normal')
  shelves.node:SetActive(page ~= 'Sale')
  if page == 'Sale' then
    self:GetZhekouItemsReq()
  elseif page == 'Boutique' then
    shelves.ssc = ShopClassification.SC_Fine
    shelves:OnSerchCallBack { '', shelves.moneytype, shelves.ordertype, shelves.tagtype }
  else
    shelves:UpdateShopItems(true)
  end
  showHeading(self)
end

-- Shows the player's own clothes, or the other gender's, with the saved look over them.
local function dress(self, gender)
  self._Gender, self.shopNormal._Gender = gender, gender
  self.shopNormal._isSelfGender = gender == RoleManager.Instance:SelfData().Gender
  self:GetChild('Left/Male/On'):SetActive(gender == Gender.Boy)
  self:GetChild('Left/Female/On'):SetActive(gender == Gender.Girl)
  self.mannequin:Dress(gender)
  for _, code in ipairs(cart().SaveItems) do FittingRoom.PutOn(itemOf(code), false) end
  self:OnRefresh()
end

function ShopWindow:OnInit()
  findParts(self)
  self._Gender = RoleManager.Instance:SelfData().Gender
  self:ListenToShops()
  self:OnTap('TopLeft/Back', function() self:OnReturn() end)
  self:OnTap('Right/Bag', function() self:OnBag() end)
  self:OnTap('Right/Cart', function() Qm.UIManager.OpenWindow(buysLook() and 'CartSaveWindow' or 'CartWindow', {}) end)
  self:OnTap('Right/Look', function() Qm.UIManager.OpenWindow('CartSaveWindow', {}) end)
  self:OnTap('Right/Others', function()
    self._layerOtherShop:SetLocalPosition(kSheetBelow)
    self:OnOterShopClicked()
  end)
  self:OnTap('Right/Doors', function() self._maskOtherShop:SetActive(false) end)
  for page in pairs(kTitles) do self:OnTap('Right/Doors/Sheet/' .. page, function() showPage(self, page) end) end
  for _, shop in ipairs { 'MysteryShopWindow', 'ConstellationShopWindow', 'PartyDanceShopWindow', 'LotteryShopWindow' } do
    self:OnTap('Right/Doors/Sheet/' .. shop, function() Qm.UIManager.OpenWindow(shop, {}) end)
  end
  for _, tab in ipairs(self.shopNormal.firstClassification) do tab:AddChange(function() showHeading(self) end) end
end

function ShopWindow:OnOpen(pars)
  TopUI.Instance:Show { TopName.Riches, TopName.Tip }
  if cart():GetCartItemBagCount() < #cart().CartItems then cart():ClearCart() end  -- babies' clothes left by a disconnect
  if #cart().CartItems == 0 then ShopDataManager.Instance.SelectShopItemNums = {} end  -- left from an earlier sign-in
  self.page, self.mannequin = 'Normal', self.mannequin or Mannequin.New(self)
  dress(self, self._Gender)
  if pars and pars[1] == kToAPage and pars[2] then self:DoChangePage { pars[2] } end
  self.shopNormal:OnSwitchFistClassification()
  AskWhileOpen.EachDay(self.Root, function() self:GetZhekouItemsReq() end)
end

function ShopWindow:OnClose()
  for _, over in ipairs { 'CartWindow', 'CartSaveWindow' } do Qm.UIManager.CloseWindow(over, true) end
  if self.mannequin then self.mannequin:End() end
  self.mannequin = nil
end

function ShopWindow:OnReturn()
  if #cart().CartItems == 0 then return self:ReturnCallBack(true) end
  local function answer(yes)
    return function() if Qm.UIManager.GetWindow 'ShopWindow' then self:ReturnCallBack(yes) end end
  end
  Box.Ask(Text 'menu_shop', Text 'shop_leave', answer(true), answer(false), Text 'leave')
end

-- Updates the window when the cart, the saved look or the bag has changed.
function ShopWindow:OnRefresh()
  if not self.mannequin then return end
  local picked, worn, gold, diamonds = #cart().CartItems, #LookToBuy(), 0, 0
  for _, code in ipairs(cart().CartItems) do
    local entry, _, count = CartChoice(ShopDataManager.Instance:GetItemShops(code))
    if entry.CostType == CostType.Diamond then diamonds = diamonds + entry.Cost * count else gold = gold + entry.Cost * count end
  end
  self.buyNumLab.text = picked > 0 and tostring(picked) or Text(buysLook() and 'look_buy' or 'cart_title')
  self:GetChild('Right/Cart/Total'):SetActive(picked > 0)
  CostDisplay.Show(self:GetChild 'Right/Cart/Total', gold, diamonds)
  self.saveNumLab.text = tostring(worn)
  self.saveNumLab.node:Parent():SetActive(worn > 0)
  for _, page in ipairs { 'Goods', 'Fine' } do
    local cells = self:Part('UIScrollViewLoop', 'Right/Shelves/' .. page .. '/View').itemsList
    for _, shown in ipairs(cells) do ShowPriceOn(shown.itemObj:GetComponent 'ShopItemInfo') end
  end
  self.mannequin:Place()
  mark(0)
end

function ShopWindow:OnSelectItem(item)
  if FittingRoom.IsTriedOn(item) == nil then return end
  local wore = FittingRoom.Wears(item)
  FittingRoom.TakeOff(item)
  if FittingRoom.Wears(item) or not wore then FittingRoom.PutOn(item, true) end  -- the player's own clothes stay on
  self._PutOnFineItem = self.page == 'Boutique' and item or nil
  if item.Type ~= Qm.BIGTYPE.BIGTYPE_AVPET then self:AddSaveItem(item) end  -- a pet is not worn
  self:OnRefresh()
end

-- Adds an item to the saved look. The look is what the avatar shows, so an item that is replaced drops out.
function ShopWindow:AddSaveItem(item)
  cart():AddSaveItem(item.ID)
  for i = #cart().SaveItems, 1, -1 do
    local code = cart().SaveItems[i]
    if not FittingRoom.IsTriedOn(itemOf(code)) then cart():RemoveSaveItem(code) end
  end
end

function ShopWindow:OnRefreshItem(go, entry)
  go:GetComponent('ShopItemInfo'):SetData(entry, function(item) self:OnSelectItem(item) end, self._FlyPanel, 0)
end

function ShopNormal:OnRefreshItem(go, entry) self.m_Shop:OnRefreshItem(go, entry) end

local function showGender(shelves, gender)
  dress(shelves.m_Shop, gender)
  showPage(shelves.m_Shop, shelves.m_Shop.page)
end
function ShopNormal:OnMale() showGender(self, Gender.Boy) end
function ShopNormal:OnFemale() showGender(self, Gender.Girl) end

function ShopNormal:OnRefresh()
  cart():ClearSave()
  dress(self.m_Shop, self._Gender)
end
