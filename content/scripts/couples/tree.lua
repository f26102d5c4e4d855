-- The lovers' tree: one couple below it, and a panel beside it: all couples, the own one, or a proposal.

require 'Lua.couples.facts'

LoversTreeWindow = class(WindowScript)

local status = Qm.COUPLE_STATUS
local kAll, kOwn, kProposal = 0, 1, 2
local kPanels = { [kAll] = 'rank', [kOwn] = 'couple', [kProposal] = 'love' }
local kAllCouples, kFriends, kPage, kSlide, kSlideFrom = 1, 0, 10, 0.3, 500
local function love() return LoversTreeMgr.Ins end
local function own() return RoleManager.Instance:SelfData() end

function LoversTreeWindow:Panel(kind, path) return self:Part(kind, 'Container/BottomRight/Panel/' .. path) end

-- The couple below the tree; none for nobody.
function LoversTreeWindow:Select(couple)
  self.shown = couple
  if not couple then
    love():closeAvatar()
    love():CloseCoupleNameBoard()
    love():CloseCoupleLeftMenu()
    return
  end
  love():setAvatar(couple)
  love():OpenCoupleNameBoard(couple.coupleid, couple.name)
  love():OpenCoupleLeftMenu(couple.coupleid, couple.malesn)
end

function LoversTreeWindow:Show(panel)
  local couple = love().coupleInfo
  if panel ~= kAll and not couple then panel = kAll end
  local isNew = self.panel ~= panel
  self.panel = panel
  for each, name in pairs(kPanels) do
    local node = self.window:GetChild('Container/BottomRight/Panel/' .. name)
    node:SetActive(each == panel)
    if isNew and each == panel then
      node:SetLocalPosition(Vector3(kSlideFrom, 0, 0))
      Tween.Move(node, Vector3(0, 0, 0), kSlide)
    end
  end
  if panel == kAll then
    if isNew then self:ShowBoard(self.board or kAllCouples) end
  else
    if panel == kOwn then self:ShowOwn(couple) else self:ShowProposal(couple) end
    self:Select(couple)
  end
end

-- All couples, or those of friends, a page after the other.

function LoversTreeWindow:ShowBoard(board)
  self.board, self.couples, self.chosen = board, {}, nil
  self:Panel('Toggle', 'rank/Togglezhufu'):SetSilently(board == kAllCouples)
  self:Panel('Toggle', 'rank/Togglehaoyou'):SetSilently(board == kFriends)
  self:Select(nil)
  self:AskFor(1)
  self:DrawBoard()
end

function LoversTreeWindow:AskFor(page)
  self.awaited, self.next = page, nil
  People.Send('CS_PacketBlessListReq', { page = page, type = self.board })
end

function LoversTreeWindow:TakePage(answer)
  if answer.type ~= self.board or answer.page ~= self.awaited then return end
  for _, entry in ipairs(answer.couplebless) do table.insert(self.couples, entry) end
  self.awaited, self.next = nil, #answer.couplebless >= kPage and answer.page + 1 or nil
  if self.panel == kAll and not self.chosen and self.couples[1] then self:Choose(self.couples[1]) end
  self:DrawBoard(true)
end

function LoversTreeWindow:Choose(entry)
  self.chosen = entry.coupleid
  self:Select(entry.couple)
end

