-- Banners that players and the server send to everybody.

local kTimes = 2  -- how often the text scrolls by

function GameNetHandler:OnHenFuRes(stream)
  local banner = Messages.Read('CS_PacketChatHengfuRes', stream)
  if banner.res ~= Qm.ret_error_code.ERROR_CHAT_NOTICE or not TrottingHorseLamp.ins then return end
  TopUI.BannerId, TopUI.BannerType = banner.itemcode, banner.type
  TopUI.RollTimes, TopUI.BanerVipLv = kTimes, banner.viplevel
  local sender = banner.sourcenick ~= '' and ChatText.Nick(banner.sourcenick) .. ': ' or ''
  TrottingHorseLamp.ins:AddContent(HorseLampMsg { _id = banner.itemcode, _msg = sender .. ChatText.Line(banner.content) })
end
