-- Fills the rows of the library, and takes the pages of its lists from the server.

require 'Lua.social.profile'

local kSinging, kBeforeModeNames = 8050, 380  -- numbers of texts
local kKaraoke, kHours = Qm.MEDIA_TYPE.MEDIA_KTV, 3600
local tabs = { [0] = 'setKSongCell', 'setDanceCell', 'setNewsCell', 'setMineCell', 'setSearchCell' }
local kMine, kSearch = 3, 4

-- The library's lists

-- Shows a change of the player's own recording, or a recording that a friend has just shared.
local function takeNews(self, info, mode)
  if mode == Qm.MEDIA_INFO_MODE.MEDIA_ME then
    for _, entry in ipairs(self:GetMyMediaInfoByMd5(info.md5)) do entry.media_info = info end
  else
    self:getFindTargetList(info.type, mode):AddNews(info)
    self.newsFriendList:AddNews(info)
  end
  self:RefreshInPlace()
end

function MuseumWindow:onMediaInfoRes(stream)
  local answer = Messages.Read('CS_PacketGetMediaInfoRes', stream)
  if answer.type < Qm.MEDIA_TYPE.MEDIA_VIDEO or not Helper.CheckServerErrorCode(answer.res) then return end
  if answer.pageNo == 0 then return answer.info[1] and takeNews(self, answer.info[1], answer.mode) end
  local own = self:getFindMineList(answer.type, answer.mode)
  if own then
    self:ClearUseLessMineData(answer.type)
    own:NewPageReach(self:ConverToMyMedia(answer.info), answer.pageNo)
    self:LoadLocalRecord(answer.type)
    if self.curTabState == kMine then self:RefreshInPlace() end
    return
  end
  local shared = self:getFindTargetList(answer.type, answer.mode)
  if not shared or shared == self.searchprab then return end
  shared:NewPageReach(answer.info, answer.pageNo)
  if self.curTabState ~= kMine and self.curTabState ~= kSearch then self:RefreshInPlace() end
end

function MuseumWindow:GetMineUplimit()
  local limit = Uplimit()
  limit.maxksong, limit.maxdance = Helper.GetGlobalConfig 'SHARED_SONGS_MAX', Helper.GetGlobalConfig 'SHARED_DANCES_MAX'
  for _, entry in ipairs(self.mineAllList:GetData()) do
    local kind = entry:type() == kKaraoke and 'curksong' or 'curdance'
    if entry.media_info then limit[kind] = limit[kind] + 1 end
  end
  return limit
end

-- The library's rows

local function dateOf(seconds)
  local isDate, date = pcall(os.date, '*t', tonumber(seconds) or 0)
  if not isDate then return '' end
  for days, name in pairs { [0] = 'library_today', 'library_yesterday' } do
    local day = os.date('*t', Client.Instance:ServerTime() - days * 24 * kHours)
    if day.year == date.year and day.yday == date.yday then return Text(name) end
  end
  local day = Text('page_date', date.day, Profile.Choices 'page_months'[date.month])
  return date.year == os.date('*t', Client.Instance:ServerTime()).year and day or day .. ' ' .. date.year
end

function ElementMuseumBase:setObject(node)
  body(ElementMuseumBase, 'setObject')(self, node)
  local row = node:Find 'Row'
  self.bg = node:Part('Sprite', 'Row')
  self.rankbgSprite1, self.rankLabel = row:Part('Sprite', 'Medal'), row:Part('Label', 'Place')
  self.headiconTexture, self.titleLabel = row:Part('Image', 'Portrait/Icon'), row:Part('Label', 'Song')
  self.nameLabel, self.statelongLabel = row:Part('Label', 'Name'), row:Part('Label', 'Date')
  self.HotNumLabel, self.bar = row:Part('Label', 'Right/Numbers/Points'), row:Part('ProgressBar', 'Progress')
  self.cover, self.flowers = row:Part('Image', 'Cover'), row:Part('Label', 'Right/Numbers/Opinions/Flowers')
  self.comments = row:Part('Label', 'Right/Numbers/Opinions/Comments')
  for field, button in pairs { playButton = 'Play', upButton = 'Manage/Up', downButton = 'Manage/Down',
                               delButton = 'Manage/Delete', shareButton = 'Share' } do
    self[field] = row:Part('Button', 'Right/' .. button)
  end
  Listener.Get(node):SetClick(function(pressed) self:OnBgClick(pressed) end)
  Listener.Get(node:Find 'Row/Right/Numbers/Opinions'):SetClick(function()
    Qm.UIManager.OpenWindow('CommentAndHotLogWindow', { self.ownId })
  end)
  Listener.Get(self.playButton.node):SetClick(function(pressed) self:OnPlayClick(pressed) end)
  Listener.Get(self.upButton.node):SetClick(function(pressed) self:OnUpClick(pressed) end)
  Listener.Get(self.downButton.node):SetClick(function(pressed) self:OnDownClick(pressed) end)
  Listener.Get(self.delButton.node):SetClick(function(pressed) self:OnDelClick(pressed) end)
  Listener.Get(self.shareButton.node):SetClick(function(pressed) self:OnShareClick(pressed) end)
