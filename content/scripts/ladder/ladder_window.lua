-- The ladder's window: the player's rung, the standings of two seasons, and the player's fights.

LadderWindow = class(WindowScript)

local WINS_TO_CHEER = 3
local lists = { Season = 'curladderinfo', LastSeason = 'lastladderinfo', Fights = 'ladderes' } -- by tab

function LadderWindow:OnInit()
  self.list = LongList(self.window:GetChild 'Page/List/View/board/element', self:Part('ScrollBar', 'Page/List/ScrollBar'))
  self.list:KnowEntriesBy(function(i)
    local entry = self.entries[i + 1]
    return self.tab == 'Fights' and entry.sec or entry.usersn
  end, 1)
  for tab in pairs(lists) do
    local toggle = self:Part('Toggle', 'Page/' .. tab)
    toggle:SetChange(function() if toggle.value then self:ShowList(tab) end end)
  end
  self:On('TopLeft/Back', function() Qm.UIManager.ReturnOpenWindow() end)
  self:On('Rewards', function() Qm.UIManager.OpenWindow('DanceGame1v1FightRankReward', {}) end)
  self:On('Rules', function() Box.Tell(Text 'ladder_title', Text 'ladder_rules') end)
  self:On('Find', LadderSearch.Begin)
  self:Listen('CS_PacketLadderInfoRes', function(info) self:Show(info) end)
  self:Listen('CS_PacketLadderPPRes', LadderSearch.Answer)
end

function LadderWindow:OnDestroy() destroy(self.list) end

function LadderWindow:OnOpen()
  TopUI.Instance:Show { TopName.Riches, TopName.Tip }
  self:ShowRung(0)
  self:ShowList 'Season'
  self:AskEachDay(function() LadderMgr.Instance:SendLadderInfoReq() end)
  self.fight = LadderFight.HandOutRewards()
end

function LadderWindow:OnClose() Qm.UIManager.CloseWindow('LadderOKMask', true) end

function LadderWindow:Show(info)
  self.info = info
  self:Part('Label', 'TopLeft/Note').text = Text('ladder_season', info.title, TimeLeft.ToKeep(info.sec))
  self:Part('Label', 'Mine/Plate/Place').text = info.myrank > 0 and tostring(info.myrank) or '-'
  self:Part('Button', 'Find'):SetIsEnabled(info.isopen)
  self:ShowRung(info.mypoint)
  if not info.isopen then self:Part('Label', 'Hours').text = Text 'ladder_closed' end
  self:ShowList(self.tab)
  if self.fight then self:CheerWins() end
  self.fight = nil
end

function LadderWindow:ShowRung(points)
  local rung = LadderMgr.Instance:GetLadderLevelInfoByExp(points)
  if not rung then return end
  local goal = rung.needpoint2 + 1
  local isTop = LadderMgr.Instance:GetLadderLevelInfoByExp(goal).level == rung.level
  self:Part('GameBadgeCell', 'Mine/Badge'):SetData(rung.level)
  self:Part('Label', 'Mine/Ribbon/Rung').text = rung.name
  self:Part('Label', 'Mine/Plate/Points').text = isTop and tostring(points) or points .. ' / ' .. goal
  local climbed = (points - rung.needpoint1) / (goal - rung.needpoint1)
  self:Part('ProgressBar', 'Mine/Plate/Bar').value = isTop and 1 or climbed
  self:Part('Label', 'Hours').text = Text('ladder_stakes', rung.pointincrease, rung.pointreduce)
end

-- Points won or lost in a fight: '-0' for a defeat without points to lose.
local function changeBy(fight, lostNothing)
  if fight.point ~= 0 then return (fight.point > 0 and '+' or '') .. fight.point end
  for _, time in ipairs(lostNothing) do
    if time == fight.sec then return '-0' end
  end
  return '±0'
end

-- Fills a row of the standings, or of the fights, which have no `place`.
local function fill(row, entry, usersn, place)
  Profile.ShowPlace(row:Part('Sprite', 'Medal'), row:Part('Label', 'Place'), place or 0)
  if not place then row:Part('Label', 'Place').text = '' end
  RoleData.GetHeadIcon(usersn, row:Part('Image', 'Icon'), entry.icon, entry.head_url, entry.head_md5)
  row:Part('Label', 'Name').text, row:Part('Label', 'Note').text = entry.nick, Text('ladder_level', entry.level)
  Listener.Get(row):SetClick(function() SocialSystemMgr.Ins:GoLookPlayer(usersn) end)
  row:Find('Vip'):SetActive(entry.viplevel > 0)
  row:Find('Badge'):SetActive(place ~= nil)
  if place then row:Part('GameBadgeCell', 'Badge'):SetExp(entry.point) end
  row:Part('Label', 'Points').text = tostring(entry.point)
end

function LadderWindow:ShowList(tab)
  local isSame = tab == self.tab
  local entries = self.info and self.info[lists[tab]] or {}
  self.tab, self.entries = tab, entries
  self.list:Refill(#entries, { function(cell)
    local entry, row = entries[cell.slot + 1], cell.root:Find 'Row/Standing'
    if tab ~= 'Fights' then return fill(row, entry, entry.usersn, cell.slot + 1) end
    fill(row, entry, entry.othersn)
    row:Part('Label', 'Points').text = changeBy(entry, self.info.lostnothing)
  end }, isSame)
  self.window:GetChild('Page/Empty'):SetActive(self.info ~= nil and #entries == 0)
  self:Part('Label', 'Page/Empty/Label').text = Text('ladder_no_' .. tab)

  local own, me = self.window:GetChild 'Page/Own', RoleManager.Instance:SelfData()
  own:SetActive(self.info ~= nil and tab ~= 'LastSeason')
  if not self.info then return end
  fill(own, { nick = me.Name, level = me.Level, viplevel = me.VIPLevel, point = self.info.mypoint, icon = me.HeadIcon,
              head_url = me.HeadIconUrl, head_md5 = me.HeadIconMd5 }, me.ID, self.info.myrank)
end

function LadderWindow:CheerWins()
  local wins = self.info.wins
  if wins < WINS_TO_CHEER then return end
  Qm.UIManager.OpenWindow('LadderCrazykillingAnim', {})
  Qm.UIManager.GetWindow('LadderCrazykillingAnim').Root:Part('Label', 'Cheer/Label').text = Text('ladder_streak', wins)
end
