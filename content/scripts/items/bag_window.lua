-- The bag. A tap wears an item, or describes it if it cannot be worn; a copy of the avatar shows the look.

BagWindow = class(WindowScript)

local kKinds = 6
local kDoubles = { stands = Vector3(0, -0.86, 3.1), rides = Vector3(0.2, -1.25, 6.4), ridesPast = 145 }  -- places
local kPicturesInView, kPicturesInAFrame = 24, 2
local kPlaces, kLinesInView = 30, 3
local kTurn, kTurnSeconds = 90, 0.3
local kFramesBack = 2  -- frames until a reopened bag has chosen its last tab

local function lists(...)
  local queries = { ... }
  return function(bag)
    local all = {}
    for _, query in ipairs(queries) do
      for _, owned in ipairs((type(query) == 'string' and bag[query] or query)(bag)) do all[#all + 1] = owned end
    end
    return all
  end
end

local function packs(bag)
  local found = {}
  for _, owned in ipairs(bag:GetAllItems()) do
    if #ItemDataManager.Instance:GetItem(owned.ID).SubItems > 0 then found[#found + 1] = owned end
  end
  return found
end

local function glitter(bag) return Glitter.Owned(bag) end

-- The filters of each tab: a text, and the method that lists the items.
local tabs = {
  Clothes = { { 'bag_all', lists 'GetAllDressItems' }, { 'bag_hair', lists 'GetHairItems' }, { 'bag_tops', lists 'GetCoatItems' },
              { 'bag_legs', lists 'GetPantItems' }, { 'bag_shoes', lists 'GetShoesItems' },
              { 'bag_outfits', lists 'GetSuitItems', only = Qm.BIGTYPE.BIGTYPE_AVATAR } },
  Extras = { { 'bag_all', lists('GetFaceItems', 'GetBodyItems', 'GetRingItems') }, { 'bag_face', lists 'GetFaceItems' },
             { 'bag_body', lists 'GetBodyItems' }, { 'bag_rings', lists 'GetRingItems' } },
  Wings = { { 'bag_all', lists 'GetWingItems' } },
  Rides = { { 'bag_all', lists('GetMountItems', 'GetBaozuoItems') }, { 'bag_rides', lists 'GetMountItems' },
            { 'bag_thrones', lists 'GetBaozuoItems' } },
  Others = { { 'bag_all', lists('GetAllItems', glitter, 'GetAllFragmentItems', 'GetWawaItems') },
             { 'props_title', lists('GetFunctionItems', 'GetSkinColorItems', glitter) }, { 'present_title', lists 'GetGiftItems' },
             { 'bag_chests', packs }, { 'bag_pieces', lists 'GetAllFragmentItems' }, { 'bag_toys', lists 'GetWawaItems' } },
}

-- Returns the items of a filter, sorted by code, so that wearing one does not move it.
local function thingsOf(kind)
  local things = {}
  for _, owned in ipairs(kind[2](BagDataManager.Instance)) do
    local item = ItemDataManager.Instance:GetItem(owned.ID)
    if not kind.only or item.Type == kind.only then things[#things + 1] = { item = item, number = owned.Number } end
  end
  table.sort(things, function(left, right) return left.item.ID < right.item.ID end)
  return things
end

-- Returns, for the guide, a cell with clothes that the player does not wear yet. Skips the first, a dress.
function BagWindow.CellToTry()
  local things, shown, first = thingsOf(tabs.Clothes[1]), RoleManager.Instance:SelfData().Avatar, 2
  for i = first, #things do
    local item = things[i].item
    if shown[item.Site + 1] ~= item.ID then return i end
  end
  return first
end

local function draw(cell, thing)
  local item = thing.item
  TimedText.Show(cell:Part('Label', 'Count'), function()
    return item.BagType == BagType.TIME and OwnThings.TimeLeft(item, thing.number) or tostring(thing.number)
  end)
  cell:Find('Worn'):SetActive(OwnThings.IsOn(item))
  cell:Find('New'):SetActive(OwnThings.IsNew(item.ID))
  cell:Find('Glitter'):SetActive(OwnThings.GlitterOn(item.ID) ~= nil)
end

function BagWindow:OnInit()
  self.pictures = {}  -- the item code whose picture each cell shows
  self.tab, self.kind = 'Clothes', 1
  self.things = Choices.New(self.window:GetChild 'Right/Page/Choice', self.window:GetChild 'Right/Page/Things/View/Grid', draw,
    function(thing) return thing.item.ID == self.chosen end, function(thing) self:Choose(thing) end)
  local function onToggle(name, step)
    local toggle = self:Part('Toggle', 'Right/Page/' .. name)
    toggle:SetChange(function() if toggle.value then step() end end)
  end
  for tab in pairs(tabs) do onToggle(tab, function() self:Turn(tab, 1) end) end
  for kind = 1, kKinds do onToggle('Kind' .. kind, function() self:Turn(self.tab, kind) end) end
  self:On('TopLeft/Back', function() Qm.UIManager.ReturnOpenWindow() end)
  self:On('Right/Shop', function() Qm.UIManager.OpenWindow('ShopWindow', {}) end)
  self:On('Right/Looks', function() Qm.UIManager.OpenWindow('LooksWindow', {}) end)
  local function onSingleTap(path, step)
    self:On(path, function()
      SecondTaps.Ignore()  -- a second tap would undo the first
      step()
    end)
  end
  onSingleTap('Right/Undress', Looks.Change)
  onSingleTap('Right/Act', function() self:Act() end)
  self:On('Left/Room', BagRoom.Ask)
  self:On('Left/Turn', function()
    local node = self.double.role.node
    Tween.Turn(node, Vector3(0, node:LocalAngles().y - kTurn, 0), kTurnSeconds)
  end)
  local jar = self.window:GetChild 'Left/Glitter'
  self:On('Left/Glitter', function()
    local _, finger = Helper.TryGetClickButtonPosition(jar, Vector2(0, 0))
    Glitter.Offer(self:Chosen(), finger)
  end)
  self:On('Right/Sell', function() OwnThings.Sell(self:Chosen()) end)
  self:Listen('CS_PacketItemEquipRes', function(answer) self:Answer(answer) end)
  self:Listen('CS_PacketItemSellRes', function(answer) Helper.CheckServerErrorCode(answer.res) end)
  self:Listen('CS_PacketFragExchangeRes', OwnThings.ShowWhole)
  self:Listen('CS_PacketUserinfoSelfRes', function() self:Refresh() end)
  self:Listen(MsgHandle.MH_Reconnect, MsgAction.MA_Refresh, function() self:Refresh() end)  -- timed items have less time now
end

function BagWindow:OnOpen()
  TopUI.Instance:HideAll()
  TopUI.Instance:Show { TopName.Riches, TopName.Tip }
  self.double = self.double or Mannequin.New(self.window, kDoubles)
  self.hasArrived = false
  TimerManager.Instance:AddFarmeTimer(kFramesBack, function() self.hasArrived = true end, {})
  self:Refresh()
end

function BagWindow:OnClose()
  self:MarkSeen()
  if self.double then self.double:End() end
  self.double = nil
end
BagWindow.OnDestroy = BagWindow.OnClose

function BagWindow:Dress()
  local data = RoleData.CreateFormData(RoleManager.Instance:SelfData())
  local sits = self.chosen ~= nil and self.chosen == data:BaozuoID()
  if sits or self.tab ~= 'Rides' then data:SetMountID(0) end  -- on a ride, clothes are too small to judge
  self.double:Wear(data, sits)
end

function BagWindow:MarkSeen()
  for _, thing in ipairs(self.things.entries) do OwnThings.See(thing.item.ID) end
end

function BagWindow:Turn(tab, kind)
  if tab == self.tab and kind == self.kind then return end
  if self.hasArrived then self:MarkSeen() end
  self.tab, self.kind, self.chosen = tab, kind, nil
  self:Part('Toggle', 'Right/Page/Kind' .. kind).value = true
  self:Refresh(true)
end

function BagWindow:Refresh(fromTop)
  if not self.double then return end  -- the bag has been closed meanwhile
  for tab, kinds in pairs(tabs) do
    local hasNew = false
    for _, thing in ipairs(thingsOf(kinds[1])) do hasNew = hasNew or OwnThings.IsNew(thing.item.ID) end
    self.window:GetChild('Right/Page/' .. tab .. '/Dot'):SetActive(hasNew)
  end
  for i = 1, kKinds do
    local kind, path = tabs[self.tab][i], 'Right/Page/Kind' .. i
    self.window:GetChild(path):SetActive(kind ~= nil)
    for _, state in ipairs(kind and { '/On/Label', '/Off/Label' } or {}) do
      self:Part('Label', path .. state).text = Text(kind[1])
    end
  end
  local things = thingsOf(tabs[self.tab][self.kind])
  self.things:Show(things, not fromTop and #self.things.entries > 0)
  self:ShowFree(#things)
  if not self:Paint(kPicturesInView) then self.window:StartUpdate() end
  self.window:GetChild('Right/Page/Empty'):SetActive(#things == 0)
  self:Part('Label', 'Left/Room/Label').text = BagDataManager.Instance:Size() .. ' / ' .. BagDataManager.Instance.BagLimit
  self:ShowChosen()
  self:Dress()
end

-- Shows the free places after the `taken` ones, down to the page's lower edge.
function BagWindow:ShowFree(taken)
  local inView = kLinesInView * self:Part('Grid', 'Right/Page/Things/View/Grid').maxPerLine
  for i = 1, kPlaces do
    self.window:GetChild('Right/Page/Things/View/Free/' .. i):SetActive(taken > 0 and i > taken and i <= inView)
  end
end

-- Draws up to `most` missing pictures, since tinting one is slow. True if all cells have theirs.
function BagWindow:Paint(most)
  for i, thing in ipairs(self.things.entries) do
    if self.pictures[i] ~= thing.item.ID then
      if most == 0 then return false end
      most, self.pictures[i] = most - 1, thing.item.ID
      ItemCell.Show(self.things.cells[i], thing.item.ID, 0)
      draw(self.things.cells[i], thing)
    end
  end
  return true
end

function BagWindow:OnUpdate() return self:Paint(kPicturesInAFrame) end

function BagWindow:Chosen()
  for _, thing in ipairs(self.things.entries) do
    if thing.item.ID == self.chosen then return thing.item, thing.number end
  end
end

function BagWindow:ShowChosen()
  local item, number = self:Chosen()
  local caption = item and OwnThings.Deed(item)
  self:Part('Label', 'Figure/Name').text = item and item.Name or ''
  local glitter = item and OwnThings.GlitterOn(item.ID)
  local shines = glitter and ItemDataManager.Instance:GetItem(glitter).Name
  local lasts = item and select(2, OwnThings.TimeLeft(item, number)) or ''
  self:Part('Label', 'Figure/Lasts').text = shines and lasts ~= '' and shines .. ' · ' .. lasts or shines or lasts
  self.window:GetChild('Left/Glitter'):SetActive(
    item ~= nil and Glitter.Suits(item) and (glitter ~= nil or #Glitter.Owned(BagDataManager.Instance) > 0))
  self:Part('Label', 'Right/Act/Face/Label').text =
    Text(caption or self.tab == 'Others' and Texts.kUse or 'bag_wear')
  local isOff = caption == 'bag_take_off' or caption == 'bag_put_away'
  local button = self:Part('Button', 'Right/Act')
  button:SetLook(isOff and 'button_plain' or 'button_sun')
  button:SetIsEnabled(caption ~= nil)
  self:Part('Button', 'Right/Sell'):SetIsEnabled(item ~= nil and OwnThings.Proceeds(item, number) ~= nil)
end

function BagWindow:Choose(thing)
  local item = thing.item
  self.chosen = item.ID
  OwnThings.See(item.ID)
  self:Refresh()
  if OwnThings.IsWearable(item) then
    if not OwnThings.IsOn(item) then self:Act() end
  elseif item.Type == Qm.BIGTYPE.BIGTYPE_FRAG then
    self:Act()
  else
    local canUse = OwnThings.Deed(item) ~= nil and not OwnThings.IsOn(item)
    Qm.UIManager.OpenWindow('ItemTipCenter', { item.Name, item.Tip, canUse, function() self:Act() end })
  end
end

function BagWindow:Act()
  local item = self:Chosen()
  local deed = item and select(2, OwnThings.Deed(item))
  if deed then deed(item, self) end
end

function BagWindow:Answer(answer)
  if not Helper.CheckServerErrorCode(answer.res) then return end
  local me, item = RoleManager.Instance:Self(), ItemDataManager.Instance:GetItem(answer.itemcode)
  if item.Type == Qm.BIGTYPE.BIGTYPE_QICHONG and answer.inuse and me and me.seat then  -- a ride needs room
    local ahead, place = me.node:Forward(), BesideSeat(me)
    WalkToPoint(WalkGround.Instance:Nearest(Vector3(place.x + ahead.x, place.y, place.z + ahead.z)))
  end
end
