-- What others did for the player: gifts, likes, wishes.

require 'Lua.social.page'

DynamicActivityWindow = class(WindowScript)

local kinds = {
  System = 'menu_events', CoupleApp = 'heart', Present = 'menu_present', Zan = 'heart', Flower = 'menu_present',
  Egg = 'menu_lucky', Photo = 'menu_friends', Video = 'menu_friends', Bless = 'heart', Friend_photo = 'menu_friends',
  Friend_video = 'menu_friends', BabyTask = 'menu_tasks', BabyAdopt = 'heart', BabyEvol = 'menu_events',
}
local types, icons, words = {}, {}, {}
for kind, icon in pairs(kinds) do
  local type = Qm.MessageType['MessageType_' .. kind]
  types[#types + 1], icons[type], words[type] = type, icon, 'news_' .. kind
end

local function words_of(entry)
  if entry.content ~= '' then return entry.content end
  local thing = entry.itemcode ~= 0 and ItemDataManager.Instance:GetItem(entry.itemcode).Name or ''
  return Text(words[entry.type], entry.nick, thing)
end

local function since(seconds)
  local minutes = (Client.Instance:ServerTime() - seconds) // 60
  if minutes < 1 then return Text 'news_now' end
  if minutes < 60 then return Text('news_minutes', minutes) end
  if minutes < 1440 then return Text('news_hours', minutes // 60) end
  return Text('news_days', minutes // 1440)
end

-- A present in itself stands on the player's own page; what was bought for him comes by mail.
local function show_present(code)
  if ItemDataManager.Instance:GetItem(code).Type ~= Qm.BIGTYPE.BIGTYPE_LIWU then return Qm.UIManager.OpenWindow 'Email' end
  PersonalDetail.curSelectType = PersonalTabs.presents
  SocialSystemMgr.Ins:GoLookPlayer(RoleManager.Instance:UID())
end

function DynamicActivityWindow:OnInit()
  self:On('Board/Close', function() Qm.UIManager.CloseWindow('DynamicActivityWindow', true) end)
  self.list = LongList(self.window:GetChild 'Board/News/View/board/element', self:Part('ScrollBar', 'Board/News/ScrollBar'))
end

function DynamicActivityWindow:OnDestroy() destroy(self.list) end

-- What is new keeps its dot until the window closes; the server hears of it at once.
function DynamicActivityWindow:OnOpen()
  local news, unread, latest = DynamicActivityMgr.Instance:GetMsg(types), {}, {}
  for i, entry in ipairs(news) do
    unread[i] = not entry.readflag
    if unread[i] then latest[entry.type] = math.max(latest[entry.type] or 0, entry.id) end
  end
  self.window:GetChild 'Board/Empty':SetActive(#news == 0)
  self.list:setData(#news, { function(cell)
    local entry = news[cell.slot + 1]
    local row = cell.root:Find 'Row'
    row:Part('Sprite', 'Icon').sprite = icons[entry.type]
    row:Part('Label', 'Text').text = words_of(entry)
    row:Part('Label', 'Since').text = since(entry.sec)
    Listener.Get(row:Find 'Back'):SetClick(function()
      if entry.usersn == 0 then return end
      Qm.UIManager.CloseWindow('DynamicActivityWindow', true)
      if entry.type == Qm.MessageType.MessageType_Present then return show_present(entry.itemcode) end
      SocialSystemMgr.Ins:GoLookPlayer(entry.usersn)
    end)
    row:Find 'New':SetActive(unread[cell.slot + 1])
  end })
  for type, id in pairs(latest) do DynamicActivityMgr.Instance:SendRedReq(type, id) end
end
