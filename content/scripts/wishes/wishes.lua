-- The windows in which players make a wish, or fulfil another player's.

require 'Lua.core.global_config'
require 'Lua.social.page'

local kStockWish, kStockWishes, kNoVoiceDuringSongs = 2190, 3, 2297

GlobalConfig.Add { WISH_COST_COIN = 50, WISH_TOP_COST = 5 }  -- gold; diamonds for a place at the top
GlobalConfig.Tune {
  WISH_LAST_TIME = 86399, WISH_CD = 86399,  -- seconds in the pool; until the next, unless fulfilled
  WISH_BUY_NEED_LEVEL = 1,
}

PersonalTabs.Add { type = 10, icon = 'sign_wish', name = 'wish_menu', template = 'UI/wishes/WishesTab', make = PersonalWish }

-- Another player's wish

function WishListWindow:InitElement()
  local wish = self.WishDetail
  local mask = self:GetChild 'Mask'
  self.head, self.labLv = mask:Part('Image', 'IconBg/Texture'), mask:Part('Label', 'IconBg/Label_dengji')
  self.labMsg = mask:Part('Label', 'Message')
  self.labGold, self.labGerm = mask:Part('Label', 'Gold/labCost'), mask:Part('Label', 'Gems/labCost')
  self.btnOk, self.btnLook, self.btnClose = mask:Part('Button', 'Pay'), mask:Part('Button', 'Look'), mask:Part('Button', 'Close')
  RoleData.GetHeadIcon(wish.usersn, self.head, wish.icon, wish.url, wish.md5)
  self.labLv.text = 'Lv.' .. wish.level
  mask:Part('Label', 'Name').text = wish.nick
  local isSpoken = SingleSoundRecord.IsVoice(wish.title)
  self:GetChild('Mask/Message'):SetActive(not isSpoken)
  self:GetChild('Mask/Voice'):SetActive(isSpoken)
  self.soundrecord = mask:Part('SingleSoundRecord', 'Voice')
  if isSpoken then self.soundrecord:SetContent(wish.title, 0) end
  local stock = Text(kStockWish + wish.id % kStockWishes)  -- the same text as in the pool
  self.labMsg.text = wish.title ~= '' and Helper.ValidateText(wish.title, false) or stock
  self.btnOk:SetClick(function() self:OnPay() end)
  self.btnLook:SetClick(function() self:OnLookUserInfo() end)
  self.btnClose:SetClick(function() self:OnReturn() end)
  self:UpdateUI()
end

function WishListWindow:CaculateCost()
  local goods, gold, diamonds = self.WishDetail.shopbatch, 0, 0
  for i, id in ipairs(goods.shopid) do
    local entry = ShopDataManager.Instance:GetItem(id)
    local cost = entry.Cost * goods.buycnt[i]
    if entry.CostType == CostType.Diamond then diamonds = diamonds + cost else gold = gold + cost end
  end
  self.needGoldNum, self.needGermNum = gold, diamonds
  local areSold = Prices.OfferToPay(self.btnOk.node, goods.shopid)
  self.labGold.text, self.labGerm.text = areSold and tostring(gold) or '-', areSold and tostring(diamonds) or '-'
end

-- Help on wishes

WishTip = class(WindowScript)

function WishTip:OnInit()
  local function close() Qm.UIManager.CloseWindow('WishTip', true) end
  self:On('Board/Close', close)
  self:On('Board/Shop', function()
    close()
    Qm.UIManager.OpenWindow('ShopWindow', {})
  end)
end

-- Making a wish. Opened with [counts by shop id, a wish that has run out and is made again].

GoToWishWindow = class(WindowScript)

