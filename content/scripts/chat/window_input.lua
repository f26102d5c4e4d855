-- Writing in the chat window, and its automatic horn.

local ALL = 0
local OFFERED = { ChatChannel.World, ChatChannel.Channel, ChatChannel.Private, ChatChannel.Room, ChatChannel.Guild }
local HINTS = {
  [ChatChannel.Channel] = 'chat_window_hint_lobby',
  [ChatChannel.Room] = 'chat_window_hint_room',
  [ChatChannel.Guild] = 'chat_window_hint_guild',
}

local function sendChannel(self) return self:ReConvertTochannel(self.selectchatchannel) end
local function horns() return BagDataManager.Instance:GetItemNum(ItemID.LargeHorn) end
local function isBlank(text) return not text:find '%S' end
local function tell(text) TopUI.Instance:ShowTip(text, 1, nil) end
local function offerHorns() Qm.UIManager.OpenWindow('HornWindow', { ItemID.LargeHorn, true }) end

function ChatWindow:InitReSelectBtnValue()
  local titles = {}
  for i, channel in ipairs(OFFERED) do titles[i] = ChatManager.Instance:TitleOf(channel) end
  self.reselectBtn._items = titles
end

function ChatWindow:GetActiveInput()
  return sendChannel(self) == ChatChannel.World and self.sendsampleInput or self.sendmultiInput
end

-- The draft goes along to another channel, and the hint says who will read it.
function ChatWindow:InitInputContent()
  local channel, partner = sendChannel(self), self.privateChatSelectUserId
  local hint = Helper.GetLanguage(HINTS[channel] or 'chat_window_hint_nobody')
  if channel == ChatChannel.Private and partner ~= 0 then
    hint = Helper.GetLanguage('chat_window_hint_private'):format(ChatManager.Instance:SummaryOf(partner).name)
  end
  self.sendmultiInput:SetPlaceholder(hint)
  self:GetActiveInput().value = self.editsendcontent
end

function ChatWindow:setSendChatInputType()
  local channel = sendChannel(self)
  self.sendsamplearea:SetActive(channel == ChatChannel.World)
  self.sendmultiarea:SetActive(channel ~= ChatChannel.World)
  self:OnMultiGoTxtButtonClick(self.sendmultiarea)
  self:InitInputContent()
  -- Who writes sees his line, and whom he whispers to.
  local tab = self:ConvertTochannel { channel }
  if tab ~= self.channelselidx and (self.channelselidx ~= ALL or channel == ChatChannel.Private) then
    if self.leftdoorstate == 1 then self:SetUI() end
    self.isbusy = false
    self:OnChannelSwitchButtonClick(self.channelButton[tab + 1])
  end
end

function ChatWindow:onSendChatClick(input)
  local channel, partner = sendChannel(self), self.privateChatSelectUserId
  local why = ChatSender.WhyNot(channel, partner)
  if why ~= '' then return tell(why) end
  if isBlank(input.value) then return tell(Helper.GetLanguage 'chat_window_write_first') end
  if channel == ChatChannel.World and horns() == 0 then return offerHorns() end
  ChatSender.Send(channel, partner, input.value, 0)
  input.value = ''
  self.chatListUI:ScrollViewgoBottom()
end

function ChatWindow:CheckLabaNum()
  self.sendsampleNumLabel.text = tostring(horns())
  self.leftLabaCount.text = Helper.GetLanguage('horn_left'):format(horns())
end

local function showAutoHorn(self)
  self.btnStartAutoLaba:SetActive(not ChatManager.Instance.isAutoLaba)
  self.btnStopAutoLaba:SetActive(ChatManager.Instance.isAutoLaba)
end

function ChatWindow:OnAutoLabaClicked()
  local chat = ChatManager.Instance
  self.layerAutoLaba:SetActive(true)
  self.inputLabaText.value = chat.autoLabaText
  self.sendLabaCount.value = tostring(math.max(1, chat.autoLabaCount))
  self.labaAutoCount.value = chat.isAutoLabaAutoCount
  self:CheckLabaNum()
  showAutoHorn(self)
end

function ChatWindow:OnAutoLabaStartClicked()
  local text, count = self.inputLabaText.value, math.tointeger(tonumber(self.sendLabaCount.value) or 1) or 1
  if isBlank(text) then return tell(Helper.GetLanguage 'chat_window_write_first') end
  if horns() == 0 then return offerHorns() end
  count = math.max(1, math.min(count, horns()))
  self.sendLabaCount.value = tostring(count)
  ChatManager.Instance:StartAutoLaba(text, count, self.labaAutoCount.value)
  showAutoHorn(self)
end
