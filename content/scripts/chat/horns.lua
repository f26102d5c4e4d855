-- Messages sent by big horn, the shop for horns, and the forms that send banners.

local kWriteFirst = 2208
local latest  -- the last horn's message, undecoded
local waits = false

function SuperHorn:Start()
  SuperHorn.ins = self
  self:regionmsg()
end

-- Shows a horn's text in one place only: across the screen, in the bubble, or in the open chat window.
local showLamp, showBubble = body(SuperHorn, 'onDaLaBaHengFuRes'), body(SuperHorn2, 'onDaLaBaHengFuRes')
local function isOnTheBoard() return ChatWindow.instance and ChatWindow.instance.channelselidx <= 1 end
local function hasBubble() return SuperHorn2.ins and SuperHorn2.ins.node:IsActive() and not ChatWindow.instance end

local function isBannerShown() return TrottingHorseLamp.ins ~= nil and TrottingHorseLamp.ins:Visible() end

function SuperHorn:onDaLaBaHengFuRes(stream)
  if self.isHide or hasBubble() or isOnTheBoard() then return end
  latest, waits = stream, isBannerShown()
  if not waits then showLamp(self, stream) end
end

local forget = body(SuperHorn, 'AppReset')
function SuperHorn:AppReset(pars)  -- so that the next player to sign in sees no old horn
  waits = false
  forget(self, pars)
end

-- Banners and horns' texts share one place on the screen: a horn's text waits until the banner has gone.
local showBanner = body(TrottingHorseLamp, 'SetVisible')
function TrottingHorseLamp:SetVisible(visible)
  showBanner(self, visible)
  local horn = SuperHorn.ins
  if visible and horn and horn._lamp:IsActive() then
    horn._lamp:SetActive(false)
    waits = latest ~= nil
  elseif not visible and waits then
    waits = false
    horn:onDaLaBaHengFuRes(latest)
  end
end

function SuperHorn2:onDaLaBaHengFuRes(stream)
  if hasBubble() then showBubble(self, stream) end
end

-- On the square, a horn's text would cover the buttons: it moves into the bubble.
local enable = body(SuperHorn2, 'OnEnable')
function SuperHorn2:OnEnable()
  enable(self)
  local lamp = SuperHorn.ins and SuperHorn.ins._lamp
  if not lamp or ChatWindow.instance or not waits and not lamp:IsActive() then return end
  waits = false
  lamp:SetActive(false)
  showBubble(self, latest)
end

function HornWindow.OnCharge(yes)
  if not yes then return end
  Qm.UIManager.CloseWindow('ChatWindow', true)  -- the chat would cover the offers
  Riches.TopUp()
end

function BannerWindow:OnInputMsg()
  local input = self.MsgInput
  input.value = ChatManager.Shortened(input.value, input.label, Helper.GetGlobalConfig 'HORN_MAX_NUM')
end

-- The short form sends a banner from the bag. If the server refuses it, the form stays open with its text.
local closeShortForm = body(BrocastBannerWindow, 'OnButtonEnsure')

function BrocastBannerWindow:OnButtonEnsure(button)
  if not self.m_strMsg:find '%S' then return TopUI.Instance:ShowTip(kWriteFirst, 1, nil) end
  self.ears = self.ears or Ears()
  local sending = AwaitedAnswer('CS_PacketChatHengfuRes', function(answer)
    if Helper.CheckServerErrorCode(answer.res) then closeShortForm(self, button) end
  end, { ears = self.ears })
  sending:Ask('CS_PacketChatHengfuReq', { itemcode = self.m_uItemId, content = self.m_strMsg, price = 0 })
end

function BrocastBannerWindow:OnDestroy()
  if self.ears then self.ears:Stop() end
end
