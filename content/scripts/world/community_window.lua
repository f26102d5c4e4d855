-- The main window of the town square.

CommunityWindow = class(WindowScript)

function CommunityWindow:OnInit()
  for _, window in ipairs { 'ShopWindow', 'BagWindow', 'TaskWindow', 'SocialSystemWindow', 'Email', 'PetWindow' } do
    self:On('BottomRight/' .. window, function() Qm.UIManager.OpenWindow(window, {}) end)
  end
  self:Listen(MsgHandle.MH_RoleInfo, MsgAction.MA_Refresh, function() self:ShowPlayer() end)
  self.mailDot = self.window:GetChild 'BottomRight/Email/Dot'
  self.friendsDot = self.window:GetChild 'BottomRight/SocialSystemWindow/Dot'
  self.taskDot, self.signDot = self.window:GetChild 'BottomRight/TaskWindow/Dot', self.window:GetChild 'TopRight/Today/Dot'
  self.luckyDot, self.eventsDot = self.window:GetChild 'TopRight/Lucky/Dot', self.window:GetChild 'TopRight/Events/Dot'
  self:Listen('CS_PacketSevenDayInfoRes', function(answer)
    SevenBatMgr.Instance:JudgeReward(answer)
  end)
  self:On('TopRight/Wishes', function() Qm.UIManager.OpenWindow('WishPoolWindow', {}) end)
  local drawer = self.window:GetChild 'Drawer'
  self:On('BottomRight/More', function() drawer:SetActive(true) end)
  self:On('Drawer', function() drawer:SetActive(false) end)
  for name, open in pairs {
    Challenge = Challenge.Ask,
    Badges = function() Qm.UIManager.OpenWindow('BadgeFactoryWindow', {}) end,
    Library = function() Qm.UIManager.OpenWindow('MuseumWindow', {}) end,
    Settings = function() Qm.UIManager.OpenWindow('SysSet', {}) end,
  } do
    self:On('Drawer/Plate/' .. name, function()
      drawer:SetActive(false)
      open()
    end)
  end
end

function CommunityWindow:OnOpen()
  TopUI.Instance:HideAll()
  TopUI.Instance:Show { TopName.Riches, TopName.Tip, TopName.HorseLamp, TopName.SuperHorn, TopName.MusicBox, TopName.Chat }
  self:ShowPlayer()
  self.window:GetChild('Drawer'):SetActive(false)
  self:AskEachDay(Events.Ask)
  self.window:StartUpdate()
end

function CommunityWindow:OnClose() TopUI.Instance:Hide { TopName.Chat } end

function CommunityWindow:ShowPlayer()
  local me = RoleManager.Instance:SelfData()
  if not me or not self.window:IsOpen() then return end
  self:Part('HeadPortrait', 'TopLeft'):CheckInformation()
  self:Part('Label', 'TopLeft/Level').text = tostring(me.Level)
end

-- True if a letter or a proposal awaits an answer.
local function isCourted()
  local couples = LoversTreeMgr.Ins
  local couple = couples.coupleInfo
  local isAsked = couple and couple.appmarriagesn ~= 0 and couple.appmarriagesn == couples:couplesn()
  return isAsked or #couples:coufessInfo() > 0
end

function CommunityWindow:OnUpdate()
  local dots, kind = RedDotManager.Instance, Qm.REDPOINT
  self.mailDot:SetActive(dots:IsRedDot(kind.REDPOINT_NOTE))
  self.friendsDot:SetActive(dots:IsRedDot(kind.REDPOINT_FRIENDPOINT) or dots:IsRedDot(kind.REDPOINT_INVITE))
  self.taskDot:SetActive(dots:HasTaskReward() or dots:IsRedDot(kind.REDPOINT_ACH))
  self.luckyDot:SetActive(dots:IsRedDot(kind.REDPOINT_LOTTERY))
  self.signDot:SetActive(dots:IsRedDot(kind.REDPOINT_SIGN))
  self.eventsDot:SetActive(Events.HaveReward())
  Signs.ShowDot('guild_house', dots:IsRedDot(kind.REDPOINT_GUILD))
  Signs.ShowDot('lovers_tree', isCourted())
  return not self.window:IsOpen()
end
