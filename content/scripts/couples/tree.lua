-- Fills the panels beside the lovers' tree.

require 'Lua.couples.facts'

local function own() return LoversTreeMgr.Ins.coupleInfo end

-- The panel of the player's own couple

function CoupleInfoWindow:setUI()
  local couple = own()
  if not couple then return end
  ShowCouple(self:GetChild 'br', couple)
  for side, of in pairs { gong = 'male', shou = 'female' } do
    self:OnTap('br/SpriteGender' .. side .. '/Ring', function() SocialSystemMgr.Ins:GoLookPlayer(couple[of .. 'sn']) end)
  end
  self:ShowStatement(couple.notice)
  self:GetChild 'br/ButtonReq':SetActive(couple.couplestatus ~= Qm.COUPLE_STATUS.COUPLE_STATUS_MARRIAGE)
  self:setSendReqButtonTxt()
  self:setLetterNum()
  -- While the panel slides in, the couple is not shown yet: it follows when the panel has arrived.
  if not self:isbusy() and CoupleAvatar.getSelectCoupleId() ~= couple.coupleid then
    CoupleAvatar.selectCoupleId(couple.coupleid)
  end
end

-- Presents bring closeness when given: the button leads to the partner's page, and not to the shop.
function LoversTreeCloseLimitWindow:OnOpen(pars)
  body(LoversTreeCloseLimitWindow, 'OnOpen')(self, pars)
  self:OnTap('Mask/ButtonGive', function()
    self:OnCloseClick()
    SocialSystemMgr.Ins:GoLookPlayer(LoversTreeMgr.Ins:couplesn())
  end)
end

function CoupleInfoWindow:onSingleDogClick() Qm.UIManager.OpenWindow('SeparateWindow', {}) end

-- To write a love letter, the player first chooses a friend, or without friends a player nearby.
local kNearby, kTipSeconds = 3, 3
for window, step in pairs { [CoupleRankWindow] = 'onConfessionClick', [PersonalCouple] = 'OnSelfClickGaoBai' } do
  local openFriends = body(window, step)
  window[step] = function(self)
    if #SocialSystemMgr.Ins.friendList == 0 then SocialSystemMgr.Ins:SetPreOpenType(kNearby) end
    openFriends(self)
    TopUI.Instance:ShowTip(Text 'couple_choose', kTipSeconds, nil)
  end
end

function LoversTreeWindow:OnInit()
  body(LoversTreeWindow, 'OnInit')(self)
  self:OnTap('Container/BottomLeft/ButtonRank', function() Qm.UIManager.OpenWindow('LoversTreeRank', {}) end)
end

-- Updates the button to the wedding garden, which leads to a partner who is already there.
function LoversTreeMgr:onWeddingListRes(stream)
  body(LoversTreeMgr, 'onWeddingListRes')(self, stream)
  local couple = own()
  local isEngaged = couple and couple.couplestatus == Qm.COUPLE_STATUS.COUPLE_STATUS_WEDDING
  if self.windowisOpen and isEngaged then self:CheckCoupleState() end
end

-- Rows of the lists of blessings and of weddings

function BlessCell:update()
  local entry, row = self.extParam[1](self.slot), self.root
  local couple = entry.couple
  for side, of in pairs { gong = 'male', shou = 'female' } do
    RoleData.GetHeadIcon(couple[of .. 'sn'], row:Part('Image', 'userIcon' .. side .. '/icon'), couple[of .. 'icon'],
      couple[of .. 'url'], couple[of .. 'md5'])
    row:Part('Label', 'userIcon' .. side .. '/lv').text = tostring(couple[of .. 'level'])
  end
  row:Part('Label', 'Couple/LabelPlace').text = tostring(self.slot + 1)
  row:Part('Label', 'Couple/LabelName').text = couple.name
  row:Part('Label', 'Couple/LabelNum').text = Amounts.Short(entry.bless)
  row:Part('Label', 'Couple/LabelWho').text = couple.malenick .. ' & ' .. couple.femalenick
  self._select = row:Find 'select'
  Listener.Get(row):SetClick(function(go) self:onBgClick(go) end)
  self:setSelect()
end

function WeddingRoomCell:update()
  local wedding = self.extParam[1](self.slot)
  local isOn = wedding.startsec ~= 0 and Client.Instance:ServerTime() < wedding.startsec + WeddingGarden.Length()
  RoleData.GetHeadIcon(wedding.creatersn, self._gongicon, wedding.createricon, wedding.createrurl, wedding.createrurlmd5)
  RoleData.GetHeadIcon(wedding.couplesn, self._shouicon, wedding.coupleicon, wedding.coupleurl, wedding.coupleurlmd5)
  self._gongname.text, self._shouname.text = wedding.creaternick, wedding.couplenick
  self._gonglv.text, self._shoulv.text = tostring(wedding.createrlevel), tostring(wedding.couplelevel)
  self._num.text = wedding.curuser .. '/' .. wedding.maxuser
  self._btntitle.text = Text(isOn and 'couple_wedding_on' or 'couple_wedding_open')
  self._finishtag.node:SetActive(isOn)
  self:setSelect()
end

-- The wedding hall's couples

local kDay = 24 * 60 * 60
local function daysSince(time) return math.max(Client.Instance:ServerTime() - time, 0) // kDay end
function CoupleData:GetDurationDay() return daysSince(self.m_StartTime) end
function CoupleData:GetMarryDay() return daysSince(self.m_MarryTime) end