end

-- Shows the place, song, points and cover of a recording, shared or the player's own.
local function show(cell, slot, song, type, points)
  Profile.ShowPlace(cell.rankbgSprite1, cell.rankLabel, slot + 1)
  cell.titleLabel.text = song ~= '' and song or Text 'library_unknown'
  cell.HotNumLabel.text = Profile.Grouped(points)
  cell.cover:SetTexture(SongCover.Of(MusicManager.Instance:GetMusicIdByTypeAndSongName(type, song)))
end

-- Shows the numbers of flowers and comments; on own recordings, a tap on them opens the comments.
local function showOpinions(cell, info)
  local opinions = cell.root:Find 'Row/Right/Numbers/Opinions'
  opinions:SetActive(info ~= nil)
  cell.root:Find 'Row/Right/Numbers/Here':SetActive(info == nil)
  if not info then return end
  cell.ownId = info.usersn == RoleManager.Instance:UID() and info.mediaid or nil
  opinions:GetComponent('BoxCollider'):SetEnabled(cell.ownId ~= nil)
  cell.flowers.text, cell.comments.text = tostring(info.flowers), tostring(info.comments)
end

local function showSecondLine(cell, name, rest)
  cell.nameLabel.text, cell.statelongLabel.text = name, rest
end

local function showShared(window, cell, slot)
  local info = window:GetMediaInfoBySlot(slot)
  show(cell, slot, info.name, info.type, info.goals)
  showOpinions(cell, info)
  showSecondLine(cell, info.nick, dateOf(info.date))
  RoleData.GetHeadIcon(info.usersn, cell.headiconTexture, info.headicon, info.head_url, info.head_md5)
  for path, shown in pairs { Portrait = true, ['Right/Numbers'] = true, ['Right/Manage'] = false, ['Right/Share'] = false,
                             Progress = false } do
    cell.root:Find('Row/' .. path):SetActive(shown)
  end
  cell.root:Find 'Row/Right/Numbers':SetLocalPosition(Vector3(0, 0, 0))
end

function MuseumWindow:UpdateCell(cell, slot) self[tabs[self.curTabState]](self, cell, slot) end
function MuseumWindow:setKSongCell(cell, slot) showShared(self, cell, slot) end
function MuseumWindow:setDanceCell(cell, slot) showShared(self, cell, slot) end
function MuseumWindow:setNewsCell(cell, slot) showShared(self, cell, slot) end
function MuseumWindow:setSearchCell(cell, slot) showShared(self, cell, slot) end

function MuseumWindow:setMineCell(cell, slot)
  local entry = self:GetMyMediaInfoBySlot(slot)
  local isSong, isShared, manages = entry:type() == kKaraoke, entry.media_info ~= nil, self.managerflag
  local isWatched = entry.localRecord and entry.localRecord.isWatched
  show(cell, slot, entry:upname(), entry:type(), entry:goals())
  cell.rankbgSprite1:SetSprite ''
  cell.rankLabel.text = tostring(slot + 1)
  showOpinions(cell, entry.media_info)
  showSecondLine(cell, Text(isSong and kSinging or kBeforeModeNames + entry:gamemode()), dateOf(entry:date()))
  for path, shown in pairs { Portrait = false, ['Right/Numbers'] = not manages, ['Right/Manage'] = manages,
                             ['Right/Manage/Up'] = not isShared and not isWatched, ['Right/Manage/Down'] = isShared,
                             ['Right/Share'] = isSong and not manages,
                             Progress = MuseumMgr.Instance:GetUpMediaFileInfo(entry:md5()) ~= nil } do
    cell.root:Find('Row/' .. path):SetActive(shown)
  end
  cell.root:Find 'Row/Right/Numbers':SetLocalPosition(Vector3(isSong and -68 or 0, 0, 0))
end

-- Shares a song as music, and a dance as a picture.
function MuseumWindow:OnSharekClick()
  local info = self:GetMediaInfoBySlot(self.curselidx)
  if info.type ~= kKaraoke then return Screenshots.Take() end
  AudioShareTool.getInstance():StartConver(MyMedia_Info { media_info = info }, function(_, url, page)
    Qm.UIManager.OpenWindow('SelectSharePlatform', { url, 1, page })
  end)
end

-- The share button of one edition takes a picture of the screen.
function ElementMuseumBase:OnShareClick(pressed)
  if sdkhelper.Instance:sdk() ~= 'taiguo' then return body(ElementMuseumBase, 'OnShareClick')(self, pressed) end
  TopUI.Instance:HideAll()
  Qm.UIManager.CloseWindow('PopupMenuWindow', true)
  local pump = GameUpdater.Instance
  pump:StartRoutine(pump:ScreenSnapshot 'test.jpg')
end
