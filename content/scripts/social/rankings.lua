-- The rankings, with the first player, on a throne in some of them, and the rewards for places.

require 'Lua.social.profile'

RankingWindow = class(WindowScript)
RankRewardsWindow = class(WindowScript)

local types = Qm.RANK_TYPE

-- `prize` begins the names of a ranking's columns in the table of rewards. Features may add rankings.
Rankings = {
  { type = types.RANK_TYPE_POPULAR, name = 'popularity', prize = 'pop', throne = RankingType.Popularity,
    value = function(line) return Profile.Amount('Popularity', line.popularlevel, line.popularexp) end },
  { type = types.RANK_TYPE_CHARM, name = 'charm', prize = 'charm',
    value = function(line) return Profile.Amount('Charm', line.charmlevel, line.charmexp) end },
  { type = types.RANK_TYPE_CONSUME, name = 'riches', prize = 'consume', throne = RankingType.Riches,
    value = function(line) return Profile.Amount('Riches', line.consumelevel, line.consumeexp) end },
  { type = types.RANK_TYPE_LEVEL, name = 'level', prize = 'level', value = function(line) return tostring(line.level) end },
  { type = types.RANK_TYPE_DANCE, name = 'dancing', throne = RankingType.Dancing,
    value = function(line) return Profile.Grouped(line.classic) end },
  { type = types.RANK_TYPE_KSONG, name = 'singing', throne = RankingType.Karaoke,
    value = function(line) return Profile.Grouped(line.ksong) end },
  { type = types.RANK_TYPE_FRIEND, name = 'friendship', prize = 'friend',
    value = function(line) return Profile.Grouped(line.friendpoint) end },
}

function ThroneManager:Initialize()
  for _, row in pairs(DataManager.Instance._throneDatas:GetUnits()) do
    if not self:GetThrone(row.type) then self:addThrone(ThroneData(row.id, row.type, row.binding, row.action)) end
  end
end

function Profile.ShowStanding(row, line, value)
  local usersn = line.usersn
  Profile.ShowPlace(row:Part('Sprite', 'Medal'), row:Part('Label', 'Place'), line.rank)
  RoleData.GetHeadIcon(usersn, row:Part('Image', 'Icon'), line.icon, line.url, line.urlmd5)
  row:Part('Label', 'Name').text, row:Part('Label', 'Level').text = line.nick, Text('page_level', line.level)
  row:Part('Label', 'Value').text = value
  row:Find 'Vip':SetActive(line.viplevel > 0)
  Listener.Get(row):SetClick(function() SocialSystemMgr.Ins:GoLookPlayer(usersn) end)
end

local function unranked()
  local me = RoleManager.Instance:SelfData()
  return { rank = 0, usersn = me.ID, nick = me.Name, level = me.Level, viplevel = me.VIPLevel, icon = me.HeadIcon,
           url = me.HeadIconUrl, urlmd5 = me.HeadIconMd5 }
end

function RankingWindow:OnInit()
  ThroneManager.Instance:Initialize()
  self.list = LongList(self.window:GetChild 'Page/List/View/board/element', self:Part('ScrollBar', 'Page/List/ScrollBar'))
  self.list:KnowEntriesBy(function(i) return self.lines[i + 1].usersn end, 1)
  FillRows(self.window:GetChild 'Tabs/Tab', Rankings, function(tab, ranking)
    tab.name = ranking.name
    for _, path in ipairs { 'Off/Label', 'On/Label' } do
      tab:Part('Label', path).text = Text('ranking_' .. ranking.name)
    end
    self:On('Tabs/' .. ranking.name, function()
      self:TurnTo(ranking)
      self:Ask()
    end)
  end)
  self:On('TopLeft/Back', function() Qm.UIManager.ReturnOpenWindow() end)
  self:On('Page/Rewards', function() Qm.UIManager.OpenWindow('RankRewardsWindow', { self.ranking.prize }) end)
  self:Listen('CS_PacketRankInfoRes', function(answer)
    if answer.type == self.ranking.type then self:Draw(answer.rankinfo) end
  end)
  self:Listen('CS_PacketUserinfoDetailRes', function(detail) self:Enthrone(detail) end)
