-- The settings: all of them are the device's, and hold at once.

SysSet = class(WindowScript)

local kUsualVolume = 0.7
local kLeastOffset, kGreatestOffset = -0.2, 0.4  -- seconds

local volumes = {
  BgVolume = function(sound, volume) sound:SetBackVolume(volume) end,
  MusicVolume = function(sound, volume) sound:SetMusicVolume(volume) end,
  MusicEffect = function(sound, volume)
    Settings.SetFloat('MusicEffect', volume)
    sound:ResetVolume()
  end,
}
-- A switch that is on allows what its key refuses.
local refusals = { 'RefuseInvite', 'RefuseOrder', 'RefuseShake' }

function SysSet:OnInit()
  for key, set in pairs(volumes) do
    local slider = self:Part('Slider', 'Board/' .. key)
    slider:SetValue(Settings.GetFloat(key, kUsualVolume))
    slider:SetChange(function() set(SoundController.Instance, slider:Value()) end)
  end
  for _, key in ipairs(refusals) do
    local toggle = self:Part('Toggle', 'Board/' .. key)
    toggle:SetValue(Settings.GetInt(key, 0) ~= 1)
    toggle:SetChange(function() Settings.SetInt(key, toggle.value and 0 or 1) end)
  end
  self:InitOffset()
  self:InitService()
  self:On('Board/Close', function() Qm.UIManager.CloseWindow('SysSet', true) end)
  self:On('Board/SignOut', function() GameNetHandler.Instance:ReturnLoginUI() end)
end

-- The way to customer service, with a dot while an answer waits.
function SysSet:InitService()
  self.serviceDot = self.window:GetChild 'Board/Service/Dot'
  self:On('Board/Service', function() Qm.UIManager.OpenWindow('GMWindow', {}) end)
  self:Listen(MsgHandle.MH_GMRedDot, MsgAction.MA_Hide, function() self.serviceDot:SetActive(false) end)
end

function SysSet:OnOpen()
  local service = GMManager.Instance
  if not service:HasAsked() then return end
  service:GetUnreadStatus(self:Part('Sprite', 'Board'), function() self.serviceDot:SetActive(service:isUnRead()) end)
end

function SysSet:InitOffset()
  local slider, range = self:Part('Slider', 'Board/MusicOffset'), kGreatestOffset - kLeastOffset
  local function offset() return kLeastOffset + slider:Value() * range end
  local function show()
    local milliseconds = math.floor(offset() * 1000 + 0.5)
    self:Part('Label', 'Board/Offset').text = Text('settings_milliseconds', milliseconds)
  end
  slider:SetValue((Settings.GetFloat('MusicOffset', USUAL_MUSIC_OFFSET) - kLeastOffset) / range)
  show()
  slider:SetChange(function()
    Settings.SetFloat('MusicOffset', offset())
    show()
  end)
end
