-- The windows of the cart and of the saved look: their lines, the coupon, and paying.

local kTooFewDiamonds, kPickFirst, kOwnedForGood, kFiveAtMost = 28, 172, 176, 2172
local kOfABaby, kMostWished, kSkin = 1, 5, 330
local kBoard = 'Right/Board/'

-- Returns which of an item's `entries` the player has picked, its index from 0, and how many.
function CartChoice(entries)
  for i, entry in ipairs(entries) do
    local count = ShopDataManager.Instance.SelectShopItemNums[entry.ShopID]
    if count then return entry, i - 1, count end
  end
  return entries[1], 0, 1
end

function CartItem:SetData(id, entries, onButton, onNumChange, onDelete)
  local item = ItemDataManager.Instance:GetItem(id)
  local isTimed = item.BagType == BagType.TIME
  self._ItemId, self.itemdata, self._ShopList = id, item, entries
  self._OnButton, self._OnNumChange, self._OnDelete = onButton, onNumChange, onDelete
  self._CurData, self._SelectIndex, self._Num = CartChoice(entries)
  self.name = self.node:Part('Label', 'Name')
  self.name.text = item.Name
  ItemPicture.Show(self.icon, item)
  Helper.SetShopItemQuality(self.qualitySpr, item.Quality)
  self.diamondIcon:SetActive(self._CurData.CostType == CostType.Diamond)
  self.goldIcon:SetActive(self._CurData.CostType ~= CostType.Diamond)
  self.MeiliGo:SetActive(item.Charm ~= 0)
  self.timeRoot:SetActive(isTimed)
  self.numRoot:SetActive(not isTimed and item.Type ~= Qm.BIGTYPE.BIGTYPE_BABY_AVATAR)
  self.leftTimeLab.text = isTimed and self:getLeftTimeStr(BagDataManager.Instance:GetBagItem(id).Number) or ''
  self.button1:SetClick(function() self:OnButton1() end)
  self.button2:SetClick(function() self:OnButton2() end)
  self.reduce:SetClick(function() self:SetNum(self._Num - 1) end)
  self.addBtn:SetClick(function() self:SetNum(self._Num + 1) end)
  self.deleteBtn:SetClick(function() self:OnDelete() end)
  self:ShowChoice()
end

local function bind(self)
  local board = self:GetChild 'Right/Board'
  self.returnBtn, self.pay = board:Part('Button', 'Close'), board:Part('Button', 'Pay')
  self.grid = board:Part('Grid', 'Lines/View/Grid')
  self.cartItemPfb, self.popUpList = board:Find 'Line', board:Part('DropDown', 'Coupons/Choice')
  self.OneCost, self.DoubleCost = board:Find 'OneCost', board:Find 'Cost'
  self.ticket, self.sendNeedLevel = board:Part('Toggle', 'Coupons/Use'), Helper.GetGlobalConfig 'GIVE_NEED_LEVEL'
  self.returnBtn:SetClick(function() self:OnReturn() end)
  Listener.Get(self.Root):SetClick(function() self:OnReturn() end)  -- a tap beside the board
  self.pay:SetClick(function() self:OnPay() end)
  self._CutoffItems = BagDataManager.Instance:GetCutoffItems()
  for _, coupon in ipairs(self._CutoffItems) do
    self.popUpList:AddItem(coupon.Name)
    self._CanUseCutoff:Add(coupon.ID)
  end
  if #self._CutoffItems > 0 then self.popUpList:SetValue(self._CutoffItems[1].Name) end
  self.popUpList:SetChange(function() self:OnSelectCutoffCart() end)
  self.ticket:SetChange(function() self:OnSelectCutoffCart() end)
end

function CheckoutWindow:OnSelectCutoffCart()
  self._SelectCutoffIndex = self.popUpList:Index()
  local coupon = self.ticket.value and self._CutoffItems[self._SelectCutoffIndex + 1] or nil
  self._CutOfItem, self._CutOffCardId, self.CutoffCardValue = coupon, coupon and coupon.ID or 0, coupon and coupon.Value or 0
  self:UpdateTotals()
  if coupon and not self:IsCouponApplied() then TopUI.Instance:ShowTip(coupon.Tip, 0.5, nil) end
end

local function isEmpty(self) return #self.grid:ChildList() == 0 end

