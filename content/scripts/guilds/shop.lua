-- Things for guild points: the rows of the third kind in the table of exchanges.
require 'Lua.shop.lottery_shop_window'

GuildShopWindow = class(LotteryShopWindow)
GuildShopWindow.kind = 3

local pointsAfter  -- the latest purchase, also when its window has closed

function GuildShopWindow:Points() return GuildManager.Instance.selfPoint end

function GuildShopWindow:ListenForAnswers()
  local function askForPoints() GuildManager.Instance:MyInfoReq() end
  self:ListenForPurchase('CS_PacketGuildExchangeRes', function()
    GuildManager.Instance.selfPoint = pointsAfter  -- for the next purchase: the record comes later
    askForPoints()
  end, 'CS_PacketGuildMyInfoRes', askForPoints)
end

function GuildShopWindow:Pay(row)
  if self:Points() < row.fragcnt then
    return Helper.CheckServerErrorCode(Qm.ret_error_code.ERROR_GUILD_EXCHANGE_NOPOINT)
  end
  if self.purchase:Ask('CS_PacketGuildExchangeReq', { id = row.shopid }) then pointsAfter = self:Points() - row.fragcnt end
end
