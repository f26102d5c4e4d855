-- Other windows that offer diamonds: the square's button, the first payment's gift, the short price list, adverts.

local kProducts, kVip = 1, 2

local function openProducts() Qm.UIManager.OpenWindow('RechargeWindow', { kProducts }) end

function CommunityFunctionTR:OnCharge()
  if not Vips.IsFirstGiftDue() then return body(CommunityFunctionTR, 'OnCharge')(self) end
  Qm.UIManager.OpenWindow('FirstPaySurprise', {})
end

function CommunityFunctionTR:OnVIP() Qm.UIManager.OpenWindow('RechargeWindow', { kVip }) end

function FirstPaySurprise:setItems()
  if #self.rewardItems > 0 then return end
  FillRows(self:GetChild 'Mask/Board/Grid/RewardItem', PayManager.Ins:FirstPayRewardList(), function(node, reward, i)
    node.name = 'reward_' .. i
    local entry = FirstPayItemInfo(node)
    entry:SetData(BagData { ID = reward:RewardId(), Number = reward:Num() }, i - 1)
    entry.btn:SetClick(function() self:onRewardItemClicked() end)
    self.rewardItems:Add(entry)
    self.itemCodes:Add(reward:RewardId())
    self.itemCount:Add(reward:Num())
  end)
end

-- The short price list has some of the server's products, and no month cards; a level's id is the product's `order`.

local kMostLevels = 6
local products = {}

function Pay:OnInit()
  local manager, rows = PayManager.Ins, {}
  for pid, row in pairs(DataManager.Instance._rechargeDatas:GetUnits()) do
    if row.plantform < 2 and not pid:find '^month' then rows[#rows + 1] = row end
  end
  table.sort(rows, function(a, b) return a.order < b.order end)
  for _, levels in ipairs { manager:FirstPayLevelList(), manager:NormalPayLevelList() } do
    while #levels > 0 do levels:Remove(#levels) end
  end
  manager.IsFirstPay = Vips.total == 0
  for _, row in ipairs { table.unpack(rows, 1, kMostLevels) } do
    products[row.order] = row
    manager:AddNormalPayLevel(NormalPayLevel { m_iId = row.order, m_iRmb = row.rmb, m_iDiamondsNum = row.mcash })
    manager:AddFirstPayLevel(FirstPayLevel { m_iId = row.order, m_iRmb = row.rmb, m_iDiamondsNum = row.mcash,
                                             m_iTimes = row.ratio ~= 0 and 2 or 1 })
  end
  self:OnTap('Mask/All', openProducts)
end

function PayManager:RequestPay(payLevel)
  SecondTaps.Ignore()  -- a second tap would open the store again
  sdkhelper.Instance:Recharge(products[payLevel])
end

-- Adverts

function ChargeBrocastWindow:OnOpen()
  self.dotGrid = self:Part('Grid', 'Board/Dots')
  self:OnTap('Board/Close', function() self:OnClickClose() end)
  self:OnTap('Board/Goto', function(button) self:OnClickGoto(button) end)
  if #self.mDots > 0 then return end
  self:GetChild('Board/Empty'):SetActive(false)  -- until the list of adverts has come
  self.dotGrid:StartRoutine(self:LoadIcon())
end

local function add(original, parent)
  local node = PrefabManager.Instantiate(original, parent)
  node:SetActive(true)
  return node
end

function ChargeBrocastWindow:GetIcon(rsl)
  local pages = self:GetChild 'Board/View/Pages'
  for _, advert in ipairs(Advert.Read(rsl)) do
    self.index, self.date, self.image = advert.index, advert.date, advert.image
    self.imgUrl = advert:IsKept() and 'file://' .. advert.image or advert:Address()
    self.dotGrid:StartRoutine(self:LoadAsset(add(self:GetChild 'Board/Page', pages):GetComponent 'Image'))
    self.mDots:Add(add(self:GetChild 'Board/Dot', self:GetChild 'Board/Dots'):SiblingIndex())
  end
  self:GetChild('Board/Empty'):SetActive(#self.mDots == 0)
  self:GetChild('Board/Arrows'):SetActive(#self.mDots > 1)
  pages:GetComponent('Grid'):Reposition()
  pages:SetActive(true)
  self.dotGrid:Reposition()
  self:OnDotShow { 0 }
end

function ChargeBrocastWindow:OnClickGoto()
  self:OnClickClose()
  local shop = Qm.UIManager.GetWindow 'RechargeWindow'
  if shop and shop:IsOpen() then shop:setPanel(kProducts) else openProducts() end
end
