-- The channels of a game server. Each has a square and rooms of its own, and one meets only who is in the same.

SelectChannelWindow = class(WindowScript)

local function close() Qm.UIManager.CloseWindow('SelectChannelWindow', true) end
local function tip(text) TopUI.Instance:ShowTip(Helper.GetLanguage(text), 0.5, nil) end
local function isOurs(channel) return channel.channelno == RoleManager.Instance.Channel end

local function draw(cell, channel)
  local name = RoleManager.Instance.channelNames[channel.channelno] or tostring(channel.channelno)
  cell:Find('Name'):GetComponent('Label').text = name
  cell:Find('Players'):GetComponent('Label').text = tostring(channel.curuser)
  cell:Find('Load'):GetComponent('ProgressBar').value = channel.curuser / math.max(channel.maxuser, 1)
end

function SelectChannelWindow:OnInit()
  self:On('Board/Close', close)
  self.cells = Choices.New(self.window:GetChild 'Board/Channel', self.window:GetChild 'Board/View/Grid', draw,
    isOurs, function(channel) self:Choose(channel) end)
  self:Listen('CS_PacketChannellistRes', function(answer) self:onChListRes(answer) end)
  self:Listen('CS_PacketChannelenterRes', function(answer) self:onEnterChannelRes(answer) end)
end

function SelectChannelWindow:OnOpen() GameNetHandler.Instance:GetChannelListReq() end

function SelectChannelWindow:Choose(channel)
  if isOurs(channel) then return close() end
  self.chosen = channel.channelno
  GameNetHandler.Instance:ChangeChannelReq(channel.channelno, false)
end

function SelectChannelWindow:onChListRes(answer)
  if #answer.channelinfo > 0 then return self.cells:Show(answer.channelinfo, true) end
  tip(9150)
  close()
end

-- Also comes when a lost line is back. The session tells why a channel takes nobody.
function SelectChannelWindow:onEnterChannelRes(answer)
  if answer.res ~= Qm.ret_error_code.ERROR_NONE or answer.channelno ~= self.chosen then return end
  tip(9152)
  close()
end
