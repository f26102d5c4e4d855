-- The mystery shop and the party's shop: the offers of each, and the questions before the player pays.

-- The server sends one list for both: the party's shop shows what party coins buy, the mystery shop the rest.
for window, takesCoins in pairs { [MysteryShopWindow] = false, [PartyDanceShopWindow] = true } do
  function window:GetItemDetailInfoById(id)
    local offer = body(DrawnShopWindow, 'GetItemDetailInfoById')(self, id)
    return offer and (offer.moneytype == Qm.MONEYTYPE.DCASH) == takesCoins and offer or nil
  end
end

function PartyDanceShopWindow:OnPartyCoin()
  Qm.UIManager.OpenWindow('ConstellationTipWindow', { Text 'party_coins_help' })
end

local kMoney = {
  [Qm.MONEYTYPE.GCASH] = { own = 'Gold', question = 'mystery_buy_gold' },
  [Qm.MONEYTYPE.MCASH] = { own = 'Diamond', question = 'mystery_buy_diamonds' },
  [Qm.MONEYTYPE.DCASH] = { own = 'PartyDanceCoin', question = 'mystery_buy_coins' },
}

-- Asks before a purchase. If the player cannot buy the offer, tells why instead.
function DrawnShopWindow:OnBuyClick(button)
  local buy, cell, name = body(DrawnShopWindow, 'OnBuyClick'), button:Parent(), self.ConfigData.winName
  local pid = cell.name
  local offer = self:GetItemDetailInfoById(math.tointeger(tonumber(pid)) or 0)
  local money = offer and kMoney[offer.moneytype]
  if not money or RoleManager.Instance:SelfData()[money.own] < offer.moneycost or ItemCell.IsOwnedForGood(offer.itemcode) then
    return buy(self, button)
  end
  Box.Ask(ItemCell.ThingOf(offer.itemcode).Name, Text(money.question, offer.moneycost), function()
    if Qm.UIManager.GetWindow(name) and cell.name == pid then buy(self, button) end  -- offers change daily
  end)
end

function DrawnShopWindow:OnRefresh()
  if self.iLeftRefreshCount == 0 and #self.ShopIds == 0 then return end  -- the price has not arrived yet
  local redraw, name = body(DrawnShopWindow, 'OnRefresh'), self.ConfigData.winName
  local shown = {}
  for _, id in ipairs(self.ShopIds) do
    if self:GetItemDetailInfoById(id) then shown[#shown + 1] = id end
  end
  self.shownIds = shown  -- the offers to replace; the other shop's stay, and midnight may change them all
  if self.iLeftRefreshCount == 0 then return redraw(self) end  -- the server refuses, and tells why
  local cost = self.RefreshCost or Helper.GetGlobalConfig 'REFRESH_COST'  -- nil in the party's shop
  Box.Ask(Text 'mystery_redraw', Text('mystery_redraw_ask', cost), function()
    if Qm.UIManager.GetWindow(name) then redraw(self) end
  end)
end
