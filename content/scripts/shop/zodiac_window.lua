-- The zodiac shop: today's offers, the player's shards, and a new draw for diamonds.

ConstellationShopWindow = class(WindowScript)

local kShards = { 100046, 100047, 100048 }

local hasSigns = false

local function season()
  local signs, firstDays = ConstellationManager.Instance, Profile.firstDaysOfSigns
  for month = 1, hasSigns and 0 or #firstDays do
    local following = month % #firstDays + 1
    signs:AddContellation(ConstellationInfo((Profile.StarSign(month)), month, firstDays[month],
      following, firstDays[following] - 1))
  end
  hasSigns = true
  return signs:GetConstellation(signs:Today())
end

function ConstellationShopWindow:OnInit()
  self.offers = {}
  self:On('TopLeft/Back', function() Qm.UIManager.ReturnOpenWindow() end)
  self:On('Right/Redraw', function() self:Redraw() end)
  self:Listen('CS_PacketExchangeShopInfoRes', function(answer)
    self.offers, self.redrawCost = answer.rdshopid, answer.mcash
    local renewal = Client.Instance:ServerTime() + answer.remainsec
    TimedText.Show(self:Part('Label', 'Right/Page/Time'), function()
      return Text('zodiac_time', TimeLeft.ToWait(renewal - Client.Instance:ServerTime()))
    end)
    self:Part('Label', 'Right/Redraw/Cost').text = tostring(answer.mcash)
    self:Show()
  end)
  self:Listen('CS_PacketExchangeShopResetRes', function(answer)
    Helper.CheckServerErrorCode(answer.res)
    AskServer 'CS_PacketExchangeShopInfoReq'
  end)
  self:Listen('CS_PacketItemExchangeRes', function(answer)
    if not Helper.CheckServerErrorCode(answer.res) then return end
    local item = ItemDataManager.Instance:GetItem(DataManager.Instance._exchangeShopDatas:GetUnit(answer.exchangeshopid).cid)
    if FittingRoom.IsTriedOn(item) then WearTried { item.ID } end
    Hint(Texts.kInYourBag)
  end)
  self:Listen('CS_PacketUserinfoSelfRes', function() self:Show() end)  -- the record includes the bag
end

function ConstellationShopWindow:OnOpen()
  TopUI.Instance:Show { TopName.Riches, TopName.Tip }
  self.mannequin = self.mannequin or Mannequin.New(self.window)
  self.mannequin:Dress(RoleManager.Instance:SelfData().Gender)
  self:Part('Label', 'Right/Page/Season').text = Text('zodiac_season', season())
  self:Show()
  self:AskEachDay(function() AskServer 'CS_PacketExchangeShopInfoReq' end)
end

function ConstellationShopWindow:OnClose()
  if self.mannequin then self.mannequin:End() end
  self.mannequin = nil
end

function ConstellationShopWindow:Show()
  local bag, rows = BagDataManager.Instance, DataManager.Instance._exchangeShopDatas
  for i, code in ipairs(kShards) do
    ItemPicture.Show(self:Part('Image', 'Right/Shards' .. i .. '/Icon'), ItemDataManager.Instance:GetItem(code))
    self:Part('Label', 'Right/Shards' .. i .. '/Label').text = tostring(bag:GetItemNum(code))
  end
  FillRows(self.window:GetChild 'Right/Page/Offer', self.offers, function(cell, offer, i)
    cell.name = 'Offer' .. i
    if not rows:ContainsKey(offer) then return cell:SetActive(false) end
    local row = rows:GetUnit(offer)
    cell:GetComponent('ConstellationShopItemInfo'):SetData(row, function() self:Mark(row.cid) end, nil)
    cell:Find('Owned'):SetActive(bag:CheckHasItem(row.cid))
  end, self.window:GetChild 'Right/Page/Grid')
end

function ConstellationShopWindow:Mark(code)
  self.mannequin:Place()
  Raise(MsgHandle.MH_ShopItemSelect, MsgAction.MA_ShopItemSelect, code)
end

function ConstellationShopWindow:Redraw()
  local cost, shown = self.redrawCost, self.offers  -- both may change at midnight, while the box is open
  if not cost then return end
  Box.Ask(Text 'zodiac_title', Text('zodiac_redraw', cost),
    function()
      self.redrawCost = nil  -- until the new offers are there: a draw on its way is not paid again
      AskServerOnce('CS_PacketExchangeShopResetReq', { price = cost, pid = shown })
    end)
end
