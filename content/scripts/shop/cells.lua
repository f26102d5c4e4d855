-- Fills the cells of the shop's shelves and of its sale.

local tags = {
  [SaleStatus.New] = { 'shop_new', 'pic_biaoqian_lv' }, [SaleStatus.Hot] = { 'shop_hot', 'pic_biaoqian_red' },
}

function ShopItemInfo:SetData(entry, onSelect, flyPanel)
  self._ShopData, self._OnSelect, self._FlyPanel = entry, onSelect, flyPanel
  self:ShowItem(entry.ID, entry.Times)
  local item = ItemDataManager.Instance:GetItem(entry.ID)
  local isForGrownBabies = item.Type == Qm.BIGTYPE.BIGTYPE_BABY_AVATAR and item.Value > 1
  if self.babystar then  -- the baby's stage from which clothes fit
    self.babystar:SetActive(isForGrownBabies)
    self.babystarlabel.text = tostring(item.Value)
  end
  local tag = tags[entry.Status]
  self.hotNewSpr.node:SetActive(tag ~= nil)
  if tag then
    self.hotNewLab.text = Text(tag[1])
    self.hotNewSpr:SetSprite(tag[2])
  end
  ShowPriceOn(self)
end

function ShowPriceOn(cell)
  local entry = cell._ShopData
  local inDiamonds = entry.CostType == CostType.Diamond
  local instead = ItemCell.Has(entry.ID) and Text 'shop_owned' or not entry.Sale and entry.Obtain
  cell.labObtain.text = instead or ''
  cell.goldIcon:SetActive(not instead and not inDiamonds)
  cell.diamondIcon:SetActive(not instead and inDiamonds)
  cell.goldCost.text, cell.diamondCost.text = tostring(entry.Cost), tostring(entry.Cost)
end

function MultiShopItemInfo:OnBuy()
  if not self:IsWithinLimit() then return end
  Box.Ask(self._ItemData.Name, Text 'shop_buy_this', function() self:onEnsure(true) end, function() self:onEnsure(false) end)
end

function MultiShopItemInfo:onEnsure(yes)
  if not yes then return end
  Goods.Buy(self._ShopData.ShopID, self.mCount, function(isBought) self:onResult(isBought) end)
end

-- The sale

local offers = {}

function ShopDataManager:GetZhekouItem(id) return offers[id] end

local tellOfOffer = body(ShopWindow, 'OnZhekouBuyRes')
function ShopWindow:OnZhekouBuyRes(stream)
  local answer = Messages.Read('CS_PacketShopZhekouBuyRes', stream)
  local offer = answer.res == Qm.ret_error_code.ERROR_NONE and answer.targetsn == 0 and offers[answer.id]
  local isHere = offer and offer.type ~= Qm.ZHEKOU_SHOPTYPE.ZHEKOU_TUANGOU  -- group purchases come by mail
  if isHere and RoleManager.Instance.Cart:SavedHasItem(offer.itemcode) then WearTried { offer.itemcode } end
  tellOfOffer(self, stream)
end

function ShopWindow:OnZhekouItemsRes(stream)
  local list = {}
  offers = {}
  for i, offer in ipairs(Messages.Read('CS_PacketShopZhekouInfoRes', stream).shopinfo) do
    list[i], offers[offer.id] = offer, offer
    ShopDataManager.Instance:GetItemShops(offer.itemcode)  -- notes a reading: the offer depends on this price
  end
  table.sort(list, function(left, right)
    local order = ShopDataManager.Instance:ComepareZheKou(left, right)
    return order < 0 or order == 0 and left.id < right.id
  end)
  if self.page ~= 'Sale' then return end
  FillRows(self:GetChild 'Right/Offer', list, function(cell, offer, i)
    cell.name = 'Offer' .. i
    cell:GetComponent('ShopSaleItemInfo'):SetData(offer, function(item) self:OnSelectItem(item) end)
  end, self:GetChild 'Right/Sale/View/Grid')
end
