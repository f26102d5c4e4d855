-- The results of a round: the player's own block and a row for everybody. Spectators see the block of the first place.

Results = { rows = {} }  -- rows of the open window, with their records

local kinds = Qm.ROOMKIND

local function findParts(window)
  local function node(path) return window:GetChild(path) end
  window._gamemodetip, window._grid = window:Part('Label', 'Mode'), window:Part('Grid', 'Rows')
  window._myResult, window._myAnimator = node 'SelfResult', window:Part('Animator', 'SelfResult')
  window._mybg, window._myratebg = node 'SelfResult/Back', node 'SelfResult/Rate'
  window._myRate, window._myIndex = window:Part('Sprite', 'SelfResult/Rate/Grade'), window:Part('Sprite', 'SelfResult/Rate/Index')
  window._myscoretitle, window._myScore = node 'SelfResult/Title', window:Part('Label', 'SelfResult/Score')
  window._selfgrid = window:Part('Grid', 'SelfResult/Rewards')
  window._starRoot, window._infoTexts = node 'SelfResult/Stars', node 'SelfResult/Info'
  window._SingInfos, window._singInfoAnim = node 'Applause', window:Part('Animator', 'Applause/anim')
  window._labelHot = window:Part('Label', 'Applause/anim/Hot/Label')
  window._labelGift = window:Part('Label', 'Applause/anim/Gifts/Label')
  window._labelLike = window:Part('Label', 'Applause/anim/Likes/Label')
  window._labelDislike = window:Part('Label', 'Applause/anim/Dislikes/Label')
  window._buttons, window._buttonWidget = node 'Buttons', window:Part('Widget', 'Buttons')
  window._buttonAnimator, window._tickDownLabel = window:Part('Animator', 'Buttons'), window:Part('Label', 'Buttons/Count')
  window._saveBtn, window._shareBtn = node 'Buttons/Save', node 'Buttons/Share'
end

local function recordOf(window, usersn)
  for number, record in ipairs(window._results) do
    local player = ResultItem.PlayerOf(record)
    if player and player.usersn == usersn then return record, MatchRanking.PlaceOf(window._results, number) end
  end
end

