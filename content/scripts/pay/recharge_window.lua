-- The recharge window: the player's VIP level, the pages of all levels, and the server's answers.

local kInformation, kProducts, kVip = 'Mask/Board/Information/', 'Mask/Board/RechargePanel/', 'Mask/Board/VipPanel/'
local kDay = 24 * 60 * 60

local function highest() return #VipManager.Ins:VipExp() end

local function copy(original, name)
  local node = PrefabManager.Instantiate(original, nil)
  node.name = name
  node:SetActive(true)
  return node
end

local function showProgress(self)
  local level, total = self.selfVipLevel, Vips.total
  local goal = VipManager.Ins:GetNextVipLvExp(level + 1)
  self:GetChild(kInformation .. 'Mark'):SetActive(level > 0)
  if level > 0 then self:Part('Sprite', kInformation .. 'Mark'):SetSprite('VIP' .. level) end
  self:Part('Label', kInformation .. 'lab_vip_level').text = level > 0 and '' or Text('vip_level', 0)
  self:Part('Label', kInformation .. 'lab_target').text =
    goal > 0 and Text('vip_more', math.max(goal - total, 0), level + 1) or Text 'vip_highest'
  self:Part('ProgressBar', kInformation .. 'bar_exp'):SetValue(goal > 0 and total / goal or 1)
  self:Part('Label', kInformation .. 'bar_exp/lab_exp').text = goal > 0 and total .. ' / ' .. goal or tostring(total)
end

local function showWhatIsDue(self)
  local vip, level = VipManager.Ins, self.selfVipLevel
  local present = level > 0 and not vip.HasGotVipDailyReward
  local due = present
  for each = 1, level do due = due or not vip:HasGotCurVipLvReward(each) end
  self:GetChild(kProducts .. 'btn_vip/RedDot'):SetActive(due)
  self:GetChild(kVip .. 'Present'):SetActive(present)
  self:GetChild('Mask/Board/TopLeft/FirstGift'):SetActive(Vips.IsFirstGiftDue())
  local taken, reached = vip:HasGotCurVipLvReward(self.currentDescLevel), self.currentDescLevel <= level
  self:GetChild(kVip .. 'spr_got'):SetActive(taken)
  self:GetChild(kVip .. 'btn_get'):SetActive(not taken)
  self.getBtn:SetDisabledLook(not reached)
  if not reached then self:Part('EffectTarget', kVip .. 'btn_get'):HideEffect() end
end

function RechargeWindow:setPanel(idx)
  body(RechargeWindow, 'setPanel')(self, idx)
  self:Part('Label', 'Mask/Board/TopLeft/Title').text = Text(idx == 1 and 'menu_top_up' or 'vip_title')
end

function RechargeWindow:setVipTables()
  if not self.dots then
    self.dots = {}
    for level, desc in ipairs(VipManager.Ins:VipDescList()) do
      local page, row = copy(self:GetChild(kVip .. 'vip_list/Twn/table_1'), 'page_' .. level), 0
      page:SetLocalPosition(Vector3((level - 1) * RechargeWindow.TABLE_DISTANCE, page.localPosition.y, 0))
      for line in desc:vipDesc():gmatch '[^\n]+' do
        VipWindowDescInfo(copy(page:Find 'VipDescItem', 'row_' .. row)):SetData(row, line)
        row = row + 1
      end
      page:GetComponent('Grid'):Reposition()
      self.dots[level] = copy(self:GetChild(kVip .. 'Dots/Dot'), 'dot_' .. level):GetComponent 'Sprite'
    end
    self:OnTap(kVip .. 'Present', function() Qm.UIManager.OpenWindow('VipWelfare', {}) end)
    self:OnTap('Mask/Board/TopLeft/FirstGift', function() Qm.UIManager.OpenWindow('FirstPaySurprise', {}) end)
    self:OnTap('Mask/Board/TopLeft/Offers', function() Qm.UIManager.OpenWindow('ChargeBrocastWindow', {}) end)
  end
  self:GetChild('Mask/Board/TopLeft/Offers'):SetActive(ClientConfigs.Instance.chargeAdUrl ~= '')
  self:GetChild(kVip .. 'vip_list/Twn'):SetLocalPosition(Vector3((1 - self.currentDescLevel) * RechargeWindow.TABLE_DISTANCE, 0, 0))
  showProgress(self)
  self:showVipDesc(self.currentDescLevel)
