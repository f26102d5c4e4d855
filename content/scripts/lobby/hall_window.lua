-- The lobby: its widgets, and the time for which a Spotlight keeps the player's room on top.

GlobalConfig.Tune { TEAM_MODE_OPEN = 1, CARDIAC_MODE_OPEN = 1 }

local function bindList(self)
  self._scrollview = self:Part('ScrollView', 'Page/Scroll View')
  self._grid = self:Part('Grid', 'Page/Scroll View/Grid')
  self._roomInfoPfb = self:GetChild 'Page/Scroll View/Grid/RoomInfo'
  local function toggle(path, changed)
    local found = self:Part('Toggle', path)
    found:SetChange(function() changed(self) end)
    return found
  end
  local modes = {}
  for i = 0, 4 do modes[i + 1] = toggle('Left/Dancing/Mode' .. i, self.OnSelectToggleMode) end
  self._toggleModle = modes
  self._toggleWaiting = toggle('BottomLeft/Waiting/Toggle', self.OnSelectToggleWating)
  self._toggleKTV = toggle('Left/Singing/Karaoke', self.OnSelectKTVToggle)
  self._toggleAnchor = toggle('Left/Singing/Anchors', function()
    self:OnSelectAnchorToggle()
    -- These buttons are for numbered rooms, so they hide while the anchors' rooms are listed.
    for _, path in ipairs { 'BottomLeft/Waiting', 'BottomRight/Search', 'BottomRight/FastJoin' } do
      self:GetChild(path):SetActive(not self._toggleAnchor:Value())
    end
  end)
end

local function tellAboutSinging()
  Box.Tell(Text 'lobby_karaoke', Text('lobby_singing_help', Helper.GetGlobalConfig 'ANCHOR_STARS'))
end

local function bindButtons(self, dances)
  for path, step in pairs {
    ['TopLeft/Back'] = self.OnClickRetrun, ['TopRight/Menu'] = self.OnClickMenu,
    ['TopRight/Lessons'] = dances and self.OnClickDanceMovie or tellAboutSinging,
    ['Left/Singing/MyRoom'] = self.OnClickMyRoom,
    ['Page/Corner/Top'] = self.OnRoomTopClicked, ['BottomLeft/Players'] = self.OnClickPlayers,
    ['BottomRight/Search'] = self.OnClickSearch, ['BottomRight/FastJoin'] = self.OnClickFastJoin,
    ['BottomRight/Create'] = self.OnClickCreate,
    ['TopLeft/Channels'] = function() Qm.UIManager.OpenWindow('SelectChannelWindow', {}) end,
  } do self:OnTap(path, function() step(self) end) end
  -- Buttons to other halls are named after their windows.
  local ways = self:GetChild 'Left/Elsewhere'
  for i = 0, ways:ChildCount() - 1 do
    local window = ways:Child(i).name
    self:OnTap('Left/Elsewhere/' .. window, function() Qm.UIManager.OpenWindow(window, {}) end)
  end
end

local function secondsOnTop()
  local me = RoleManager.Instance:SelfData()
  return me.mRoomTopCode == 0 and 0 or math.max(0, me.mRoomTopTime - Client.Instance:ServerTime())
end

function HallWindow:OnOpen()
  local dances = self._roomkind == Qm.ROOMKIND.ROOMKIND_NORMAL
  bindList(self)
  bindButtons(self, dances)
  self:GetChild('Left/Dancing'):SetActive(dances)
  self:GetChild('Left/Singing'):SetActive(not dances)
  self._title, self._labChanel = self:Part('Label', 'TopLeft/Title'), self:Part('Label', 'TopLeft/Channel')
  self._title.text = Text(dances and 'lobby_title' or 'lobby_karaoke')
  self._FastJoin, self._myRoom = self:GetChild 'BottomRight/FastJoin', self:GetChild 'Left/Singing/MyRoom'
  self._myRoom:SetActive(RoleManager.Instance.mMyAnchorInfo ~= nil)
  self._taskRedDot = self:GetChild 'TopRight/Menu/RedDot'
  self._btnTop, self._btnTopSprite = self:Part('Button', 'Page/Corner/Top'), self:Part('Sprite', 'Page/Corner/Top')
  self._spriteTopTime = self:GetChild 'Page/Corner/TopTime'
  self._labelTopTime = self:Part('Label', 'Page/Corner/TopTime/Label')
  self:OnUpdate(0)
  self:StartUpdate()

  TopUI.Instance:Show { TopName.Riches, TopName.Tip }
  Qm.UIManager.OpenWindow('HallBackgroundWindow', { self._roomkind })
  Raise(MsgHandle.MH_MainCamera, MsgAction.MA_Hide, true)
  AskWhileOpen.EachDay(self.Root, function() self:OnReconnect {} end)
end

local kTopTimeStays = 3  -- seconds

function HallWindow:OnUpdate()
  if not RoleManager.Instance:SelfData() then return true end
  self._labChanel.text = RoleManager.Instance:ChannelName()
  self._taskRedDot:SetActive(RedDotManager.Instance:HasTaskReward())
  local seconds = secondsOnTop()
  self._btnTop.node:SetActive(seconds > 0)
  if not self._isShowTopTime then return false end
  self._labelTopTime.text = Text('lobby_on_top', Helper.CovertNumberToHHMMSS(seconds, true))
  if Time.Real() - self._topTimeShowTime > kTopTimeStays then
    self._isShowTopTime = false
    self._spriteTopTime:SetLocalScale(Vector3(0, 0, 0))
  end
  return false
end

HallBackgroundWindow = class(WindowScript)
