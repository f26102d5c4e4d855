-- Fills the windows of a baby's growth and of the baby shop.

local kGrowth, kStates = 'Mask/BoardRight/layerGrowth/', 'Mask/TopLeft/'
local kOfABaby = { 'BoardLeft', 'BoardRight', 'TopLeft/BabyFeed', 'TopLeft/BabyHappy', 'TopLeft/BabyActivity' }
local kFull, kSlots, kBesideAName = 100, 3, -216

local function word(self, path, text) self:Part('Label', path).text = text end

local function bar(self, path, value, full, text)
  self:Part('ProgressBar', path):SetValue(value / full)
  word(self, path .. '/label', text or value .. '/' .. full)
end

local function charm(slot) return GlobalConfig.values['BABY_CHARM_' .. slot] end

-- Returns what `baby` needs for its next stage besides charms, each as { text, whether it is fulfilled }.
local function conditionsOf(baby, needs)
  local closeness = RoleManager.Instance:SelfData().CoupleLv
  return {
    { Text('baby_needs_level', needs.LEVELS), baby.level >= needs.LEVELS },
    { Text('baby_needs_closeness', needs.CLOSENESS), closeness >= needs.CLOSENESS },
  }
end

local function showNeeds(self, baby)
  local needs, isGrown = BabyStages[baby.evol], baby.evol >= #BabyStages
  self:GetChild(kGrowth .. 'condition'):SetActive(not isGrown)
  self:GetChild(kGrowth .. 'btn_Evolution'):SetActive(not isGrown)
  self:Part('Button', kGrowth .. 'btn_Evolution'):SetDisabledLook(not CanBabyGrow(baby))  -- a tap says why
  self:GetChild(kGrowth .. 'items/LabelMaxEvol'):SetActive(isGrown)
  local conditions = isGrown and {} or conditionsOf(baby, needs)
  for i = 1, #conditions do
    self:Part('MyUILabel', kGrowth .. 'condition/labelcondition' .. i).text = conditions[i][1]
    self:GetChild(kGrowth .. 'condition/mark' .. i .. '/On'):SetActive(conditions[i][2])
  end
  for slot = 1, kSlots do
    local path, count = kGrowth .. 'items/item' .. slot, not isGrown and needs['CHARM_' .. slot] or 0
    self:GetChild(path):SetActive(count > 0)
    if count > 0 then
      local item = ItemDataManager.Instance:GetItem(charm(slot))
      Helper.SetCommomItemQuality(self:Part('Sprite', path .. '/frame'), item.Quality)
      ItemPicture.Show(self:Part('Image', path .. '/tex_icon'), item)
      word(self, path .. '/Price', BabyManager.Instance:GetItemCount(item.ID) .. '/' .. count)
    end
  end
end

function BabyGrowthWindow:RefreshBabyInfo()
  local baby, couple = BabyManager.Instance:GetBaby(self.m_babyId), LoversTreeMgr.Ins.coupleInfo
  self:GetChild 'Mask/Empty':SetActive(not baby)
  if not baby then
    for _, part in ipairs(kOfABaby) do self:GetChild('Mask/' .. part):SetActive(false) end
    return
  end
  for name, value in pairs { BabyFeed = baby.feed, BabyHappy = baby.happy, BabyActivity = baby.activity } do
    bar(self, kStates .. name .. '/progressBar', value, kFull)
  end
  NameBabyOnShow(self, baby)
  word(self, kGrowth .. 'name/labelname', baby.name)
  local father = self:Part('Label', kGrowth .. 'parent/labelfather')
  local heart = self:GetChild(kGrowth .. 'parent/sprite')
  father.text = couple and couple.malenick or ''
  word(self, kGrowth .. 'parent/sprite/labelmother', couple and couple.femalenick or '')
  heart:SetLocalPosition(Vector3(father.width + kBesideAName, 0, 0))
  word(self, kGrowth .. 'level/labellevel', Text 'baby_level' .. baby.level)
  bar(self, kGrowth .. 'level/progressBar', baby.exp, GlobalConfig.values.BABY_LEVEL_EXP * baby.level)
  showNeeds(self, baby)
end

function BabyGrowthWindow:OnShowTips1() ItemCell.ShowTip(charm(1)) end
function BabyGrowthWindow:OnShowTips2() ItemCell.ShowTip(charm(2)) end
function BabyGrowthWindow:OnShowTips3() ItemCell.ShowTip(charm(3)) end

-- Updates the prices in the cells, which also say what the couple owns.
function BabyShopWindow:RefreshBabyInfo()
  self._labelShopTitle.text = Text 'baby_shop'
  for _, shown in ipairs(self.shopBaby.loopSrollView.itemsList) do ShowPriceOn(shown.itemObj:GetComponent 'ShopItemInfo') end
end
