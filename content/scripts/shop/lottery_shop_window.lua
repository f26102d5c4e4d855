-- The shop for the lottery's points. It sells the rows of kind 2 in the table of exchanges.

LotteryShopWindow = class(WindowScript)

LotteryShopWindow.kind, LotteryShopWindow.title = 2, 'points_title'

function LotteryShopWindow:Points() return RoleManager.Instance:SelfData().LotteryJiFen end

function LotteryShopWindow:OnInit()
  self:On('TopLeft/Back', function() Qm.UIManager.ReturnOpenWindow() end)
  self:ListenForAnswers()
  self:Listen('CS_PacketUserinfoSelfRes', function() self:ShowOffers() end)  -- the record includes the bag
  self:ShowOffers()
end

function LotteryShopWindow:ShowOffers()
  local rows = {}
  for _, row in pairs(DataManager.Instance._exchangeShopDatas:GetUnits()) do
    if row.type == self.kind and row.sale then rows[#rows + 1] = row end
  end
  table.sort(rows, function(left, right) return left.shopid < right.shopid end)
  FillRows(self.window:GetChild 'Page/Offer', rows, function(cell, row) self:ShowOffer(cell, row) end,
    self.window:GetChild 'Page/Grid')
end

function LotteryShopWindow:ListenForAnswers()
  self:On('Page/Draw', function() Qm.UIManager.OpenWindow('LotteryWindow', {}) end)
  local function showPoints() self:ShowPoints() end
  self:ListenForPurchase('CS_PacketLotteryShopRes', function()
    Raise(MsgHandle.MH_LotteryShop, MsgAction.MA_LotteryShop)
  end)
  self:Listen('CS_PacketLotteryShopRes', showPoints)
  self:Listen('CS_PacketUserinfoSelfRes', showPoints)
end

function LotteryShopWindow:ListenForPurchase(name, done)
  self.purchase = AwaitedAnswer(name, function(answer)
    if not Helper.CheckServerErrorCode(answer.res) then return end
    Hint(Texts.kInYourBag)
    done()
  end)
end

function LotteryShopWindow:OnOpen()
  TopUI.Instance:Show { TopName.Riches, TopName.Tip }
  self:ShowPoints()
end

function LotteryShopWindow:ShowPoints() self:Part('Label', 'Page/Points/Label').text = tostring(self:Points()) end

function LotteryShopWindow:ShowOffer(cell, row)
  local shelf = cell:GetComponent 'ShelfCell'
  cell.name = tostring(row.shopid)
  shelf:ShowItem(row.cid, row.cnt)
  cell:Part('Label', 'Amount').text = shelf:AmountOf(row.cnt)
  cell:Part('Label', 'Buy/Price/labCost').text = tostring(row.fragcnt)
  cell:Find('Owned'):SetActive(ItemCell.Has(row.cid))
  Listener.Get(cell):SetClick(function() ItemCell.ShowTip(row.cid) end)
  cell:Part('Button', 'Buy'):SetClick(function() self:Buy(row, shelf._ItemData.Name) end)
end

function LotteryShopWindow:Buy(row, name)
  if ItemCell.IsOwnedForGood(row.cid) then
    return Helper.CheckServerErrorCode(Qm.ret_error_code.ERROR_SHOP_BUY_ZHEKOU_FOREVER)
  end
  Box.Ask(Text(self.title), Text('points_ask', name, row.fragcnt), function() self:Pay(row) end)
end

function LotteryShopWindow:Pay(row)
  if self:Points() < row.fragcnt then
    return Helper.CheckServerErrorCode(Qm.ret_error_code.ERROR_LOTTERY_SHOP_NOMONEY)
  end
  self.purchase:Ask('CS_PacketLotteryShopReq', { shopid = row.shopid })
end
