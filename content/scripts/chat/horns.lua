-- Big horns on the screen, their shop, and the banner's form.

function SuperHorn:Start()
  SuperHorn.ins = self
  self:regionmsg()
end

-- One form at a time. The open chat window shows the line itself.
local showLamp, showBubble = body(SuperHorn, 'onDaLaBaHengFuRes'), body(SuperHorn2, 'onDaLaBaHengFuRes')
local function isOnTheBoard() return ChatWindow.instance and ChatWindow.instance.channelselidx <= 1 end
local function hasBubble() return SuperHorn2.ins and SuperHorn2.ins.node:IsActive() and not ChatWindow.instance end

function SuperHorn:onDaLaBaHengFuRes(stream)
  if not hasBubble() and not isOnTheBoard() then showLamp(self, stream) end
end

function SuperHorn2:onDaLaBaHengFuRes(stream)
  if hasBubble() then showBubble(self, stream) end
end

function HornWindow.OnCharge(yes)
  if not yes then return end
  Qm.UIManager.CloseWindow('ChatWindow', true)  -- it would lie over the offers
  Riches.TopUp()
end

function BannerWindow:OnInputMsg()
  local input = self.MsgInput
  input.value = ChatManager.Shortened(input.value, input.label, Helper.GetGlobalConfig 'HORN_MAX_NUM')
end