function LoversTreeWindow:DrawBoard(keepsPlace)
  local place = self.list:GetProgress()
  self.list:setData(#self.couples, { function(cell)
    local entry, row = self.couples[cell.slot + 1], cell.root:Find 'Row'
    local couple = entry.couple
    local function part(kind, path) return row:Find(path):GetComponent(kind) end
    part('Sprite', 'Back'):SetSprite(entry.coupleid == self.chosen and 'row_own' or 'row')
    part('Label', 'Place').text = tostring(cell.slot + 1)
    part('Label', 'Name').text, part('Label', 'Count').text = couple.name, Profile.Grouped(entry.bless)
    part('Label', 'Who').text = couple.malenick .. ' & ' .. couple.femalenick
    RoleData.GetHeadIcon(couple.malesn, part('Image', 'One'), couple.maleicon, couple.maleurl, couple.malemd5)
    RoleData.GetHeadIcon(couple.femalesn, part('Image', 'Other'), couple.femaleicon, couple.femaleurl, couple.femalemd5)
    Listener.Get(row:Find 'Back'):SetClick(function()
      self:Choose(entry)
      self:DrawBoard(true)
    end)
  end })
  if keepsPlace then self.list:SetProgress(place) end
  self.window:GetChild('Container/BottomRight/Panel/rank/Empty'):SetActive(#self.couples == 0 and not self.awaited)
end

-- The own couple.

local function proposalWords(couple)
  if couple.couplestatus == status.COUPLE_STATUS_WEDDING then return 2405 end
  return couple.appmarriagesn ~= 0 and couple.appmarriagesn == love():couplesn() and 2404 or 2403
end

function LoversTreeWindow:ShowOwn(couple)
  ShowCouple(self.window:GetChild 'Container/BottomRight/Panel/couple/Facts', couple)
  local input = self:Panel('InputField', 'couple/Notice')
  if not input:HasFocus() then input:SetValue(couple.notice) end
  self:Panel('Label', 'couple/Propose/Face/Label').text = Helper.GetLanguage(proposalWords(couple))
  self.window:GetChild 'Container/BottomRight/Panel/couple/Propose':SetActive(couple.couplestatus ~= status.COUPLE_STATUS_MARRIAGE)
end

function LoversTreeWindow:Propose()
  local couple = love().coupleInfo
  if not couple then return end
  local isOpen = couple.appmarriagesn ~= 0 or couple.couplestatus == status.COUPLE_STATUS_WEDDING
  if isOpen then return self:Show(kProposal) end
  if couple.closelevel < Helper.GetGlobalConfig 'MARRIAGE_LVL' then
    return Qm.UIManager.OpenWindow('LoversTreeCloseLimitWindow', {})
  end
  Qm.UIManager.OpenWindow('CoupleChangeRingWindow', { 0 })
end

function LoversTreeWindow:SaveNotice()
  local couple, words = love().coupleInfo, ChatManager.Instance:ValidateText(self:Panel('InputField', 'couple/Notice'):Value())
  if couple and words ~= couple.notice then
    People.Send('CS_PacketCoupleModifyReq', { name = couple.name, notice = words, ring = couple.ringcode })
  end
end

-- Between the proposal and the wedding.

function LoversTreeWindow:ShowProposal(couple)
  local engaged = couple.couplestatus == status.COUPLE_STATUS_WEDDING
  local isAsked = not engaged and couple.appmarriagesn == love():couplesn()
  self:Panel('Label', 'love/Words').text = engaged and Helper.GetLanguage 'couple_engaged' or
    isAsked and Profile.Text(2485, own().Name) or Helper.GetLanguage 'couple_waits'
  for _, button in ipairs { 'ButtonYes', 'ButtonNo' } do
    self.window:GetChild('Container/BottomRight/Panel/love/' .. button):SetActive(isAsked)
  end
  local ring = self.window:GetChild 'Container/BottomRight/Panel/love/Ring'
  ring:SetActive(couple.ringcode ~= 0)
  if couple.ringcode ~= 0 then ItemPicture.Show(ring:GetComponent 'Image', ItemDataManager.Instance:GetItem(couple.ringcode)) end
end

function LoversTreeWindow:ShowLetters()
  local count = #love():coufessInfo()
  for _, panel in ipairs { 'rank', 'couple' } do
    self:Panel('Label', panel .. '/ButtonLoveLetter/Face/Label').text =
      Helper.GetLanguage 'couple_letter_button' .. (count > 0 and '  ' .. count or '')
    self.window:GetChild('Container/BottomRight/Panel/' .. panel .. '/ButtonLoveLetter/Dot'):SetActive(count > 0)
  end
end

function LoversTreeWindow:onCoupleChange(pars)
  local tag = pars and pars[1]
  if tag == UITag.Confess then return self:ShowLetters() end
  if tag == UITag.Shou then return self:Show(kProposal) end
  if tag ~= nil and tag ~= UITag.ALL and tag ~= UITag.Modify then return end
  local couple = love().coupleInfo
  if self.awaitsOwn and couple then
    self.awaitsOwn = false
    return self:Show(self:First())
  end
  local isOver = couple and self.panel == kProposal and couple.appmarriagesn == 0 and couple.couplestatus == status.COUPLE_STATUS_LOVER
  if self.panel ~= kAll then self:Show(couple and (isOver and kOwn or self.panel) or kAll) end
end

function LoversTreeWindow:onSwitchPanel(pars) self:Show(pars[1] or kAll) end
function LoversTreeWindow:OnCloseClick() Qm.UIManager.ReturnOpenWindow() end

function LoversTreeWindow:SendCoupleReq()
  love():SendCoupleInfoReq()
  love():SendCoupleConfessListReq()
end

function LoversTreeWindow:First()
  local couple = love().coupleInfo
  if not couple then return kAll end
  return couple.couplestatus ~= status.COUPLE_STATUS_MARRIAGE and couple.ringcode ~= 0 and kProposal or kOwn
end

function LoversTreeWindow:OnInit()
  local panel = 'Container/BottomRight/Panel/'
  self.list = TableView.ScrollList()
  self.list:Init(self:Panel('ScrollView', 'rank/List/View'), self:Panel('Widget', 'rank/List/View/board'),
    self:Panel('Widget', 'rank/List/View/board/element'), ChatUpdateHelper.GetInstance(self.window.Root))
  self.list:setProgressBar(self:Panel('ScrollBar', 'rank/List/ScrollBar'))
  self.list.enterbottomdownEvent = function() if self.next then self:AskFor(self.next) end end
  self:On('Container/TopLeft/TitleArea/ButtonClose', function() self:OnCloseClick() end)
  self:On(panel .. 'rank/Togglezhufu', function() self:ShowBoard(kAllCouples) end)
  self:On(panel .. 'rank/Togglehaoyou', function() self:ShowBoard(kFriends) end)
  self:On(panel .. 'rank/Mine', function()
    if not love().coupleInfo then return TopUI.Instance:ShowTip(Helper.GetLanguage(2482), 0.5, nil) end
    self:Show(self:First())
  end)
  local function letters() Qm.UIManager.OpenWindow('MyRecvLoveLetter', {}) end
  self:On(panel .. 'rank/ButtonLoveLetter', letters)
  self:On(panel .. 'couple/ButtonLoveLetter', letters)
  self:On(panel .. 'couple/All', function() self:Show(kAll) end)
  self:On(panel .. 'couple/Propose', function() self:Propose() end)
  self:On(panel .. 'couple/Facts/Tip', function() Qm.UIManager.OpenWindow('LoversTreeCloseLimitWindow', { 1 }) end)
  self:On(panel .. 'couple/Facts/Ring', function() Qm.UIManager.OpenWindow('CoupleChangeRingWindow', { 1 }) end)
  self:On(panel .. 'couple/ButtonSeparate', function() Qm.UIManager.OpenWindow('SeparateWindow', {}) end)
  self:Panel('InputField', 'couple/Notice'):AddSubmit(function() self:SaveNotice() end)
  self:On(panel .. 'love/Back', function() self:Show(kOwn) end)
  for button, accept in pairs { ButtonYes = true, ButtonNo = false } do
    self:On(panel .. 'love/' .. button, function() People.Send('CS_PacketCoupleMarriageReplyReq', { accept = accept }) end)
  end
  self:Listen(MsgHandle.MH_LoversTree, MsgAction.MA_CoupleChange, function(pars) self:onCoupleChange(pars) end)
  self:Listen(MsgHandle.MH_LoversTree, MsgAction.MA_Show, function(pars) self:onSwitchPanel(pars) end)
  self:Listen('CS_PacketBlessListRes', function(answer) self:TakePage(answer) end)
  self:Listen('CS_PacketBlessRes', function(answer)
    if answer.res ~= 0 then return end
    for _, entry in ipairs(self.couples or {}) do
      if entry.coupleid == answer.coupleid then entry.bless = entry.bless + Helper.GetGlobalConfig 'BLESS_GOT' end
    end
    if self.panel == kAll then self:DrawBoard(true) end
  end)
  love():EnterWindow()
end

function LoversTreeWindow:OnOpen(pars)
  TopUI.Instance:Show { TopName.Riches, TopName.Tip }
  ClientMsgDispatcher.Instance:Dispatch(MsgHandle.MH_MainCamera, MsgAction.MA_Hide, { true })
  self:SendCoupleReq()
  self.panel, self.awaitsOwn = nil, own().CoupleID ~= 0 and not love().coupleInfo
  self:ShowLetters()
  self:Show(pars and pars[1] == UITag.Shou and kProposal or self:First())
end

function LoversTreeWindow:OnClose()
  self:Select(nil)
  ClientMsgDispatcher.Instance:Dispatch(MsgHandle.MH_MainCamera, MsgAction.MA_Hide, { false })
end

function LoversTreeWindow:OnDestroy() love():LeaveWindow() end

-- Around the couple: its name, and what can be done.

CoupleNameWindow = class(WindowScript)

function CoupleNameWindow:OnInit()
  self:On('Plate', function() if self.isOwn then Qm.UIManager.OpenWindow('CoupleModiyNameWindow', {}) end end)
  self:Listen(MsgHandle.MH_LoversTree, MsgAction.MA_CoupleChange, function(pars)
    local tag, couple = pars and pars[1], love().coupleInfo
    if self.isOwn and couple and (tag == nil or tag == UITag.Modify) then self:Part('Label', 'Plate/Name').text = couple.name end
  end)
end

function CoupleNameWindow:OnOpen(pars)
  self.isOwn = pars[1] == 0 or pars[1] == own().CoupleID
  self:Part('Label', 'Plate/Name').text = pars[2]
  self.window:GetChild 'Plate/Pencil':SetActive(self.isOwn)
end

LoversTreeLeftMenu = class(WindowScript)

function LoversTreeLeftMenu:OnInit()
  local steps = { Visit = 'onFollowClick', Look = 'onGoLookClick', Bless = 'onBlessClick', Blessed = 'onBlessListClick',
                  Help = 'OnMarryHelpClick' }
  for button, step in pairs(steps) do self:On('Buttons/' .. button, function() self[step](self) end) end
end
function LoversTreeLeftMenu:onFollowClick() love():EnterRoom(love():couplesn()) end
function LoversTreeLeftMenu:onGoLookClick()
  PersonalDetail.curSelectType = 4
  SocialSystemMgr.Ins:GoLookPlayer(self.usersn)
end
function LoversTreeLeftMenu:onBlessClick() love():SendCoupleBless(self.couple) end
function LoversTreeLeftMenu:onBlessListClick() Qm.UIManager.OpenWindow('BlessListViewWindow', {}) end
function LoversTreeLeftMenu:OnMarryHelpClick() Qm.UIManager.OpenWindow('MarryHelpWindow', {}) end

function LoversTreeLeftMenu:OnOpen(pars)
  self.couple, self.usersn = pars[1], pars[2]
  local isOwn = self.couple == own().CoupleID
  for name, isShown in pairs { Visit = isOwn, Look = not isOwn, Bless = not isOwn, Blessed = isOwn } do
    self.window:GetChild('Buttons/' .. name):SetActive(isShown)
  end
  self:Part('Grid', 'Buttons'):Reposition()
end