function GoToWishWindow:OnInit()
  self:On('Board/Close', function() Qm.UIManager.CloseWindow('GoToWishWindow', true) end)
  self:On('Board/Send', function() self:Send() end)
  self:On('Board/Spoken/Forget', function() self:Say(nil) end)
  self.window:ListenerOf 'Board/Speak':SetPress(function(_, down) self:Hold(down) end)
  self:Listen(MsgHandle.MH_TickBeat, MsgAction.MA_SOUND, function(pars) table.insert(pars[1], self.isSpeaking == true) end)
  self.wish = AwaitedAnswer('CS_PacketItemWishRes', function(answer) self:Answer(answer) end)
  self:Part('Label', 'Board/Top/Label').text = Text('wish_pin', Helper.GetGlobalConfig 'WISH_TOP_COST')
  self:Part('Label', 'Board/Cost').text = Text('wish_cost', Helper.GetGlobalConfig 'WISH_COST_COIN')
end

function GoToWishWindow:OnOpen(pars)
  local ids, counts = {}, {}
  for id, choice in pairs(pars[1]) do
    for count in pairs(choice) do ids[#ids + 1], counts[#counts + 1] = id, count end
  end
  self.goods, self.old = Qm.ShopBatch { shopid = ids, buycnt = counts }, pars[2]
  self.isOpen = true
  self:Say(nil)
  local row = self.window:GetChild 'Board/Goods'
  for i = 1, row:ChildCount() do
    local cell, entry = row:Child(i - 1), ids[i] and ShopDataManager.Instance:GetItem(ids[i])
    cell:SetActive(entry ~= nil)
    if entry then ItemCell.Show(cell, entry.ID, entry.Times < 0 and -1 or entry.Times * counts[i]) end
  end
  row:GetComponent 'Grid':Reposition()
end

function GoToWishWindow:OnClose()
  self.isOpen, self.isHeld, self.isSpeaking = false, false, false
  Qm.UIManager.CloseWindow 'ChatRecordWindow'  -- a recording would have no receiver
end

-- Records a spoken wish for as long as the button is held.
function GoToWishWindow:Hold(isHeld)
  self.isHeld = isHeld
  if not isHeld then
    if self.isSpeaking then
      self.isSpeaking = false
      Raise(MsgHandle.MH_Chat, MsgAction.MA_SOUND, ChatSoundEventType.CancelRecord)
    end
    return
  end
  if ChatRecord.Instance:IsRefuseWork() then return TopUI.Instance:ShowTip(kNoVoiceDuringSongs, 1, nil) end
  ChatRecord.Instance:IsValid(function()
    if not self.isHeld or not self.isOpen then return end
    self.isSpeaking = true
    Qm.UIManager.OpenWindow('ChatRecordWindow', { function(content)
      if self.isOpen then self:Say(content) end
    end })
  end)
end

function GoToWishWindow:Say(content)
  self.spoken = content
  self.window:GetChild 'Board/Words':SetActive(not content)
  self.window:GetChild 'Board/Spoken':SetActive(content ~= nil)
  if content then self:Part('SingleSoundRecord', 'Board/Spoken/Voice'):SetContent(content, 0) end
end

function GoToWishWindow:Send()
  self.wish:Ask('CS_PacketItemWishReq', {
    shopbatch = self.goods, title = self.spoken or Helper.ValidateText(self:Part('InputField', 'Board/Words').value, false),
    top = self:Part('Toggle', 'Board/Top').value, oldwishid = self.old and self.old.id or 0 })
end

function GoToWishWindow:Answer(answer)
  if not Helper.CheckServerErrorCode(answer.res) then return end
  local old, isOpen = self.old, self.isOpen
  if isOpen then Qm.UIManager.CloseWindow('GoToWishWindow', true) end  -- else the window is another wish's
  if old then return Raise(MsgHandle.MH_WishAgain, MsgAction.MA_WishAgain, old.id) end
  if not isOpen then return Hint 'wish_made' end
  Qm.UIManager.CloseWindow('CartWindow', true)
  RoleManager.Instance.Cart:ClearCart()
  Raise(MsgHandle.MH_Shop, MsgAction.MA_Shop)
  Qm.UIManager.OpenWindow('WishTipBox', {})
end