local function showRewards(window, record)
  for _, reward in ipairs {
    { 'Gold', record.base_gcash }, { 'Experience', record.base_exp }, { 'Gifts', #record.giftid },
    { 'Hearts', record.tili }, { 'Closeness', record.closeexp }, { 'Pet', record.petexp },
    { 'Baby', record.babyactivity },
  } do
    local cell, amount = window:GetChild('SelfResult/Spare/' .. reward[1]), reward[2]
    if amount ~= 0 then
      cell:Part('Label', 'Label').text = tostring(amount)
      window._selfgrid:AddChild(cell)
    end
  end
  window._selfgrid:Reposition()
  local moreLines = math.max(window._selfgrid.node:ChildCount() - 1, 0) // window._selfgrid.maxPerLine
  for _, below in ipairs { window._starRoot, window._infoTexts } do
    local place = below.localPosition
    below:SetLocalPosition(Vector3(place.x, place.y - moreLines * window._selfgrid.cellHeight, 0))
  end
end

local function showStars(window, record)
  for index = 0, 2 do
    local star = window._starRoot:Child(index)
    star:SetActive(record ~= nil and window._roomkind ~= kinds.ROOMKIND_KTV)
    star:Find('On'):SetActive(record ~= nil and record.star_desc >> index & 1 == 1)
    star:Part('Label', 'Label').text = Text('result_star_' .. index + 1)
  end
end

-- Returns a player's looks as the room, or the recording, has them.
function Results.LooksOf(usersn)
  local room = ShownRound.GetRoom()
  local role = room and room:GetRole(usersn)
  return role and role:Data() or RoleManager.Instance:GetRoleData(usersn)
end

function Results.ShowOwnBlock(window, isWinner)
  local record, place = window.own or window._results[1], window.ownPlace or 1
  showStars(window, record)
  window._myScore.text = tostring(record and record.score or 0)
  window._myRate:SetSprite(record and DanceResultWindow._rateName[record.rank_panding + 1] or '')
  window._myIndex:SetSprite(#window._results > 1 and DanceResultWindow._rankName[place] or '')
  if not record then return end
  if window.paid then showRewards(window, record) end
  local isGood = record.rank_panding >= Qm.RANK_PANDING.RANK_C
  local note = DanceMovieMgr.Instance.IsPlaying and 'lesson_film_no_gifts'
    or not window.own and isGood and 'result_watched' or window.paid and record.miss_heartgift and 'result_no_gift'
  window._infoTexts:Part('Label', 'Label').text = note and Text(note) or ''
  window._labelHot.text, window._labelGift.text = tostring(record.hot), tostring(record.gifts)
  window._labelLike.text, window._labelDislike.text = tostring(record.praise), tostring(record.negative)

  local player = ResultItem.PlayerOf(record)
  local looks = player and Results.LooksOf(player.usersn)
  local isGlad = isGood or isWinner(record, place) and record.score > 0
  if looks then window:Part('WindowFigure', 'Figure'):Show(looks, isGlad and 'win' or 'lose') end
end

-- Plays the window's animation. It hides the place, which belongs to the grade and appears with it.
function Results.Play(window)
  window._grid:StartRoutine(body(DanceResultWindow, 'animation')(window))
  window._myIndex.node:SetActive(true)
end

function DanceResultWindow:OnOpen(pars)
  local room, isReplay = ShownRound.GetRoom(), GameRecordManager.Instance:IsReplay()
  self._results, self._teammode = pars[1] or {}, pars[2] or 0
  self._roomkind = room and room.RoomInfo.roomkind or kinds.ROOMKIND_NORMAL
  if room and RoomKinds.Of(room).voice then self._roomkind = kinds.ROOMKIND_KTV end  -- anchors' songs have the same results
  self._btncloseclick, Results.rows = false, {}
  self.own, self.ownPlace = recordOf(self, ShownRound.Self())
  self.paid = self.own ~= nil and not isReplay  -- watching a recording earns nothing
  self._gifts, self._gaingcash = self.paid and self.own.giftid or {}, self.paid and self.own.base_gcash or 0
  self._selfhotgoals = self.own and self.own.score or 0  -- the library ranks recordings by it

  TopUI.Instance:HideAll()
  if SuperHorn.ins then SuperHorn.ins:SetisHide(true) end  -- a horn's text would cover the grade
  findParts(self)
  local isLesson = Room.CurrentRoom() and Room.CurrentRoom().isLesson -- lessons' stops cannot be played back
  local listened = not self.own and self._roomkind == kinds.ROOMKIND_KTV -- listeners have not sung, and save no song
  self._saveBtn:SetActive(not isReplay and not isLesson and not listened and GameRecordManager.Instance:CurRecorder() ~= nil)
  self._shareBtn:SetActive(not isReplay and self.own ~= nil)
  Listener.Get(self._saveBtn):SetClick(function(button) self:OnClickSave(button) end)
  Listener.Get(self._shareBtn):SetClick(function(button) self:OnClickShare(button) end)
  self:OnTap('Buttons/OK', function(button) self:OnClickOK(button) end)
  self:GetChild('Frame'):SetActive(DanceMovieMgr.Instance.IsPlaying)  -- the same frame as the tutorial's
  self:setGameModeTipLabel()
  self:UpdateUI()
end

-- Updates the levels in the rows: new ones come a moment after the results.
Ears():Listen(MsgHandle.MH_Room, MsgAction.MA_Refresh, function()
  for row, record in pairs(Results.rows) do
    local player = ResultItem.PlayerOf(record)
    if player then row._level.text = 'Lv.' .. player.level end
  end
end)

local close = body(DanceResultWindow, 'OnClose')
function DanceResultWindow:OnClose()
  Results.rows = {}
  close(self)
  if SuperHorn.ins then SuperHorn.ins:SetisHide(false) end
end

function DanceResultWindow:UpdateUI()
  self._itemPfb = self:GetChild 'RankItem'
  local rows = {}
  for number, record in ipairs(self._results) do
    if number <= #DanceResultWindow._rankName and ResultItem.PlayerOf(record) then
      local row = ResultItem(self._itemPfb:Copy(self._grid.node))
      row:SetInfo(record, MatchRanking.PlaceOf(self._results, number) - 1)
      Results.rows[row] = record
      rows[#rows + 1] = row
    end
  end
  self._items = rows
  self._grid:Reposition()
  Results.ShowOwnBlock(self, function(_, place) return place == 1 and #rows > 1 end)
  Results.Play(self)
end

function DanceResultWindow:OnClickShare()
  if sdkhelper.Instance:sdk() ~= 'taiguo' then return Screenshots.Take() end
  local pump = GameUpdater.Instance
  pump:StartRoutine(pump:ResultScreenSnapshot 'result.jpg')
end

function DanceResultWindow:OnClickOK()
  if self._btncloseclick then return end
  self._btncloseclick = true
  SoundController.Instance:PlayBackground(1, true, 0)
  local room = Room.CurrentRoom()
  if GameRecordManager.Instance:IsReplay() or not room then
    Qm.UIManager.OpenWindow('EmptyWindow', {})
    return ShownRound.EndPlayback(DanceResultWindow.ChangeSceneFinish)
  end
  if room.RoomInfo.mastersn == RoleManager.Instance:UID() then AskServer 'CS_PacketRoomMasterCloseReq' end
  GameRecordManager.Instance:SetRecorder(nil)
  room:BackToWaiting()
end