end

function RechargeWindow:showVipDesc(vipLevel)
  local vip = VipManager.Ins
  self:Part('Sprite', kVip .. 'VipLevel'):SetSprite('VIP' .. vipLevel)
  self:Part('Label', kVip .. 'VipLevel/lab_desc_level').text = vip:VipDescList()[vipLevel]:vipTitle()
  self:Part('Label', kVip .. 'VipLevel/Note').text =
    vipLevel == self.selfVipLevel and Text 'vip_yours' or Text('vip_from', vip:GetNextVipLvExp(vipLevel))
  for level, dot in ipairs(self.dots) do dot:SetSprite(level == vipLevel and 'pic_dian_1' or 'pic_dian_2') end
  self:showRewardItems(vip:VipRewardList()[vipLevel]:RewardId())
  showWhatIsDue(self)
end

function RechargeWindow:showRewardItems(giftId)
  local gift = ItemDataManager.Instance:GetItem(giftId)
  for i = #self.itemList + 1, #gift.SubItems do
    local entry = VipWindowItemInfo(copy(self:GetChild(kVip .. 'item_list/Grid/RewardItem'), 'reward_' .. i))
    entry.btn:SetClick(function() self:onRewardItemClicked() end)
    self.itemList:Add(entry)
  end
  for i, entry in ipairs(self.itemList) do
    entry.m_Root:SetActive(i <= #gift.SubItems)
    if i <= #gift.SubItems then entry:SetData(BagData { ID = gift.SubItems[i], Number = gift.SubItemNums[i] }) end
  end
  self:Part('Grid', kVip .. 'item_list/Grid'):Reposition()
end

function RechargeWindow:onBtnNextClicked()
  if self.currentDescLevel < highest() then self:TurnPage(1) end
end

function RechargeWindow:onRechargeInfoRes(ms)
  local answer = Messages.Read('CS_PacketRechargeInfoRes', ms)
  local products, bought = DataManager.Instance._rechargeDatas, {}
  for _, pid in ipairs(answer.pid) do
    bought[pid] = true
    if products:ContainsKey(pid) then
      self[products:GetUnit(pid).plantform > 1 and 'isLumoLocalRecharged' or 'isLumoRecharged'] = true
    end
  end
  RechargeWindowItemInfo.RechargeHis = answer.pid
  self:showRechargeItems(answer.pid)
  for _, card in ipairs(self.rechargeItemList) do  -- each month card has its own number of days left
    local left = ({ month1 = answer.monthcard, month2 = answer.monthcard2 })[card.Data.pid:sub(1, 6)]
    if left then
      RechargeWindow.monthCardDay, self.monthCardOverTime = (left + kDay - 1) // kDay, left == 0
      card:SetData(card.Data, bought[card.Data.pid] == true, self.monthCardOverTime)
    end
  end
  self.selfVipLevel = RoleManager.Instance:SelfData().VIPLevel
  showProgress(self)
  self:showVipDesc(self.currentDescLevel)
end

function RechargeWindow:onVipRewardGetRes(ms)
  local answer = Messages.Read('CS_PacketVipOnceRewardGetRes', ms)
  if answer.viplevel < 1 then return end  -- gifts below level 1 have their own windows
  if answer.res ~= 0 and VipManager.Ins:HasGotCurVipLvReward(answer.viplevel) then return end  -- a second tap
  if not Helper.CheckServerErrorCode(answer.res) then return end
  local gift = ItemDataManager.Instance:GetItem(VipManager.Ins:VipRewardList()[answer.viplevel]:RewardId())
  Qm.UIManager.OpenWindow('CommonRewardWindow', { gift.SubItems, gift.SubItemNums, gift.Name })
  PetManager.Instance:openPetResolve(gift.SubItems, gift.SubItemNums)
  showWhatIsDue(self)
end
