-- The personal page's tabs. A feature adds its own:
--
--   require 'Lua.social.page'
--   PersonalTabs.Add { type = 6, icon = 'sign_present', name = 'page_gifts', template = 'UI/social/GiftsTab',
--                      make = PersonalGift }
--
-- `type` orders the tabs, and PersonalDetail.curSelectType chooses one: 0 details, 2 badges, 4 couple, 5 guild, 6 gifts,
-- 7 photos, 8 videos, 9 claw machine, 10 wishes. The template lies in the middle of a page of 600 x 400. `make` gets its
-- copy when the tab is first opened, and returns a ChildWindow with SetData(record); or `feed` gives it the player's record.
-- `redraw` shows what has changed in the record meanwhile.

require 'Lua.social.profile'

PersonalTabs = { badges = 2, presents = 6 }

function PersonalTabs.Add(kind)
  table.insert(PersonalTabs, kind)
  table.sort(PersonalTabs, function(a, b) return a.type < b.type end)
end

PersonalTabs.Add { type = 0, icon = 'sign_info', name = 'page_about', template = 'UI/social/DetailsTab', make = PersonalDetail,
                   feed = function(tab, data) tab:ShowInfo(data) end, redraw = function(tab, data) tab:ShowInfo(data) end }
PersonalTabs.Add { type = PersonalTabs.presents, icon = 'sign_present', name = 'page_gifts', template = 'UI/social/GiftsTab',
                   make = PersonalGift, redraw = function(tab) tab:UpdateGifts() end }

local kFromBadgeHall = 3  -- second parameter that opens the badges
local kOpenIcon, kClosedIcon = Color(1, 0.96, 0.87, 1), Color(0.45, 0.26, 0.35, 1)

local function closeTab(self)
  local open = self.openTab
  self.openTab = nil
  if open then open.panel:Close() end
end

local function openTab(self, tab)
  if self.openTab == tab then return end
  closeTab(self)
  local kind = tab.kind
  for _, each in ipairs(self.tabs) do each.icon:SetColor(each == tab and kOpenIcon or kClosedIcon) end
  if not tab.panel then
    tab.panel = kind.make(PrefabManager.Load(kind.template, self:GetChild 'Mask/Page'))
  end
  if tab.player ~= self.m_Data then
    tab.player = self.m_Data
    if kind.feed then kind.feed(tab.panel, self.m_Data) else tab.panel:SetData(self.m_Data) end
  end
  self.openTab = tab
  tab.panel:Open()
  tab.toggle:SetValue(true)
end

local function writeTitle(self)
  local player = self.m_Data
  self:Part('Label', 'Mask/TopLeft/Title').text =
    Profile.IsOwn(player.ID) and Text 'page_own' or Text('page_of', player.Name)
end

local function showPlayer(self)
  local data, chosen = self.m_Data, self.tabs[1]
  writeTitle(self)
  for _, tab in ipairs(self.tabs) do
    if tab.kind.type == PersonalDetail.curSelectType then chosen = tab end
  end
  PersonalDetail.curSelectType = 0
  SocialSystemMgr.Ins:AddRecentlyUser(data)
  ShowWornBadges(self:GetChild 'Mask/Worn', data.ID)
  closeTab(self)
  openTab(self, chosen)
end

local function askAbout(player)
  if not Profile.IsOwn(player) then AskServer('CS_PacketUserinfoDetailReq', { targetsn = player }) end
end

-- Updates the page from a record: the page requests records regularly, and so does the square after changes.
local function follow(self, detail)
  local data, tab = self.m_Data, self.openTab
  if not tab or Profile.IsOwn(data.ID) or not detail.baseinfo or detail.baseinfo.usersn ~= data.ID then return end
  data:UpdateUserInfoDetail(detail)
  writeTitle(self)
  if tab.kind.redraw then tab.kind.redraw(tab.panel, data) end
  local menu, figure = Qm.UIManager.GetWindow 'SocialSystemMenu', Qm.UIManager.GetWindow 'RoleBoardWindow'
  if figure then figure:Follow(data) end
  if menu and menu.m_Data == data then menu:ShowInfo(menu.lastpersonalboard, data, menu.m_Return.active) end
end

function PersonalWindow:OnInit()
  self.tabs = {}
  FillRows(self:GetChild 'Mask/Tabs/Tab', PersonalTabs, function(node, kind, i)
    node.name = 'Tab' .. kind.type
    local tab = { kind = kind, toggle = node:GetComponent 'Toggle', icon = node:Part('Sprite', 'Icon') }
    tab.icon:SetSprite(kind.icon)
    node:Part('Label', 'Name').text = Text(kind.name)
    tab.toggle:SetChange(function() if tab.toggle.value and self.openTab then openTab(self, tab) end end)
    self.tabs[i] = tab
  end)
  self.ears = Ears()
  self.ears:Listen(MsgHandle.MH_SOCIAL, MsgAction.MA_ShowInfo, function()  -- the menu shows another player
    self.m_Data = Qm.UIManager.GetWindow 'SocialSystemMenu'.m_Data
    showPlayer(self)
  end)
  self.ears:Listen('CS_PacketUserinfoDetailRes', function(detail) follow(self, detail) end)
  -- Requests the record after a present or a block: only the server knows what has changed.
  self.ears:Listen('CS_PacketItemSendPresentRes', function(present)
    if present.res == 0 and present.targetsn == self.m_Data.ID then askAbout(present.targetsn) end
  end)
  self.ears:Listen('CS_PacketBlackListAddRes', function(block)
    if block.res == 0 and block.usersn == self.m_Data.ID then askAbout(block.usersn) end
  end)
  self.ears:Listen(MsgHandle.MH_Badge, MsgAction.MA_Badge, function() ShowWornBadges(self:GetChild 'Mask/Worn', self.m_Data.ID) end)
end

function PersonalWindow:OnOpen(pars)
  body(PersonalWindow, 'OnOpen')(self, pars)
  if pars and pars[2] == kFromBadgeHall then PersonalDetail.curSelectType = PersonalTabs.badges end
  showPlayer(self)
  AskWhileOpen.Often(self.Root, function() askAbout(self.m_Data.ID) end)
end

function PersonalWindow:OnClose()
  closeTab(self)
  for _, window in ipairs { 'PersonalBoardBuy', 'PersonalBoardSelect' } do Qm.UIManager.CloseWindow(window, true) end
  body(PersonalWindow, 'OnClose')(self)
end

function PersonalWindow:OnDestroy()
  self.ears:Stop()
  for _, tab in ipairs(self.tabs) do
    if tab.panel then tab.panel:Destroy() end
  end
end

function PersonalInformation:OnReturn() Qm.UIManager.ReturnOpenWindow() end
