-- The window that chooses a channel. Each channel has its own rooms, and its own players on the square.

require 'Lua.core.windows'
require 'Lua.world.choices'

-- Requests the channel list again once the player has outgrown newcomers' easy songs: only that list tells.
function HearOfHerLevel()
  local hasOutgrown = false
  local function look()
    local roles, before = RoleManager.Instance, hasOutgrown
    local me = roles:SelfData()
    hasOutgrown = me ~= nil and roles:InNewerChannel() and me.Level > roles.newerLevel
    if hasOutgrown and not before then GameNetHandler.Instance:GetChannelListReq() end
  end
  for _, news in ipairs { 'CS_PacketUserinfoSelfRes', 'CS_PacketUpdateInfoRes' } do Ears():Listen(news, look) end
end

SelectChannelWindow = class(WindowScript)

local kNoChannel, kAreHere = 9150, 9152
local kTipStays = 0.5  -- seconds

local function leave(text)
  TopUI.Instance:ShowTip(Text(text), kTipStays, nil)
  Qm.UIManager.CloseWindow('SelectChannelWindow', true)
end

local function draw(card, channel)
  card:Part('Label', 'Name').text = channel.name
  card:Part('Label', 'Count').text = tostring(channel.curuser)
  card:Part('ProgressBar', 'Load'):SetValue(channel.curuser / math.max(channel.maxuser, 1))
end

local function isCurrent(channel) return channel.number == RoleManager.Instance.Channel end

local chosen

local function choose(channel)
  if isCurrent(channel) then return Qm.UIManager.CloseWindow('SelectChannelWindow', true) end
  chosen = channel.number
  GameNetHandler.Instance:ChangeChannelReq(channel.number, false)
end

function SelectChannelWindow:OnInit()
  self.cards = Choices.New(self.window:GetChild 'Board/Channel', self.window:GetChild 'Board/Channels', draw, isCurrent, choose)
  self:On('Board/Close', function() Qm.UIManager.CloseWindow('SelectChannelWindow', true) end)
  self:Listen('CS_PacketChannellistRes', function(answer) self:onChListRes(answer) end)
  self:Listen('CS_PacketChannelenterRes', function(answer) self:onEnterChannelRes(answer) end)
end

function SelectChannelWindow:OnOpen()
  chosen = nil
  self:AskWhileOpen(function() GameNetHandler.Instance:GetChannelListReq() end)
end

-- Shows the channels. A channel is named by its planet, and by its number there.
function SelectChannelWindow:onChListRes(answer)
  if #answer.channelinfo == 0 then return leave(kNoChannel) end
  local byNumber, channels = {}, {}
  for _, info in ipairs(answer.channelinfo) do byNumber[info.channelno] = info end
  for _, planet in ipairs(answer.planet) do
    for number = planet.startchannelno, planet.endchannelno do
      local info = byNumber[number]
      if info then
        channels[#channels + 1] = { number = number, name = planet.name .. number - planet.startchannelno + 1,
                                    curuser = info.curuser, maxuser = info.maxuser }
      end
    end
  end
  self.cards:Show(channels)
end

-- GameNetHandler reports a refusal; the list is requested again, since the channel may be full by now. A reconnect
-- enters a channel, too, which the next list marks.
function SelectChannelWindow:onEnterChannelRes(answer)
  if answer.res ~= Qm.ret_error_code.ERROR_NONE then return GameNetHandler.Instance:GetChannelListReq() end
  if answer.channelno == chosen then leave(kAreHere) end
end
