-- The tabs of the chat window, and the lines that it lists.

local ALL, HORNS, PRIVATE = 0, 1, 3
local WITH_DOTS = { ChatChannel.World, ChatChannel.Channel, ChatChannel.Private, ChatChannel.Room, ChatChannel.Guild }

-- Lists the chosen tab's lines and marks them as read, private ones only in the chat with their sender.
local function showBoard(self)
  local chat, channels = ChatManager.Instance, self:ReConvertTochannel(self.channelselidx)
  if self.channelselidx == PRIVATE then
    chat:SetCurrentChannel(self.privateChatSelectUserId, self.privateChatSelectUserId ~= 0 and channels or {})
  else
    chat:SetCurrentChannel(channels)
  end
  self:RememberTab()
  self:TryResetBorad()
  for _, channel in ipairs(WITH_DOTS) do self:setRedIcon(channel) end
  self:setPrivateChatRedIcon()
end

function ChatWindow:OnChannelSwitchButtonClick(button)
  if self.isbusy then return end
  self.prechannelselidx = self.channelselidx
  for i, each in ipairs(self.channelButton) do
    if each == button then self.channelselidx = i - 1 end
  end
  self.channelToggle[self.channelselidx + 1].value = true
  showBoard(self)
  self:SetChatBoardExtUI()
  if self.leftdoorstate == 0 then self:SetUI() end
  local channels = self:ReConvertTochannel(self.channelselidx)
  local chosen = self.selectchatchannel ~= '' and ChatInput.Channel(self)
  local keeps = self.channelselidx == ALL and chosen and chosen ~= ChatChannel.Private or
    self.channelselidx == HORNS and chosen == ChatChannel.Area
  local speaksTo = self.channelselidx == ALL and ChatSender.IsMemberOf(ChatChannel.Room) and ChatChannel.Room or channels[1]
  self.changesTab = true
  if not keeps then self.reselectBtn:setSelect(ChatManager.Instance:TitleOf(speaksTo)) end
  self.changesTab = false
  self:InitInputContent()
end

function ChatWindow:OnSelectPrivateUser(sn)
  self.privateChatSelectUserId = sn
  self:CreatePrivateChatNameList(true)
  showBoard(self)
  ChatInput.ChoosePartner(self)
  self:InitInputContent()
end
