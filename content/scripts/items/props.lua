-- The cells of a room's props, and the boxes in which the player buys a missing item.

local kPieces, kNotEnoughGold = 170, 9133
local kPacks = 3

function UsePropInfo:SetData(code)
  local item = ItemDataManager.Instance:GetItem(code)
  self.ItemId, self.itemData = code, item
  self.shopItem, self.bagData = ShopDataManager.Instance:GetItemByItemId(code), BagDataManager.Instance:GetBagItem(code)
  self.isUsed = RoleManager.Instance:SelfData():GetItemUsedStates(code)
  self:Part('Label', 'lab_name').text = item.Name
  self:Part('Label', 'Count/lab_count').text = Text(kPieces, self.bagData.Number)
  ItemPicture.Show(self:Part('Image', 'item/tex_icon'), item)
  Helper.SetCommomItemQuality(self:Part('Sprite', 'item/frame'), item.Quality)
  PriceTag.Show(self:GetChild 'BuyPrice', self.shopItem.CostType, self.shopItem.Cost)
  self:changeBtnsByNum()
end

function UsePropInfo:onItemUseRes(stream)
  local answer = Messages.Read('CS_PacketItemUseRes', stream)
  if answer.itemcode == self.ItemId then OwnThings.ShowUse(answer) end
end

function BuyPropWindow:OnOpen(pars)
  self.itemCode, self.currentIndex = pars[1], 0
  self.item, self.shopItem = ItemDataManager.Instance:GetItem(pars[1]), ShopDataManager.Instance:GetItemByItemId(pars[1])
  self:Part('Label', 'Mask/Board/Background/Ribbon/Title').text = self.item.Name
  self:Part('Label', 'Mask/Board/lab_tips').text = self.item.Tip
  local sizes = {}
  for i = 1, kPacks do
    local pack = self:GetChild('Mask/Board/PropTog_' .. i - 1)
    sizes[i] = Helper.GetGlobalConfig('BUY_PROP_COUNT' .. i)
    ItemPicture.Show(pack:Part('Image', 'tex_icon'), self.item)
    pack:Part('Label', 'lab_count').text = Text(kPieces, sizes[i] * math.max(self.shopItem.Times, 1))
    PriceTag.Show(pack:Find 'Price', self.shopItem.CostType, self.shopItem.Cost * sizes[i])
    pack:GetComponent('Toggle'):SetChange(function() self:onTogChanged() end)
  end
  self.globalCfgs = sizes
  self:OnTap('Mask/Board/btn_ok', function() self:onBtnOkClicked() end)
  for _, path in ipairs { 'Mask', 'Mask/Board/Background/btn_close' } do
    self:OnTap(path, function() self:onBtnCloseClicked() end)
  end
end

function ItemPurchaseMessageBox:OnOpen(pars)
  body(ItemPurchaseMessageBox, 'OnOpen')(self, pars)
  local entry = ShopDataManager.Instance:GetItemByItemId(self.mItemID)
  ItemCell.Show(self:GetChild 'Board/Item', self.mItemID, entry.Times > 1 and entry.Times or 0)
  self:GetChild('Board/Price'):SetActive(Prices.OfferToPay(self:GetChild 'Board/OK', { entry.ShopID }))
  PriceTag.Show(self:GetChild 'Board/Price', entry.CostType, entry.Cost)
end

function ItemPurchaseMessageBox:onEnsure(button)
  if self.isAnswered then return end  -- the box can still be tapped while it fades
  self.isAnswered = true
  local entry, own = ShopDataManager.Instance:GetItemByItemId(self.mItemID), RoleManager.Instance:SelfData()
  self:onCancel(button)
  local isInGold = entry.CostType ~= CostType.Diamond
  if isInGold and own.Gold < entry.Cost then return MoneyExchangeWindow.Offer(kNotEnoughGold, function() end) end
  if not isInGold and own.Diamond < entry.Cost then return Riches.OfferTopUp() end
  Goods.Buy(entry.ShopID, 1, function(isBought)
    if isBought then Hint(Texts.kInYourBag) end
  end)
end