function CheckoutWindow:UpdateCart()
  self.grid:Reposition()
  self:GetChild(kBoard .. 'Empty'):SetActive(isEmpty(self))
  self:GetChild(kBoard .. 'Coupons'):SetActive(#self._CutoffItems > 0 and ShopDataManager.Instance.GermCutoffCost > 0)
  CostDisplay.Show(self.OneCost:Parent(), self._CostGold, self._CostDiamond)
  if isEmpty(self) then self.OneCost:SetActive(false) end
  self.pay:SetDisabledLook(isEmpty(self))
end

-- True if the cart has an item owned for ever, perhaps as a gift: the server would refuse the purchase.
local function saysOwnedForGood(self)
  for code in pairs(self.buyItems) do
    if ItemCell.IsOwnedForGood(code) then
      local name = ItemDataManager.Instance:GetItem(code).Name
      Box.Tell(Text 'shop_owned', Text(kOwnedForGood, name))
      return true
    end
  end
end

-- Names items needed only once: a second pet becomes crystals, a second skin tone does nothing.
local function spares(self)
  local names, instead = {}, nil
  for code, count in pairs(self.buyItems) do
    local item = ItemDataManager.Instance:GetItem(code)
    local isPet = item.Type == Qm.BIGTYPE.BIGTYPE_AVPET
    if ItemCell.Has(code) or count > 1 and (isPet or item.SubType == kSkin) then
      names[#names + 1] = item.Name
      instead = isPet and DataManager.Instance._petInfoDatas:GetUnit(code)
    end
  end
  table.sort(names)
  return names, #names == 1 and instead
end

local function askAboutSpares(self, names, instead)
  local question = instead and Text('shop_spare_pet', names[1], ItemDataManager.Instance:GetItem(instead.retcode).Name, instead.num) or
    Text('shop_spare', table.concat(names, ', '))
  local name = self.ConfigData.winName
  Box.Ask(names[2] and Text 'cart_title' or names[1], question, function()
    if not Qm.UIManager.GetWindow(name) then return Hint 'shop_new_prices' end  -- new prices have closed it
    self:SendPurchase()
  end)
end

function CheckoutWindow:OnPay()
  local own = RoleManager.Instance:SelfData()
  if self.waiteMsg then return end
  if isEmpty(self) then return Hint(kPickFirst) end
  if saysOwnedForGood(self) then return end
  if own.Diamond < self._CostDiamond then return Hint(kTooFewDiamonds) end
  if own.Gold < self._CostGold then return MoneyExchangeWindow.Offer(Texts.kTooLittleGold, function() end) end
  local names, instead = spares(self)
  if #names > 0 then return askAboutSpares(self, names, instead) end
  self:SendPurchase()
end

-- The cart

function CartWindow:InitElement()
  bind(self)
  for field, button in pairs { sendOut = { 'Give', 'OnSendOut' }, askFor = { 'Ask', 'OnAskFor' }, Wish = { 'Wish', 'OnClickWish' } } do
    self[field] = self:Part('Button', kBoard .. button[1])
    self[field]:SetClick(function() self[button[2]](self) end)
  end
end

function CartWindow:OnOpen(pars)
  self.shoptype = pars and pars[1] or 0
  for _, button in ipairs { 'Give', 'Ask', 'Wish' } do self:GetChild(kBoard .. button):SetActive(self.shoptype ~= kOfABaby) end
  self._CartItems = self:AddLines(RoleManager.Instance.Cart.CartItems)
  self:UpdateTotals()
end

function CartWindow:OnAskFor()
  if not self:CanBeSent() or saysOwnedForGood(self) then return end
  Qm.UIManager.OpenWindow('AskForGift', { self._AskSelectItems })
  Qm.UIManager.CloseWindow('CartWindow', true)
end

-- Unlike a parcel, a wish may hold anything.
function CartWindow:OnClickWish()
  if isEmpty(self) then return Hint(kPickFirst) end
  if #RoleManager.Instance.Cart.CartItems > kMostWished then return Hint(kFiveAtMost) end
  Qm.UIManager.OpenWindow('GoToWishWindow', { self._AskSelectItems })
end

-- The window of the saved look, or with [1, baby, items] of a baby's

function LookToBuy(look)
  local codes = {}
  for _, code in ipairs(look or RoleManager.Instance.Cart.SaveItems) do
    if code ~= 0 and not ItemCell.Has(code) then codes[#codes + 1] = code end
  end
  return codes
end

function CartSaveWindow:OnOpen(pars)
  bind(self)
  local isBabys = pars and pars[1] == kOfABaby
  if isBabys then self.shoptype, self.babyid, self.savelist = pars[1], pars[2], pars[3] end
  self._saveItems = self:AddLines(LookToBuy(isBabys and self.savelist or nil))
  self:UpdateTotals()
end

-- Wears items that were tried on, and have now been bought.
function WearTried(codes)
  if #codes == 0 then return end
  for _, code in ipairs(codes) do
    if ItemDataManager.Instance:GetItem(code).Type == Qm.BIGTYPE.BIGTYPE_ITEM then  -- a skin tone
      AskServer('CS_PacketItemUseReq', { itemcode = code, itemcnt = 1 })
    else
      AskServer('CS_PacketItemEquipReq', { itemcode = code, inuse = true })
    end
    RoleManager.Instance.Cart:RemoveSaveItem(code)
  end
  GameNetHandler.Instance:GetSelfUserInfoReq()
end
function CheckoutWindow:Wear(codes) WearTried(codes) end
