-- The windows that join fragments into an item.

require 'Lua.items.own_things'

function FragmentItemTipWindow:OnOpen(pars)
  local fragment = ItemDataManager.Instance:GetItem(pars[1])
  local whole, owned = fragment.SubItems[1], BagDataManager.Instance:GetFragmentItemNum(fragment.ID)
  local board = self:GetChild 'Mask/Board'
  board:Part('Label', 'Background/Ribbon/Title').text, board:Part('Label', 'lab_tips').text = fragment.Name, fragment.Tip
  board:Part('Label', 'lab_count').text = owned .. ' / ' .. fragment.Value
  for path, code in pairs { ['Mask/Board/Fragment'] = fragment.ID, ['Mask/Board/Whole'] = whole } do
    ItemCell.Show(self:GetChild(path), code, 0)
    self:OnTap(path, function() ItemCell.ShowTip(code) end)
  end
  for _, path in ipairs { 'Mask', 'Mask/Board/Background/btn_close' } do
    self:OnTap(path, function() self:onBtnCloseClicked() end)
  end
  local make = self:Part('Button', 'Mask/Board/btn_make')
  make:SetIsEnabled(owned >= fragment.Value)
  self:OnTap('Mask/Board/btn_make', function()
    make:SetIsEnabled(false)
    AskServerOnce('CS_PacketFragExchangeReq', { itemcode = whole, fragments = fragment.Value })
    self:onBtnCloseClicked()
  end)
end

local findChildren = body(FragmentSynthesisWindow, 'OnOpen')

function FragmentSynthesisWindow:OnOpen(pars)
  findChildren(self, pars)
  self.item = ItemDataManager.Instance:GetItem(pars[1])
  self.tip1Lab.text = Text('fragment_made', self.item.Name)
  ItemPicture.Show(self.itemTex, self.item)
  Helper.SetCommomItemQuality(self.frame, self.item.Quality)
  self:OnTap('Mask/Board/RewardItem/Background/frame', function() self:onRewardItemClicked() end)
end

function OwnThings.ShowWhole(answer)
  if answer.res == Qm.ret_error_code.ERROR_SHOP_BUY_UNKNOWN then return Hint 'fragment_number' end
  if Helper.CheckServerErrorCode(answer.res) then Qm.UIManager.OpenWindow('FragmentSynthesisWindow', { answer.itemcode }) end
end
