-- The offers of the currency bar. Each purchase of a day takes the next row of its table, and then the last row
-- again. The offer of gold appears in the window that exchanges any amount, unless the shop sells no gold.

local kGold = 1
local kinds = {
  { rows = '_buyMoneyDatas', count = 'buymoney', gain = 'gcash', question = 'riches_buy_gold', name = 31,
    report = 'buycoin', send = 'sendBuyMoneyReq' },
  { rows = '_buyTiliDatas', count = 'buyheart', gain = 'tili', question = 'riches_buy_hearts', name = 'riches_hearts',
    report = 'buyred', send = 'sendBuyTiliReq' },
}

function Riches:onDailyInfoRes(ms)
  local kind = kinds[self.currentOpType]
  self.currentOpType = 0  -- the next answer may be for a script that asks for today's counts
  if not kind or RoomRound.IsDanced() then return end
  local rows = DataManager.Instance[kind.rows]:GetUnits()
  local row = rows[math.min(Messages.Read('CS_PacketDailyInfoRes', ms)[kind.count] + 1, #rows)]
  local words = Text(kind.question, row.mcash, row[kind.gain])
  local function buy()
    if RoleManager.Instance:SelfData().Diamond < row.mcash then return Riches.OfferTopUp() end
    AliCollection.Instance:Push(kind.report, function()
      AliCollection.consumeCoins(Text(kind.name), AliCollection.moneytype(Qm.MONEYTYPE.MCASH), row.mcash)
    end)
    self.offeredPrice = row.mcash
    self[kind.send](self)
  end
  if kind ~= kinds[kGold] or not MoneyExchangeWindow.Gold().Sale then return Box.Ask(Text(kind.name), words, buy) end
  Qm.UIManager.OpenWindow('MoneyExchangeWindow', { self.whenExchanged or function() end, words, buy })
end
