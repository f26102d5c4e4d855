-- The presents of the catalogue, in the form that the client keeps for scripts.

function GiftManager:Initialize()
  for _, terms in ipairs(#self:Items() == 0 and Goods.listed or {}) do
    local item = terms.item
    if item.SubType == GiftType.Normal or item.SubType == GiftType.Special then
      local entry = ShopDataManager.Instance:GetItemByItemId(item.ID)
      self:addGift(GiftItem { ID = item.ID, Name = item.Name, Type = item.SubType, Amount = 1, Sale = entry.Sale,
                              Cost = entry.Cost, CostType = entry.CostType, Effect = GiftEffectData(item.Avatar, false) })
    end
  end
end
