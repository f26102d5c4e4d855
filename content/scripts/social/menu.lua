-- The card beside the personal page, and its buttons.

require 'Lua.social.profile'

local kActions = {
  golook = 'OnGoLookButtonClick', addfriend = 'OnAddFriendButtonClick', privatechat = 'OnPrivateChatButtonClick',
  followit = 'OnFollowItButtonClick', blackit = 'OnBlackItButtonClick', unblackit = 'OnUnBlackItButtonClick',
  delfriend = 'OnDelFriendButtonClick', sendgifts = 'OnSendGiftsButtonClick', kissit = 'OnKissItButtonClick',
  bless = 'OnBlessButtonClick',
}
local kAnswers = {
  CS_PacketFriendAddRes = 'onAddFriendRes', CS_PacketFriendDelRes = 'onDelFriendRes',
  CS_PacketBlackListAddRes = 'onAddBlackListRes', CS_PacketBlackListDelRes = 'onDelBlackListRes',
  CS_PacketItemEquipRes = 'onEquipRes', CS_PacketItemSendPresentRes = 'onItemSendRes',
}
local kEvents = { MA_UserMenu = 'onUser', MA_SwitchPersonalBoard = 'OnSwitchPersonalBoard', MA_Refresh = 'onRefresh' }

-- Refreshes the open page: its player may have accepted a letter, or left a partner.
local function lookAgain(self)
  if self:IsOpen() and self.m_Data and not Profile.IsOwn(self.m_Data.ID) then SocialSystemMgr.Ins:GoLookPlayer(self.m_Data.ID) end
end

function SocialSystemMenu:OnInit()
  self.m_PersonalInfo, self.m_Return, self.m_SelectBoard = self:GetChild 'Card', self:GetChild 'Return', self:GetChild 'Boards'
  self.m_BtnSelectBoard = self.m_SelectBoard:GetComponent 'Button'
  self:OnTap('Return', function(go) self:OnReturnClick(go) end)
  self:OnTap('Boards', function() self:OnBtnSelectBoard() end)
  local buttons = {}
  for slot, action in pairs(kActions) do
    buttons[BtnSlot[slot]] = self:GetChild('Actions/' .. slot)
    self:OnTap('Actions/' .. slot, function(go) self[action](self, go) end)
  end
  self.m_btn = buttons

  self.ears, self.earlier = Ears(), {}
  for answer, handler in pairs(kAnswers) do
    self.ears:Listen(answer, function(_, stream) self[handler](self, stream) end)
  end
  for action, handler in pairs(kEvents) do
    self.ears:Listen(MsgHandle.MH_SOCIAL, MsgAction[action], function(pars) self[handler](self, pars) end)
  end
  self.KissItEffect = self:Part('EffectTarget', 'Card/Kiss')
  self.ears:Listen('CS_PacketCoupleConfessionRes', function(answer)  -- the player's love letter has been sent
    if answer.res == 0 and self:IsOpen() and not Profile.IsOwn(self.m_curusersn) then self:OnShowKissEffect { true } end
  end)
  self.ears:Listen('CS_PacketCoupleReplynRes', function(answer) if answer.accept then lookAgain(self) end end)
  self.ears:Listen('CS_PacketCoupleBreakRes', function() lookAgain(self) end)
  self.ears:Listen('CS_PacketChangeNickRes', function(answer)
    local shown = self.m_Data
    if answer.res ~= 0 or not shown or not Profile.IsOwn(shown.ID) then return end
    shown.Name = answer.newnick
    self:ShowInfo(self.lastpersonalboard, shown, self.m_Return.active)
  end)
end

function SocialSystemMenu:OnDestroy() self.ears:Stop() end

function SocialSystemMenu:onUser(pars)
  if #pars < 4 then return end
  self.m_uiparam = { pars[1], pars[2], pars[3], pars[4] }
  self.m_curmenulist, self.m_curusersn, self.m_curusername, self.m_coupleid = pars[1], pars[2], pars[3], pars[4]
  ListRows.Name(self:GetChild 'Actions', tostring(self.m_curusersn))  -- the next page may open under the finger
  local isOwn = Profile.IsOwn(self.m_curusersn)
  if isOwn then self:HideAllBtn() else self:handleMenuList() end
  self.m_SelectBoard:SetActive(isOwn)
  self:Part('Table', 'Actions'):Reposition()
end

function SocialSystemMenu:ShowInfo(board, data, showReturn)
  local before = self.m_Data
  if before and before.ID ~= data.ID then self.earlier[#self.earlier + 1] = before end
  if not before or before.ID ~= data.ID then self:OnShowKissEffect { false } end
  self.m_Data, self.lastpersonalboard = data, board
  self.m_PersonalInfo:SetActive(true)
  self.m_PersonalInfo:GetComponent 'Image':SetTexture(Common.ResourceLoader.Load(BoardPicture(board), 'Texture'))
  self.m_Return:SetActive(showReturn and #self.earlier > 0)
  self:Part('Label', 'Card/Plate/Line/Name').text = data.Name
  Profile.ShowGender(self:Part('Sprite', 'Card/Plate/Line/Gender'), data.Gender, true)
  self:GetChild 'Card/Plate/Line/Vip':SetActive(data.VIPLevel > 0)
  self:Part('Table', 'Card/Plate/Line'):Reposition()
  if before ~= data then Profile.ShowFigure(self.m_PersonalInfo, before and data) end  -- the page opened with an avatar
  local actions = SocialSystemMenu.personType
  if data.CoupleID ~= 0 or RoleManager.Instance:SelfData().CoupleID ~= 0 then
    actions = actions & ~(1 << BtnSlot.kissit)  -- only single players write love letters to each other
  end
  self:onUser { actions, data.ID, data.Name, data.CoupleID }
end

function SocialSystemMenu:HideInfo() self.m_PersonalInfo:SetActive(false) end

-- Returns to the player who was shown before.
function SocialSystemMenu:OnReturnClick()
  local data = table.remove(self.earlier)
  if not data then return end
  self:ShowInfo(data.PersonalBoardID, data, true)
  table.remove(self.earlier)  -- ShowInfo has added the player who was shown until now
  self.m_Return:SetActive(#self.earlier > 0)
  Raise(MsgHandle.MH_SOCIAL, MsgAction.MA_ShowInfo, true)
end
