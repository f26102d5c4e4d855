-- The shop for guild points. It sells the rows of kind 3 in the table of exchanges.
require 'Lua.shop.lottery_shop_window'

GuildShopWindow = class(LotteryShopWindow)
GuildShopWindow.kind, GuildShopWindow.title = 3, 'guild_shop_title'

function GuildShopWindow:Points() return GuildManager.Instance.selfPoint end

function GuildShopWindow:ListenForAnswers()
  self:ListenForPurchase('CS_PacketGuildExchangeRes', function() GuildManager.Instance:MyInfoReq() end)
  self:Listen('CS_PacketGuildMyInfoRes', function() self:ShowPoints() end)
end

function GuildShopWindow:Pay(row)
  if self:Points() < row.fragcnt then
    return Helper.CheckServerErrorCode(Qm.ret_error_code.ERROR_GUILD_EXCHANGE_NOPOINT)
  end
  self.purchase:Ask('CS_PacketGuildExchangeReq', { id = row.shopid })
end
