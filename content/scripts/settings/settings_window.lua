-- The settings, applied at once. All are kept on the device, except which letters are refused.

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
local refusals = { 'RefuseInvite', 'RefuseShake' }
-- Refusals that the server keeps and applies, each with its field in the player's record.
local letters = { RefuseOrder = 'RefuseOrderEmail', RefuseLover = 'RefuseLover' }

local openWindow
local choices = OwnChanges('CS_PacketAcceptBillReq', function(me)
  return { acceptbill = not me.RefuseOrderEmail, acceptconfess = not me.RefuseLover }
end, function()
  if openWindow then openWindow:ShowLetters() end
end, function()
  Settings.SetInt('RefuseOrder', RoleManager.Instance:SelfData().RefuseOrderEmail and 1 or 0)
end)

function SysSet:OnInit()
  for key, set in pairs(volumes) do
    local slider = self:Part('Slider', 'Board/' .. key)
    slider:SetValue(Settings.GetFloat(key, kUsualVolume))
    slider:SetChange(function() set(SoundController.Instance, slider:Value()) end)
  end
  self:OnUpdate()
  for _, key in ipairs(refusals) do
    local toggle = self:Part('Toggle', 'Board/' .. key)
    toggle:SetChange(function() Settings.SetInt(key, toggle.value and 0 or 1) end)
  end
  for name, field in pairs(letters) do
    local toggle = self:Part('Toggle', 'Board/' .. name)
    toggle:SetChange(function()  -- also runs when a switch is created
      if toggle.value == RoleManager.Instance:SelfData()[field] then choices:Make { [field] = not toggle.value } end
    end)
  end
  self:InitOffset()
  self:InitService()
  self:On('Board/Close', function() Qm.UIManager.CloseWindow('SysSet', true) end)
  self:On('Board/SignOut', function() GameNetHandler.Instance:LeaveAccount() end)
end

-- Updates the switches: an invitation that lies over the settings has one of them, too.
function SysSet:OnUpdate()
  for _, key in ipairs(refusals) do self:Part('Toggle', 'Board/' .. key):SetSilently(Settings.GetInt(key, 0) ~= 1) end
end

function SysSet:ShowLetters()
  local me = RoleManager.Instance:SelfData()
  for name, field in pairs(letters) do self:Part('Toggle', 'Board/' .. name):SetSilently(not me[field]) end
end

-- Binds the button to customer service, which has a dot while an answer waits.
function SysSet:InitService()
  self.serviceDot = self.window:GetChild 'Board/Service/Dot'
  self:On('Board/Service', function() Qm.UIManager.OpenWindow('GMWindow', {}) end)
  self:Listen(MsgHandle.MH_GMRedDot, MsgAction.MA_Hide, function() self.serviceDot:SetActive(false) end)
end

function SysSet:OnClose() openWindow = nil end

function SysSet:OnOpen()
  openWindow = self
  self:ShowLetters()
  self.window:StartUpdate()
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
