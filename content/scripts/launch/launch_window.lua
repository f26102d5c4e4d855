-- The launch screen updates the game, and leads on to the sign-in. It asks before it downloads new versions and files,
-- except small ones over Wi-Fi, and lets the player retry after a failure.

local kSongs = 2 -- the optional level of the files below "Optional_2/"
local kSmall = 20 * 1024 -- KiB that are downloaded without a question over Wi-Fi
local kError = 200 -- code for a step that has met an error
local updates = { -- codes of failures that an update of the town or the game ends
  [301] = 'launch_fail_old_town', [302] = 'launch_fail_old_game', [303] = 'launch_fail_other_game' }
local State, SelfUpdateManager = Common.UpdateState, Common.SelfUpdateManager

local function size(kib)
  if kib < 1024 then return string.format('%d KB', math.max(1, math.ceil(kib))) end
  return string.format(kib < 10240 and '%.1f MB' or '%.0f MB', kib / 1024)
end

local titles = {
  [State.DownloadResourceList] = 'launch_comparing',
  [State.ComparServerResource] = 'launch_comparing',
  [State.CheckLoacalResource] = 'launch_comparing',
  [State.DownloadServerResource] = 'launch_songs',
  [State.DownloadNewClientPatch] = 'launch_patch',
  [State.DownloadNewClient] = 'launch_patch',
  [State.GenerateNewClient] = 'launch_making',
  [State.InstallNewClient] = 'launch_done',
  [State.UpdateFinish] = 'launch_done',
}

-- By state that waits for the player: the question, and the text of its button.
local questions = {
  [State.DownloadServerResource] = { 'launch_ask_songs', 'launch_get' },
  [State.DownloadNewClientPatch] = { 'launch_ask_version', 'launch_get' },
  [State.DownloadNewClient] = { 'launch_ask_version', 'launch_get' },
  [State.OpenNewClientUrl] = { 'launch_ask_store', 'launch_store' },
  [State.InstallNewClient] = { 'launch_ask_install', 'launch_install' },
}

local function failure(state, code)
  if updates[code] then return updates[code] end
  if not Common.ResourceManager.CanWrite() then return 'start_no_room' end
  if code == kError or state == State.SetResourceUrl then return 'launch_fail_unreadable' end
  if state == State.CheckNetWork or (state == State.DownloadServerResource and code == 1) then return 'launch_fail_network' end
  if state == State.GenerateNewClient then return 'launch_fail_package' end
  return state == State.DownloadServerResource and 'launch_fail_files' or 'launch_fail_server'
end

local titlesOfFailures = { start_no_room = 'start_title', launch_fail_unreadable = 'launch_title_unreadable' }

LaunchWindow = class()

function LaunchWindow:Label(path) return self.window:Part('Label', path) end

function LaunchWindow:OnInit()
  self.title, self.amount = self:Label('Progress/Title'), self:Label('Progress/Amount')
  self.bar = self.window:Part('ProgressBar', 'Progress/Bar')
  self.prompt = self.window:GetChild('Prompt')
  self.emblem = self.window:GetChild('Progress/Bar/Emblem')
  self.window:Part('Button', 'Repair'):SetClick(function() self:AskForRepair() end)
  self:Label('Repair/Face/Label').text = Text 'launch_repair'
  self:Label('Version').text = Text('launch_version', string.format('%.1f', Common.ResourceManager.CodeVersion))
end

-- Opened with [true] it says that the sign-in has failed to open.
function LaunchWindow:OnOpen(pars)
  self.prompt:SetActive(false)
  self.window:GetChild('Server'):SetActive(false)
  self.angle, self.clock = 0, 0
  self.window:StartUpdate()
  if pars[1] then return self:OfferToBeginAnew() end
  SelfUpdateManager.Instance:Start(
    function(step) self:Show(step) end,
    function(progress) self:Progress(progress) end,
    function(code) self:Fail(code) end)
end

function LaunchWindow:OnUpdate(seconds)
  self.clock = self.clock + seconds
  self.angle = (self.angle - seconds * 360 / 1.6) % 360
  self.emblem:SetLocalAngles(Vector3(0, 0, self.angle))
  local later = self.later -- runs last, since it may close this window
  if later and not self.prompt:IsActive() then
    self.later = nil
    local isDone, why = pcall(later)
    if not isDone then
      Debugger.LogError('{0}', why)
      local isAnotherOne = Qm.UIManager.OpenWindow('LaunchWindow', { true })  -- this window has closed
      if not isAnotherOne then self:OfferToBeginAnew() end
    end
  end
  return false
end

function LaunchWindow:Ask(title, question, yes, action, no)
  self:Label('Prompt/Board/Ribbon/Title').text = Text(title)
  self:Label('Prompt/Board/Text').text = question
  self:Label('Prompt/Board/Yes/Face/Label').text = Text(yes)
  self.window:GetChild('Prompt/Board/No'):SetActive(no ~= nil)
  self.window:GetChild('Prompt/Board/Yes'):SetActive(true) -- hidden while a new version is unpacked
  self.window:GetChild('Prompt/Board/Yes'):SetLocalPosition(Vector3(no and 104 or 0, -74, 0))
  self.window:Part('Button', 'Prompt/Board/Yes'):SetClick(function()
    self.prompt:SetActive(false)
    action()
  end)
  self.window:Part('Button', 'Prompt/Board/No'):SetClick(function() self.prompt:SetActive(false) end)
  self.prompt:SetActive(true)
