-- The friends' window: friends, fans, players nearby, met, blocked or invited, and the search for a player.

require 'Lua.social.profile'

SocialSystemWindow = class(WindowScript)

local kPageOfPlayers, kLargestNumber = 50, 0x7fffffff
local kOnPad, kOnButton = Color(1, 0.96, 0.87, 1), Color(0.17, 0.07, 0.13, 1)
local states = Qm.USER_STATUS
local function relations() return SocialSystemMgr.Ins end

local function onlineFirst(list)
  local there, away = {}, {}
  for _, entry in ipairs(list) do table.insert(entry.status == states.USER_STATUS_OFFLINE and away or there, entry) end
  return table.move(away, 1, #away, #there + 1, there)
end

-- Pages by the numbers of SocialSystemMgr.PreOpenType. `more` requests a page of a list that the window keeps.
local pages = {
  { name = 'Friends', list = function() return onlineFirst(relations().friendList) end },
  { name = 'Fans', more = function(page) AskServer('CS_PacketFanInfoReq', { pageNo = page }) end },
  { name = 'Nearby', ask = function() Game.Instance:StartGetGPS() end,
    more = function(page) relations():SendNearByListReq(page) end },
  { name = 'Recent', list = function() return relations():RecentlyList() end,
    ask = function() relations():SendRecentlyUserStatusReq() end },
  { name = 'Blocked', list = function() return relations().blackList end },
  { name = 'Found', list = function(self) return self.found or {} end },
  { name = 'Invited', more = function(page) AskServer('CS_PacketInviteMaskListReq', { page = page }) end },
}
local kFans, kNearby, kBlocked, kFound, kInvited = 2, 3, 5, 6, 7

local actions = {
  whisper = { 'sign_comment', 'pad', 'PrivateChatPlayer' }, join = { 'sign_enter', 'button_lagoon', 'FollowHim' },
  follow = { 'sign_follow', 'button_sun', 'AddFriend' }, unblock = { 'sign_block', 'button_coral', 'SendDelBlackListtReq' },
}

local function actionFor(entry)
  if relations():IsBlack(entry.usersn) then return actions.unblock end
  if not relations():IsFriend(entry.usersn) then return actions.follow end
  return entry.status == states.USER_STATUS_INROOM and actions.join or actions.whisper
end

local function distanceTo(entry)
  if entry.xpos == 0 and entry.ypos == 0 then return nil end  -- place unknown
  local here = Vector2(relations():Posx(), relations():Posy())
  local metres = SocialSystemMgr.CalcDistanceByPos(here, Vector2(entry.xpos, entry.ypos))
  return Text('friends_distance', (metres < 10000 and '%.1f' or '%.0f'):format(metres / 1000))
end

local function stateOf(entry)
  if entry.status ~= states.USER_STATUS_INROOM then return relations():getStateDscByType(entry.status) end
  return entry.roomid > 0 and Text('friends_in_room', ('%03d'):format(entry.roomid)) or Text 'friends_in_a_room'
end

function SocialSystemWindow:Fill(card, entry)
  card:SetActive(entry ~= nil)
  if not entry then return end
  local usersn, isAway = entry.usersn, entry.status == states.USER_STATUS_OFFLINE
  ListRows.Name(card, tostring(usersn))
  card:GetComponent 'Sprite':SetSprite(isAway and 'row' or 'card')
  RoleData.GetHeadIcon(usersn, card:Part('Image', 'Icon'), entry.headicon, entry.headiconurl, entry.md5)
  card:Part('Label', 'Name').text, card:Part('Label', 'Level').text = entry.name, tostring(entry.level)
  card:Part('Label', 'State').text = self.page == kNearby and distanceTo(entry) or stateOf(entry)
  card:Part('Sprite', 'Light'):SetSprite(isAway and 'offline' or 'online')
  Profile.ShowGender(card:Part('Sprite', 'Gender'), entry.gender)
  card:Find 'Vip':SetActive(entry.viplevel > 0)
  Listener.Get(card):SetClick(function() relations():GoLookPlayer(usersn) end)

  local icon, sprite, action = table.unpack(actionFor(entry))
  local button = card:Part('Button', 'Act')
  ListRows.Name(button.node, action)
  button.node:SetActive(not Profile.IsOwn(usersn))
  button:SetLook(sprite)
  card:Part('Sprite', 'Act/Face/Icon'):SetSprite(icon)
  card:Part('Sprite', 'Act/Face/Icon'):SetColor(sprite == 'pad' and kOnPad or kOnButton)
  Listener.Get(button.node):SetClick(function()
    relations()[action](relations(), usersn)
    if self.page == kBlocked then ListRows.Rest(card) end
  end)
end

function SocialSystemWindow:Draw(keepsPlace)
  local page = pages[self.page]
  local entries = page.list and page.list(self) or self.entries
  self.drawn = entries
  self.list:Refill((#entries + 1) // 2, { function(cell)
    self:Fill(cell.root:Find 'Row/Left', entries[2 * cell.slot + 1])
    self:Fill(cell.root:Find 'Row/Right', entries[2 * cell.slot + 2])
  end }, keepsPlace or false)
  self.window:GetChild 'Page/Empty':SetActive(#entries == 0 and not self.awaited)
  self:Part('Label', 'Page/Empty/Label').text = Text('friends_no_' .. page.name)
  self:Part('Label', 'TopLeft/Note').text = Text('friends_counts', relations():myGod(), relations():myFans())
end

function SocialSystemWindow:AskForPage()
  local page = pages[self.page]
  if page.ask then page.ask(self) end
  if page.more then self:AskFor(0) end
end

function SocialSystemWindow:TurnTo(number)
  self.page, self.entries, self.awaited, self.nextPage, self.name = number, {}
  for each, other in ipairs(pages) do
    if each ~= kFound then self:Part('Toggle', 'Tabs/' .. other.name):SetSilently(each == number) end
  end
end

function SocialSystemWindow:Show(number)
  self.window.param = {}
  self:TurnTo(number)
  self:AskForPage()
  self:Draw()
end

function SocialSystemWindow:AskFor(number)
  self.awaited, self.nextPage = number, nil
  pages[self.page].more(number)
end

-- A reloaded list replaces the old one once it has as many pages as were shown.
function SocialSystemWindow:TakePage(page, number, entries, isShown)
  if self.page ~= page or self.awaited ~= number then return end
  if number == 0 then self.coming = {} end
  local seen = {}  -- changes meanwhile can move a player to the next page
  for _, entry in ipairs(self.coming) do seen[entry.usersn] = true end
  for _, entry in ipairs(entries) do
    if not seen[entry.usersn] and (not isShown or isShown(entry)) then table.insert(self.coming, entry) end
  end
  self.awaited, self.nextPage = nil, #entries >= kPageOfPlayers and number + 1 or nil
  if self.nextPage and #self.coming < #self.entries then return self:AskFor(self.nextPage) end
  self.entries = self.coming
  self:Draw(true)
end

function SocialSystemWindow:AddFound(list, name)
  local seen = {}
  for _, entry in ipairs(self.found) do seen[entry.usersn] = true end
  for _, entry in ipairs(list) do
    if not seen[entry.usersn] and NameSearch.Finds(entry.name, name) then table.insert(self.found, entry) end
    seen[entry.usersn] = true
  end
end

-- The server finds a player by number. A name is looked for in the lists at hand, and among all who are in the game.
function SocialSystemWindow:Find()
  local wanted = self:Part('InputField', 'Wanted'):Value():match '^%s*(.-)%s*$'
  if wanted == '' then return Hint 'friends_wanted' end
  local known = relations()
  self.found = {}
  for _, list in ipairs { self.entries, known.friendList, known.recentlyList, known.blackList } do
    self:AddFound(list, wanted)
  end
  self:Show(kFound)
  self.window.param = { kFound, self.found, wanted }  -- kept for when the window reopens
  local number = wanted:find '^%d+$' and math.tointeger(tonumber(wanted))
  self.wanted = number and number <= kLargestNumber and number or nil
  self.name, self.awaited = not self.wanted and wanted or nil, 0
  self:AskForFound()
  self:Draw()
end

function SocialSystemWindow:AskForFound()
  if self.wanted then return relations():SendSearchUserReq(self.wanted) end
  relations():SendNearByListReq(self.awaited)
end

function SocialSystemWindow:SearchPage(number, entries)
  if not self.name or self.awaited ~= number then return end
  self:AddFound(entries, self.name)
  self.awaited = #entries >= kPageOfPlayers and number + 1 or nil
  if self.awaited then self:AskForFound() end
  self:Draw(true)
end

-- Shows the player with a number. A refusal may answer an earlier search, so the right answer may still come.
function SocialSystemWindow:TakeFound(answer)
  if self.page ~= kFound or not self.wanted or answer.info and answer.info.usersn ~= self.wanted then return end
  self.awaited = nil
  if answer.info then
    self.found = { answer.info }
    self.window.param = { kFound, self.found, tostring(self.wanted) }
  end
  self:Draw()
end

-- Returns the page to open first, if the opener has set one.
local function takeWish()
  local number = relations():PreOpenType()
  relations():SetPreOpenType(0)
  return pages[number] and number ~= kFound and number
end

function SocialSystemWindow:Ask()
  relations():SendFriendListReq()
  relations():SendBlackFriendListReq()
  self:AskForPage()
  if self.page == kFound and self.awaited then self:AskForFound() end
end

function SocialSystemWindow:ShowDots()
  for path, point in pairs { ['Together/Dot'] = 'REDPOINT_FRIENDPOINT', ['Invite/Dot'] = 'REDPOINT_INVITE' } do
    self.window:GetChild(path):SetActive(RedDotManager.Instance:IsRedDot(Qm.REDPOINT[point]))
  end
end

function SocialSystemWindow:OnInit()
  self.list = LongList(self.window:GetChild 'Page/List/View/board/element', self:Part('ScrollBar', 'Page/List/ScrollBar'))
  self.list:KnowEntriesBy(function(i)
    local entry = self.drawn[i + 1]
    return entry and entry.usersn or 0
  end, 2)
  self.list.enterbottomdownEvent = function() if self.nextPage then self:AskFor(self.nextPage) end end
  for number, page in ipairs(pages) do
    if number ~= kFound then self:On('Tabs/' .. page.name, function() self:Show(number) end) end
  end
  self:On('TopLeft/Back', function() Qm.UIManager.ReturnOpenWindow() end)
  self:On('Together', function() Qm.UIManager.OpenWindow('FriendShipWindow', {}) end)
  self:On('Invite', function() Qm.UIManager.OpenWindow('ListNaiveBoyWindow', {}) end)
  self:On('Find', function() self:Find() end)
  self:Part('InputField', 'Wanted'):AddSubmit(function() self:Find() end)

  local function redraw()
    if self.page and not ListRows.Delays(self.window:GetChild 'Page/List', redraw) then self:Draw(true) end
  end
  self:Listen(MsgHandle.MH_SOCIAL, MsgAction.MA_Refresh, redraw)
  self:Listen(MsgHandle.MH_Invite, MsgAction.MA_RedDot, function() self:ShowDots() end)
  self:Listen('CS_PacketRedPointRes', function() self:ShowDots() end)
  self:Listen('CS_PacketGetUserStatusRes', redraw)
  self:Listen('CS_PacketNearbyListRes', function(answer, stream)
    relations():onNearByListRes(stream)
    self:SearchPage(answer.pageNo, answer.info)
    self:TakePage(kNearby, answer.pageNo, answer.info, function(entry) return not relations():IsBlack(entry.usersn) end)
  end)
  -- Asks for players nearby again when the phone knows its place, unless the player has scrolled the list on.
  function self.onFix() if self.page == kNearby and #self.entries <= kPageOfPlayers then self:AskFor(0) end end
  relations():AddPositionRefrashHandle(self.onFix)
  self:Listen('CS_PacketFanInfoRes', function(answer) self:TakePage(kFans, answer.pageNo, answer.info) end)
  self:Listen('CS_PacketInviteMaskListRes', function(answer) self:TakePage(kInvited, answer.page, answer.userinfo) end)
  self:Listen('CS_PacketSearchUserRes', function(answer) self:TakeFound(answer) end)
  self:Listen('CS_PacketFriendAddNoticeRes', function() relations():SendFriendListReq() end)
  self:Listen('CS_PacketFriendListRes', function(answer)  -- also sent when a fan leaves
    local before = self.fans
    self.fans = answer.myfan_cnt
    if before and before ~= self.fans and self.page == kFans then self:AskFor(0) end
  end)
end

function SocialSystemWindow:OnOpen(pars)
  TopUI.Instance:Show { TopName.Riches, TopName.Tip }
  self:ShowDots()
  local wish = takeWish()
  if wish then self.window.param = { wish } end
  local hasFound = not wish and pars and pars[1] == kFound
  if hasFound then
    self.found = pars[2]
    self:Part('InputField', 'Wanted'):SetValue(pars[3])
  end
  self:TurnTo(wish or hasFound and kFound or 1)
  self:AskWhileOpen(function() self:Ask() end)
  self:Draw()
end

function SocialSystemWindow:OnRefresh() self:Show(takeWish() or 1) end

function SocialSystemWindow:OnDestroy()
  relations():DelPositionRefrashHandle(self.onFix)
  destroy(self.list)
end
