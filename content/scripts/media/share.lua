-- Shares a picture or a recording: [its file or address, a kind, the recording's media file]. A desktop tells where it lies; a
-- phone hands it to the applications that it has.

require 'Lua.core.windows'

SelectSharePlatform = class(WindowScript)

local kRecording = 1
local kOnADesktop = { 'Saved', 'Place', 'Copy', 'OK' }
local kTargets = { 'SinaWeibo', 'TXWeibo', 'QQ', 'QQZone', 'WXChat', 'WXChatMoments' }

local function isPhone() return sdkhelper.Instance:platform() ~= 'win' end

local function close()
  Qm.UIManager.CloseWindow('SelectSharePlatform', true)
  Qm.UIManager.CloseWindow('GameResultTakePhotoWindow', true)
end

-- What still lies on the device is uploaded first.
local function share(self, target)
  local function post(address)
    local build = ShareWeibo[target .. (self.kind == kRecording and 'Video' or 'Image')]
    ExcuNativeInterface.ExcuNative(self.kind == kRecording and build(address, self.media) or build(address), nil)
  end
  if self.place:match '^https?://' then post(self.place) else ImageShareTool.getInstance():StartWork(self.place, post) end
  close()
end

function SelectSharePlatform:OnInit()
  self:On('Board/Copy', function()
    ClipBoardOp.CopyTo(self.place)
    Hint 'shot_copied'
  end)
  for _, way in ipairs { 'OK', 'Targets/Cancel' } do self:On('Board/' .. way, close) end
  for _, target in ipairs(kTargets) do self:On('Board/Targets/' .. target, function() share(self, target) end) end
end

function SelectSharePlatform:OnOpen(pars)
  self.place, self.kind, self.media = pars[1], pars[2], pars[3] or pars[1]
  self:Part('Label', 'Board/Place').text = self.place
  self.window:GetChild 'Board/Targets':SetActive(isPhone())
  for _, part in ipairs(kOnADesktop) do self.window:GetChild('Board/' .. part):SetActive(not isPhone()) end
end