end

function RankingWindow:OnOpen()
  TopUI.Instance:Show { TopName.Riches, TopName.Tip }
  self:TurnTo(Rankings[1])
  self:AskWhileOpen(function() self:Ask() end)
end

function RankingWindow:OnClose() Qm.UIManager.CloseWindow('RoleBoardWindow', true) end

function RankingWindow:OnDestroy() destroy(self.list) end

function RankingWindow:TurnTo(ranking)
  self.ranking = ranking
  self:Part('Toggle', 'Tabs/' .. ranking.name):SetValue(true)
  self:Part('Label', 'TopLeft/Note').text = Text('ranking_' .. ranking.name .. '_about')
  self.window:GetChild 'Page/Rewards':SetActive(ranking.prize ~= nil)
  Qm.UIManager.CloseWindow('RoleBoardWindow', true)
  self:Draw()
end

function RankingWindow:Ask() AskServer('CS_PacketRankInfoReq', { type = self.ranking.type }) end

-- Draws the lines of a ranking. Without `all`, their answer is still awaited.
function RankingWindow:Draw(all)
  local lines, own, value = {}, nil, self.ranking.value
  for place, line in ipairs(all or {}) do
    if Profile.IsOwn(line.usersn) then own = line end
    if line.rank == place then lines[place] = line end
  end
  self.lines = lines
  self.list:Refill(#lines, { function(cell)
    local line = lines[cell.slot + 1]
    Profile.ShowStanding(cell.root:Find 'Row/Standing', line, value(line))
  end }, all ~= nil)
  Profile.ShowStanding(self.window:GetChild 'Page/Own', own or unranked(), own and value(own) or '')
  self.window:GetChild 'Page/Empty':SetActive(all ~= nil and #lines == 0)
  self.leader = lines[1] and lines[1].usersn
  self.window:GetChild 'Page/Stage/Leader':SetActive(self.leader ~= nil)
  if not self.leader then return end
  self:Part('Label', 'Page/Stage/Leader/Label').text = lines[1].nick
  AskServer('CS_PacketUserinfoDetailReq', { targetsn = self.leader })
end

function RankingWindow:Enthrone(detail)
  if not self.window:IsOpen() or not detail.baseinfo or detail.baseinfo.usersn ~= self.leader then return end
  self.leader = nil
  local data, throne = RoleData(), self.ranking.throne and ThroneManager.Instance:GetThrone(self.ranking.throne)
  data:UpdateUserInfoDetail(detail)
  data:SetMountID(0)
  data:SetBaozuoID(throne and throne.ID or 0)
  Profile.ShowFigure(self.window:GetChild 'Page/Stage', data)
end

-- The rewards

function RankRewardsWindow:OnOpen(pars)
  self:On('Board/Close', function() Qm.UIManager.CloseWindow('RankRewardsWindow', true) end)
  local manager, bands = RankingManager.Instance, {}
  local column = pars[1] .. (RoleManager.Instance:SelfData().Gender == Gender.Boy and '_male' or '_female')
  manager:GetRankList()
  for first in pairs(manager.mRankKeys) do
    local band = DataManager.Instance._rankInfoDatas:GetUnit(first, true)
    if band[column .. 'id'] ~= 0 then bands[#bands + 1] = band end
  end
  table.sort(bands, function(left, right) return left.rank1 < right.rank1 end)
  FillRows(self.window:GetChild 'Board/Bands/View/Grid/Band', bands, function(row, band)
    row:Part('Label', 'Places').text =
      Text(band.rank1 == band.rank2 and 'ranks_place' or 'ranks_places', band.rank1, band.rank2)
    ItemPicture.Show(row:Part('Image', 'Icon'), ItemCell.ThingOf(band[column .. 'id']))
    row:Part('Label', 'Count').text = Profile.Grouped(band[column .. 'cnt'])
  end)
end