end

function LaunchWindow:Show(step)
  self.state, self.retry = step.State, step.CallBack
  self.window:GetChild('Progress'):SetActive(true) -- hidden after unpacking
  self.window:GetChild('Progress/Bar'):SetActive(true)
  self.title.text = Text(titles[step.State] or 'launch_checking')
  self.amount.text = ''
  local version = SelfUpdateManager.versionStr
  if version ~= '' then self:Label('Version').text = Text('launch_version', version) end
  if step.State == State.ReloadConfigs then
    assert(LuaManager.Instance:LoadConfigBinFile(), 'the new tables cannot be read')
    DataManager.Instance:Load()
  end
  if step.State == State.UpdateFinish then -- finishes once this state has run, and no question is open
    self.later = function() self:Finish() end
    return
  end
  if not step.showTip then return end
  if step.State == State.RestartClient then
    step.CallBack() -- asks the player itself
    if self.repairs then Settings.SetInt('FIX_GAME_CLIENT', 1) end -- the next start does the repair
    return
  end
  local kib = step.arg and step.arg[1] or 0
  if step.State == State.DownloadServerResource and kib <= kSmall and Device.network == 1 then return step.CallBack() end
  local question = questions[step.State]
  self:Ask('launch_title_new', Text(question[1], size(kib)), question[2], step.CallBack)
end

function LaunchWindow:Progress(progress)
  local left, now = progress.TotalSize * (1 - progress.Progreess), self.clock
  self.bar.value = progress.Progreess
  if progress.Progreess == 0 or not self.since then self.since, self.leftThen, self.speed = now, left, nil end
  if now - self.since >= 1 then -- an average over seconds, so that the number can be read
    self.speed = (self.speed or 0) * 0.5 + (self.leftThen - left) / (now - self.since) * (self.speed and 0.5 or 1)
    self.since, self.leftThen = now, left
  end
  self.amount.text = self.speed and Text('launch_speed', size(left), size(self.speed)) or Text('launch_left', size(left))
end

function LaunchWindow:Fail(code)
  self.hasFetchedSongs = false -- the next try may start again, without the songs
  local why = failure(self.state, code)
  local title = updates[code] and 'launch_title_unreadable' or titlesOfFailures[why] or 'launch_title_fail'
  self:Ask(title, Text(why), 'launch_retry', self.retry)
end

function LaunchWindow:OfferToBeginAnew()
  self.retry = function() self:OnOpen {} end
  self:Fail(kError)
end

-- Offers to repair the files. Waits for the end of the update, since both work on the same lists and files.
function LaunchWindow:AskForRepair()
  self:Ask('launch_repair', Text 'launch_repair_ask', 'launch_repair', function() self.repairs = true end, true)
end

function LaunchWindow:CheckFiles()
  SelfUpdateManager.Instance:ChangeCurrentUpdateState(State.CheckLoacalResource, true, nil)
end

function LaunchWindow:Finish()
  if self.repairs then
    self.repairs = false
    Settings.SetInt('FIX_GAME_CLIENT', 1) -- makes the check read every file
    return self:CheckFiles()
  end
  if self.hasFetchedSongs then Settings.SetInt('SONGS_ARE_HERE', 1) end
  if Settings.GetInt('SONGS_ARE_HERE', 0) == 0 then -- the package has no songs: the first start fetches them
    self.hasFetchedSongs = true
    Common.ResourceManager.SetOptionalResourveLevel(kSongs)
    return self:CheckFiles()
  end
  self.bar.value = 1
  if Game.BuildSettings.SelectIp then return self:AskForServer() end
  StartSignIn()
end

-- Lets testers choose the server's address.
function LaunchWindow:AskForServer()
  local configs = ClientConfigs.Instance
  local function field(name) return self.window:Part('InputField', 'Server/Board/' .. name .. '/Input') end
  field('Address'):SetValue(configs.server_ips[1] or '')
  field('Port'):SetValue(tostring(configs.server_ports[1] or ''))
  self.window:Part('Button', 'Server/Board/Choose'):SetClick(function()
    local address, port = field('Address'):Value(), tonumber(field('Port'):Value()) or 0
    if address == '' or port < 1 or port > 65535 then return TopUI.Instance:ShowTip(Text 'launch_no_address', 1.5, nil) end
    configs.server_ips, configs.server_ports = { address }, { port }
    self.window:GetChild('Server'):SetActive(false)
    self.later = StartSignIn
  end)
  self.window:GetChild('Server'):SetActive(true)
end

-- Opens the sign-in, once everything is up to date.
function StartSignIn()
  local window = sdkhelper.Instance:Issdklogin() and 'SdkFirstWindow' or 'LoginWindow'
  assert(Qm.UIManager.OpenWindow(window, {}), 'the sign-in does not open')
end
