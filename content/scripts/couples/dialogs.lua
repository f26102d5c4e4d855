-- The dialogs around the lovers' tree: blessings, rings, proposals and parting.

require 'Lua.social.profile'

local status = Qm.COUPLE_STATUS
local function love() return LoversTreeMgr.Ins end
local function say(text) TopUI.Instance:ShowTip(Helper.GetLanguage(text), 0.5, nil) end

local function dialog(name)
  local window = class(WindowScript)
  function window:Close() Qm.UIManager.CloseWindow(name, true) end
  function window:OnInit()
    self:On('Mask/ButtonClose', function() self:Close() end)
    if self.Begin then self:Begin() end
  end
  function window:Words() return ChatManager.Instance:ValidateText(self:Part('InputField', 'Mask/Input'):Value()) end
  function window:List()
    local list = TableView.ScrollList()
    list:Init(self:Part('ScrollView', 'Mask/List/View'), self:Part('Widget', 'Mask/List/View/board'),
      self:Part('Widget', 'Mask/List/View/board/element'), ChatUpdateHelper.GetInstance(self.window.Root))
    list:setProgressBar(self:Part('ScrollBar', 'Mask/List/ScrollBar'))
    return list
  end
  return window
end

-- Blessings

SendCoupleBlessWindow = dialog 'SendCoupleBlessWindow'
function SendCoupleBlessWindow:Begin()
  self:On('Mask/ButtonOK', function()
    if self.couple ~= 0 then People.Send('CS_PacketBlessReq', { coupleid = self.couple, content = self:Words() }) end
    self:Close()
  end)
end
function SendCoupleBlessWindow:OnOpen(pars)
  local price = pars[2]
  self.couple = pars[1]
  self:Part('Label', 'Mask/ButtonOK/LabelCost').text = tostring(price)
  AliCollection.Instance:Push('bless', function()
    AliCollection.consumeCoins(Helper.GetLanguage(2291), Helper.GetLanguage(31), price)
  end)
end

-- Rings: one is bought, then it is proposed with or, after the wedding, worn.

CoupleChangeRingWindow = dialog 'CoupleChangeRingWindow'
function CoupleChangeRingWindow:Begin()
  self.list = self:List()
  self:Listen('CS_PacketCoupleBuyRingRes', function(answer)
    if not Helper.CheckServerErrorCode(answer.res) then return end
    say(2318)
    self:Fill()
  end)
end
function CoupleChangeRingWindow:OnOpen(pars)
  self.onlyLooks = pars and pars[1] == 1
  self:Fill()
end

function CoupleChangeRingWindow:Use(ring)
  local couple = love().coupleInfo
  if couple.couplestatus == status.COUPLE_STATUS_MARRIAGE then
    People.Send('CS_PacketCoupleModifyReq', { name = couple.name, notice = couple.notice, ring = ring })
    return self:Close()
  end
  if self.onlyLooks then return say(9191) end
  Qm.UIManager.OpenWindow('CoupleProposeWindow', { ring })
end

local function buy(ring, entry)
  local money = Helper.GetLanguage(entry.CostType == CostType.Diamond and 32 or 31)
  Qm.UIManager.OpenWindow('MessageBoxWindow', { Profile.Text(2317, entry.Cost, money, ring.Name), function(yes)
    if yes then People.Send('CS_PacketCoupleBuyRingReq', { itemcode = ring.ID }) end
  end })
end

function CoupleChangeRingWindow:Fill()
  local couple, rings, place = love().coupleInfo, love():ringShopList(), self.list:GetProgress()
  if not couple then return end
  local owned = {}
  for _, ring in ipairs(couple.ringid) do owned[ring] = true end
  local isMarried = couple.couplestatus == status.COUPLE_STATUS_MARRIAGE
  self.list:setData(#rings, { function(cell)
    local ring, row = rings[cell.slot + 1], cell.root:Find 'Row'
    local function part(kind, path) return row:Find(path):GetComponent(kind) end
    local entry, isOwned = ShopDataManager.Instance:GetItemByItemId(ring.ID), owned[ring.ID] or false
    local isWorn = isMarried and couple.ringcode == ring.ID
    ItemPicture.Show(part('Image', 'Icon'), ring)
    part('Label', 'Name').text, part('Label', 'Tip').text = ring.Name, Profile.Text(2316, ring.Value)
    row:Find 'Price':SetActive(not isOwned)
    Goods.ShowPrice(row:Find 'Price', entry, 1)
    row:Find 'Buy':SetActive(not isOwned)
    row:Find 'Use':SetActive(isOwned and not isWorn)
    row:Find 'Worn':SetActive(isWorn)
    part('Label', 'Use/Face/Label').text = Helper.GetLanguage(isMarried and 'couple_use' or 2403)
    Listener.Get(row:Find 'Buy'):SetClick(function() buy(ring, entry) end)
    Listener.Get(row:Find 'Use'):SetClick(function() self:Use(ring.ID) end)
  end })
  self.list:SetProgress(place)
