-- News for the player: from others, from the baby and from the town itself.

require 'Lua.social.page'

DynamicActivityWindow = class(WindowScript)

local kinds = {
  System = 'menu_events', CoupleApp = 'heart', Present = 'menu_present', Zan = 'heart', Flower = 'menu_present',
  Egg = 'menu_lucky', Photo = 'menu_friends', Video = 'menu_friends', Bless = 'heart', Friend_photo = 'menu_friends',
  Friend_video = 'menu_friends', BabyTask = 'menu_tasks', BabyAdopt = 'heart', BabyEvol = 'menu_events',
}
local atHome = { BabyTask = true, BabyAdopt = true, BabyEvol = true }
local types, icons, words, leadsHome = {}, {}, {}, {}
for kind, icon in pairs(kinds) do
  local type = Qm.MessageType['MessageType_' .. kind]
  types[#types + 1], icons[type], words[type], leadsHome[type] = type, icon, 'news_' .. kind, atHome[kind]
end

local function words_of(entry)
  if entry.content ~= '' then return entry.content end
  local thing = entry.itemcode ~= 0 and ItemCell.ThingOf(entry.itemcode).Name or ''
  return Text(words[entry.type], entry.nick, thing)
end

local function since(seconds)
  local minutes = (Client.Instance:ServerTime() - seconds) // 60
  if minutes < 1 then return Text 'news_now' end
  if minutes < 60 then return Text('news_minutes', minutes) end
  if minutes < 1440 then return Text('news_hours', minutes // 60) end
  return Text('news_days', minutes // 1440)
end

-- Shows where a present is: on the player's page, or in the mail if it is an item that somebody has bought for him.
-- For items newer than this client, the log of presents decides.
local function show_present(self, code)
  local isPresent = self.presents[code] or ItemDataManager.Instance:GetItem(code).Type == Qm.BIGTYPE.BIGTYPE_LIWU
  if not isPresent then return Qm.UIManager.OpenWindow 'Email' end
  PersonalDetail.curSelectType = PersonalTabs.presents
  SocialSystemMgr.Ins:GoLookPlayer(RoleManager.Instance:UID())
end

-- Opens what an entry is about. News from the town leads to the item that it names, or to the mail.
local function follow(self, entry)
  if leadsHome[entry.type] then
    Qm.UIManager.CloseWindow('DynamicActivityWindow', true)
    if CoupleHome.IsMarried() and not CoupleHouse.CurrentHouse then CoupleHouse.SendEnterCoupleHouse(true) end
    return
  end
  if entry.usersn == 0 and entry.type ~= Qm.MessageType.MessageType_System then return end
  Qm.UIManager.CloseWindow('DynamicActivityWindow', true)
  if TownNews.Follow(entry) then return end
  if entry.usersn == 0 then return Qm.UIManager.OpenWindow 'Email' end
  if entry.type == Qm.MessageType.MessageType_Present then return show_present(self, entry.itemcode) end
  SocialSystemMgr.Ins:GoLookPlayer(entry.usersn)
end

function DynamicActivityWindow:OnInit()
  self:Listen(MsgHandle.MH_DyMsg, MsgAction.MA_Refresh, function() self:Show() end)
  self.presents = {}
  self:Listen('CS_PacketItemPresentLogRes', function(log)
    for _, code in ipairs(log.itemcode) do self.presents[code] = true end
  end)
  self:On('Board/Close', function() Qm.UIManager.CloseWindow('DynamicActivityWindow', true) end)
  self.list = LongList(self.window:GetChild 'Board/News/View/board/element', self:Part('ScrollBar', 'Board/News/ScrollBar'))
end

function DynamicActivityWindow:OnDestroy() destroy(self.list) end

function DynamicActivityWindow:OnOpen()
  self.isNew, self.shown = {}, nil
  self:AskWhileOpen(function()
    DynamicActivityMgr.Instance:SendDynamicListReq()
    AskServer 'CS_PacketItemPresentLogReq'
  end)
  self:Show()
end

-- New rows keep their dot until the window closes; the server is notified at once.
function DynamicActivityWindow:Show()
  local news, latest, ids = self.isNew and DynamicActivityMgr.Instance:GetMsg(types) or {}, {}, {}
  for place, entry in ipairs(news) do ids[place] = entry.id end
  local all = table.concat(ids, ' ')
  if not self.isNew or self.shown == all then return end
  self.shown = all
  for _, entry in ipairs(news) do
    if not entry.readflag then
      self.isNew[entry.id] = true
      latest[entry.type] = math.max(latest[entry.type] or 0, entry.id)
    end
  end
  self.window:GetChild 'Board/Empty':SetActive(#news == 0)
  self.list:setData(#news, { function(cell)
    local entry = news[cell.slot + 1]
    local row = cell.root:Find 'Row'
    row:Part('Sprite', 'Icon').sprite = icons[entry.type]
    row:Part('Label', 'Text').text = words_of(entry)
    TimedText.Show(row:Part('Label', 'Since'), function() return since(entry.sec) end)
    Listener.Get(row:Find 'Back'):SetClick(function() follow(self, entry) end)
    row:Find 'New':SetActive(self.isNew[entry.id] == true)
  end })
  for type, id in pairs(latest) do DynamicActivityMgr.Instance:SendRedReq(type, id) end
end
