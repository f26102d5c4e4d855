-- Lists the married couples, most blessed first, and leads to today's weddings.

local kAll, kFirstPage, kMostShown = 1, 1, 50

local function askFor(page) AskServer('CS_PacketBlessListReq', { page = page, type = kAll }) end

local function keepPartner(couple, of, gender)
  local data = RoleManager.Instance:GetRoleData(couple[of .. 'sn']) or RoleData()
  data.ID, data.Name, data.Gender, data.HeadIcon = couple[of .. 'sn'], couple[of .. 'nick'], gender, couple[of .. 'icon']
  RoleManager.Instance:AddRoleData(data)
end

local function keep(couple)
  keepPartner(couple, 'male', Gender.Boy)
  keepPartner(couple, 'female', Gender.Girl)
  local since = Client.Instance:ServerTime() - couple.couplesec
  CoupleDataManager.Instance:AddData(couple.coupleid, CoupleData {
    m_ID = couple.coupleid, m_Name = couple.name, m_Male = couple.malesn, m_Female = couple.femalesn,
    m_Intinacy = couple.closelevel, m_StartTime = since, m_MarryTime = since })
end

function WeddingHallWindow:OnOpen(pars)
  body(WeddingHallWindow, 'OnOpen')(self, pars)
  self:OnTap('Right/ButtonWeddings', function()
    LoversTreeMgr.Ins:SendWeddingRoomListReq()
    Qm.UIManager.OpenWindow('WeddingRoomList', {})
  end)
  AskWhileOpen.Now(self.Root, function() askFor(kFirstPage) end)
end

function WeddingRoomList:setUI()
  body(WeddingRoomList, 'setUI')(self)
  self:GetChild 'Mask/LabelTip':SetActive(not LoversTreeMgr.Ins:hasWeddingRoom())
end

function WeddingHallWindow:OnResponseFriendList(stream)
  if stream then
    local answer = Messages.Read('CS_PacketBlessListRes', stream)
    if answer.page == kFirstPage then self.married = {} end
    for _, entry in ipairs(answer.couplebless) do
      if entry.couple and entry.couple.couplestatus == Qm.COUPLE_STATUS.COUPLE_STATUS_MARRIAGE then
        keep(entry.couple)
        self.married[#self.married + 1] = entry.couple.coupleid
      end
    end
    self.m_CoupleList = self.married
    -- The server's pages also list unmarried couples, so one page may bring few married ones.
    if #answer.couplebless > 0 and #self.married < kMostShown then askFor(answer.page + 1) end
  end
  body(WeddingHallWindow, 'OnResponseFriendList')(self, nil)
end

function CoupleItem:SetData(data, selectItem)
  body(CoupleItem, 'SetData')(self, data, selectItem)
  for icon, partner in pairs { MaleIcon = self.m_Male, FemaleIcon = self.m_Female } do
    RoleData.GetHeadIcon(partner.ID, self:Part('Image', 'Background/' .. icon), partner.HeadIcon, '', '')
  end
end
