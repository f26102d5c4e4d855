-- The dialog that renames a baby, and the rows of babies' things.

local function showPrice(self)
  local baby = BabyManager.Instance:GetBaby(self.babyid)
  self.price = baby and baby.firstname and 0 or Helper.GetGlobalConfig 'BABY_RENAME_PRICE'
  self.tipsLab.text = self.price == 0 and Text 'baby_first_name' or Text('baby_other_name', self.price)
end

-- Updates the price: the partner may have used the free renaming.
function BabyModifyNameWindow:onModifyNameRes(stream)
  showPrice(self)
  body(BabyModifyNameWindow, 'onModifyNameRes')(self, stream)
end

function BabyModifyNameWindow:OnOpen(pars)
  local board = 'Mask/Board/'
  self.babyid = pars[1]
  local baby = BabyManager.Instance:GetBaby(self.babyid)
  self.tipsLab, self.babyNameInput = self:Part('Label', board .. 'lab_tips'), self:Part('InputField', board .. 'input_name')
  self.okBtn, self.cancelBtn = self:Part('Button', board .. 'Buttons/OK'), self:Part('Button', board .. 'Buttons/Cancel')
  self.babyNameInput:AddSubmit(function() self:onBtnOkClicked() end)
  self:OnTap(board .. 'Buttons/OK', function() self:onBtnOkClicked() end)
  self:OnTap(board .. 'Buttons/Cancel', function() self:onBtnCancelClicked() end)
  self:Part('Label', board .. 'Background/lab_title').text = Text 'baby_new_name'
  showPrice(self)
  self.babyNameInput:SetValue(baby and baby.name or '')
  self.shownName = self.babyNameInput:Value()
end

-- `data.Number` is the seconds left for clothes (-1: permanent), and a count for other items.
function BabyBagItem:SetData(data, onSelect, baby)
  local item = ItemDataManager.Instance:GetItem(data.ID)
  local isGarment = item.Type == Qm.BIGTYPE.BIGTYPE_BABY_AVATAR
  self._BagData, self._OnSelect, self.m_babyid, self._ItemData = data, onSelect, baby, item
  self._BabyAvatarData = isGarment and BabyManager.Instance:GetBabyAvatar(data.ID) or nil
  ItemPicture.Show(self.icon, item)
  Helper.SetCommomItemQuality(self.qualitySpr, item.Quality)
  self.name = self.node:Part('Label', 'Name')  -- `name` in a template names nodes
  self.name.text = item.Name
  self.leftTime.text = not isGarment and '×' .. data.Number or data.Number >= 0 and self:GetTimeText(data.Number) or ''
  self.EquipedLabel.text = ''
  self.select:SetActive(false)
  self.hasEquip:SetActive(false)
  self.male:SetActive(isGarment and item.Gender == Gender.Boy)
  self.femal:SetActive(isGarment and item.Gender == Gender.Girl)
  self.star:SetActive(isGarment and item.Value > 1)
  self.starlabel.text = tostring(item.Value)
  self:RefreshSelect(nil)
end
