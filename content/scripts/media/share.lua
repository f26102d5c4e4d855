-- Shares a picture or a recording. Opened with [file or address, kind, the recording's media file]. A phone offers
-- its applications. A desktop shows where the file is, and so does a phone for recordings abroad or without an address.

require 'Lua.core.windows'

SelectSharePlatform = class(WindowScript)

local kRecording = 1
local kLine = 2 -- index in ClientConfigs.globalSwitch
local kWithoutTargets = { 'Saved', 'Place', 'Copy', 'OK' }
local kTargets = { 'SinaWeibo', 'TXWeibo', 'QQ', 'QQZone', 'WXChat', 'WXChatMoments' }
local kTargetsAbroad = { 'FaceBook', 'Line' } -- for pictures only

local function isAddress(place) return place:match '^https?://' ~= nil end

local function close()
  Qm.UIManager.CloseWindow('SelectSharePlatform', true)
  Qm.UIManager.CloseWindow('GameResultTakePhotoWindow', true)
end

-- Calls `post` with an address, after uploading a file of the device.
local function share(self, post)
  if isAddress(self.place) then post(self.place) else ImageShareTool.getInstance():StartWork(self.place, post) end
  close()
end

function SelectSharePlatform:OnInit()
  self:On('Board/Copy', function()
    ClipBoardOp.CopyTo(self.place)
    Hint 'shot_copied'
  end)
  for _, way in ipairs { 'OK', 'Targets/Cancel', 'Abroad/Cancel' } do self:On('Board/' .. way, close) end
  for _, target in ipairs(kTargets) do
    self:On('Board/Targets/' .. target, function()
      share(self, function(address)
        local build = ShareWeibo[target .. (self.kind == kRecording and 'Video' or 'Image')]
        ExcuNativeInterface.ExcuNative(self.kind == kRecording and build(address, self.media) or build(address), nil)
      end)
    end)
  end
  for _, target in ipairs(kTargetsAbroad) do
    self:On('Board/Abroad/Grid/' .. target, function()
      share(self, function(address)
        ExcuNativeInterface.ExcuNative(LumoShare[target .. 'Image'](address), LumoSelectSharePlatform.ShareCallBack)
      end)
    end)
  end
end

function SelectSharePlatform:OnOpen(pars)
  self.place, self.kind, self.media = pars[1], pars[2], pars[3] or pars[1]
  self:Part('Label', 'Board/Place').text = self.place
  local isAbroad, isPicture = Helper.IsSdkForeignSdk(), self.kind ~= kRecording
  local hasTargets = sdkhelper.Instance:platform() ~= 'win' and (isPicture or isAddress(self.place) and not isAbroad)
  self.window:GetChild 'Board/Targets':SetActive(hasTargets and not isAbroad)
  self.window:GetChild 'Board/Abroad':SetActive(hasTargets and isAbroad)
  self.window:GetChild 'Board/Abroad/Grid/Line':SetActive(ClientConfigs.Instance.globalSwitch[kLine] == 1)
  self:Part('Grid', 'Board/Abroad/Grid'):Reposition()
  for _, part in ipairs(kWithoutTargets) do self.window:GetChild('Board/' .. part):SetActive(not hasTargets) end
end