end

CoupleProposeWindow = dialog 'CoupleProposeWindow'
function CoupleProposeWindow:Begin()
  self:On('Mask/OKOne', function() self:sendCoupleReq(0) end)
  self:On('Mask/OKTwo', function() self:sendCoupleReq(1) end)
  self:Listen('CS_PacketCoupleMarriageRes', function(answer)
    local couple = love().coupleInfo
    if answer.res ~= 0 or not couple then return end
    couple.ringcode, couple.appmarriagesn = answer.itemcode, RoleManager.Instance:UID()
    self:Close()
    Qm.UIManager.CloseWindow('CoupleChangeRingWindow', true)
    ClientMsgDispatcher.Instance:Dispatch(MsgHandle.MH_LoversTree, MsgAction.MA_Show, { 2 })
  end)
end
function CoupleProposeWindow:sendCoupleReq(kind)
  People.Send('CS_PacketCoupleMarriageReq', { itemcode = self.ring, type = kind, content = self:Words() })
end
function CoupleProposeWindow:OnOpen(pars)
  self.ring = pars[1]
  self:Part('InputField', 'Mask/Input'):SetValue(Helper.GetLanguage(3065))
  self:Part('Label', 'Mask/OKTwo/LabelTip2').text = tostring(Helper.GetGlobalConfig 'SENIOR_MARRIAGE_COST')
end

CoupleProposeSelectWindow = dialog 'CoupleProposeSelectWindow'
function CoupleProposeSelectWindow:Begin()
  for button, accept in pairs { btn_ok = true, btn_no = false } do
    self:On('Mask/' .. button, function() People.Send('CS_PacketCoupleMarriageReplyReq', { accept = accept }) end)
  end
  self:Listen('CS_PacketCoupleMarriageReplyRes', function(answer) if answer.res == 0 then self:Close() end end)
end
function CoupleProposeSelectWindow:OnOpen(pars)
  local ring = ItemDataManager.Instance:GetItem(pars[1])
  ItemPicture.Show(self:Part('Image', 'Mask/Ring'), ring)
  self:Part('Label', 'Mask/Words').text = Profile.Text(2485, RoleManager.Instance:SelfData().Name)
  self:Part('Label', 'Mask/Blessings').text = Profile.Text(3072, ring.Value)
end

-- Parting

local function price() return ShopDataManager.Instance:GetItemByItemId(ItemID.CoupleDivorceCard).Cost end

SeparateWindow = dialog 'SeparateWindow'
function SeparateWindow:Begin()
  self:On('Mask/ButtonDiscuss', function() self:OnAgreementSeparate() end)
  self:On('Mask/ButtonForce', function() self:OnCoerceSeparate() end)
end
function SeparateWindow:OnAgreementSeparate()
  People.Send('CS_PacketCoupleSeprateReq', {})
  self:Close()
end
function SeparateWindow:OnCoerceSeparate()
  local hasCard = BagDataManager.Instance:CheckHasItem(ItemID.CoupleDivorceCard)
  if not hasCard and RoleManager.Instance:SelfData().Diamond < price() then
    return Qm.UIManager.OpenWindow('MessageBoxWindow', { Helper.GetLanguage(237) })
  end
  Qm.UIManager.OpenWindow('SeparateLetter', { true })
end
function SeparateWindow:OnOpen() self:Part('Label', 'Mask/Words').text = Profile.Text(2436, price()) end

SeparateLetter = dialog 'SeparateLetter'
function SeparateLetter:Begin()
  self:On('Mask/ButtonOK', function()
    People.Send('CS_PacketCoupleBreakReq', { title = '', content = self:Words() })
    self:Close()
  end)
end
function SeparateLetter:OnOpen()
  self:Part('Label', 'Mask/Words').text =
    Profile.Text(2438, BagDataManager.Instance:GetItemNum(ItemID.CoupleDivorceCard), price())
end
