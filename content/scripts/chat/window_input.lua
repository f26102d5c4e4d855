-- Input in the chat window, and the horn that repeats a text automatically.

ChatInput = {}

local ALL = 0
local OFFERED = { ChatChannel.World, ChatChannel.Area, ChatChannel.Channel, ChatChannel.Private, ChatChannel.Room,
                  ChatChannel.Guild }
local HORN_OF = { [ChatChannel.World] = ItemID.LargeHorn, [ChatChannel.Area] = ItemID.SmallHorn }
local HINTS = {
  [ChatChannel.World] = 'chat_window_hint_horn',
  [ChatChannel.Area] = 'chat_window_hint_nearby',
  [ChatChannel.Channel] = 'chat_window_hint_lobby',
  [ChatChannel.Room] = 'chat_window_hint_room',
  [ChatChannel.Guild] = 'chat_window_hint_guild',
}

local function horns(kind) return BagDataManager.Instance:GetItemNum(kind or ItemID.LargeHorn) end
local function isBlank(text) return not text:find '%S' end
local function tell(text) TopUI.Instance:ShowTip(text, 1, nil) end
local function offerHorns(kind) Qm.UIManager.OpenWindow('HornWindow', { kind or ItemID.LargeHorn, true }) end

function ChatInput.Channel(window) return window:ReConvertTochannel(window.selectchatchannel) end

function ChatInput.OpenWithHorn(item)
  Qm.UIManager.OpenWindow('ChatWindow', { ChatChannel.World })
  if item.ID == ItemID.SmallHorn and ChatWindow.instance then
    ChatWindow.instance.reselectBtn:setSelect(ChatManager.Instance:TitleOf(ChatChannel.Area))
  end
end

function ChatWindow:InitReSelectBtnValue()
  local titles = {}
  for i, channel in ipairs(OFFERED) do titles[i] = ChatManager.Instance:TitleOf(channel) end
  self.reselectBtn._items = titles
end

function ChatWindow:GetActiveInput()
  return HORN_OF[ChatInput.Channel(self)] and self.sendsampleInput or self.sendmultiInput
end

-- Names the draft of the chosen channel or chat partner, kept until it is sent. The text moves along to a channel
-- chosen from the list, or to a private line's partner, if that has no draft.
local function lineOf(window) return ChatManager.DraftOf(ChatInput.Channel(window), window.privateChatSelectUserId) end

local function carry(window)
  local from, to, drafts = window.line, lineOf(window), Drafts.Instance
  if from == to or drafts:Of(to) ~= '' then return end
  drafts:Keep(to, drafts:Of(from))
  drafts:Keep(from, '')
end

function ChatInput.ChoosePartner(window)
  if window.line == ChatManager.DraftOf(ChatChannel.Private, 0) then carry(window) end
end

-- Shows the draft in the input field, and a hint that says who will read it.
function ChatWindow:InitInputContent()
  local channel, partner = ChatInput.Channel(self), self.privateChatSelectUserId
  local hint = Text(HINTS[channel] or 'chat_window_hint_nobody')
  if channel == ChatChannel.Private and partner ~= 0 then
    hint = Text('chat_window_hint_private', ChatManager.Instance:SummaryOf(partner).name)
  end
  self.line = lineOf(self)
  local input, words = self:GetActiveInput(), Drafts.Instance:Of(self.line)
  input:SetPlaceholder(hint)
  if input.value ~= words then input.value = words end
end

function ChatWindow:setSendChatInputType()
  local channel = ChatInput.Channel(self)
  self.sendsamplearea:SetActive(HORN_OF[channel] ~= nil)
  self.sendmultiarea:SetActive(HORN_OF[channel] == nil)
  self:CheckLabaNum()
  self:OnMultiGoTxtButtonClick(self.sendmultiarea)
  if not self.changesTab then carry(self) end
  self:InitInputContent()
  -- Switches to the tab in which the line will appear.
  local tab = self:ConvertTochannel { HORN_OF[channel] and ChatChannel.World or channel }
  if tab ~= self.channelselidx and (self.channelselidx ~= ALL or channel == ChatChannel.Private) then
    if self.leftdoorstate == 1 then self:SetUI() end
    self.isbusy = false
    self:OnChannelSwitchButtonClick(self.channelButton[tab + 1])
  end
end

function ChatWindow:onSendChatClick(input)
  local channel, partner = ChatInput.Channel(self), self.privateChatSelectUserId
  local why = ChatSender.WhyNot(channel, partner)
  if why ~= '' then return tell(why) end
  if isBlank(input.value) then return tell(Text 'chat_window_write_first') end
  if HORN_OF[channel] and horns(HORN_OF[channel]) == 0 then return offerHorns(HORN_OF[channel]) end
  local words = input.value
  SecondTaps.Ignore()  -- a second tap would send the text again, if a failed send restores it
  input.value = ''
  ChatSender.Send(channel, partner, words, 0)
  self:InitInputContent()  -- restores an unsent text
  self.chatListUI:ScrollViewgoBottom()
end

function ChatWindow:CheckLabaNum()
  self.sendsampleNumLabel.text = tostring(horns(HORN_OF[ChatInput.Channel(self)]))
  self.leftLabaCount.text = Text('horn_left', horns())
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
  if isBlank(text) then return tell(Text 'chat_window_write_first') end
  if horns() == 0 then return offerHorns() end
  count = math.max(1, math.min(count, horns()))
  self.sendLabaCount.value = tostring(count)
  if self.labaAutoCount.value then  -- a counter is added to the text, and needs room
    local counted = #(' x' .. ChatManager.Instance.currentAutoLabaCount + count)
    text = ChatManager.Shortened(text, self.inputLabaText.label, Helper.GetGlobalConfig 'HORN_MAX_NUM' - counted)
    self.inputLabaText.value = text
  end
  SecondTaps.Ignore()  -- one horn is sent at once, and a second tap would send another
  ChatManager.Instance:StartAutoLaba(text, count, self.labaAutoCount.value)
  showAutoHorn(self)
end
