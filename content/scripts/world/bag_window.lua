-- The bag: a tap puts things on and takes them off again, and a double of the avatar shows how it looks.

BagWindow = class(WindowScript)

local kPreviewLayer = 9
local kStands, kRides = Vector3(0, -0.82, 2.9), Vector3(0, -1.15, 4.8)  -- the double's place before its camera
local kFaces, kRidesPast = 170, 145

local tabs = {
  Clothes = function(item) return item.Type == 0 and item.Site < 10 end,
  Extras = function(item) return item.Type == 0 and item.Site >= 10 end,
  Rides = function(item) return item.Type == 13 end,
}

function BagWindow:OnInit()
  self.things = Choices.New(self.window:GetChild 'Right/Page/Choice', self.window:GetChild 'Right/Page/Things/View/Grid',
    function(node, item)
      ItemPicture.Show(node:Find('Icon'):GetComponent 'Image', item)
      node:Find('Name'):GetComponent('Label').text = item.Name
    end,
    function(item) return RoleManager.Instance:SelfData().Avatar[item.Site + 1] == item.ID end,
    function(item) self:Wear(item) end)
  for tab in pairs(tabs) do
    local toggle = self:Part('Toggle', 'Right/Page/' .. tab)
    toggle:SetChange(function() if toggle.value then self:Show(tab) end end)
  end
  self:On('TopLeft/Back', function() Qm.UIManager.ReturnOpenWindow() end)
  self.window:ListenerOf('Figure'):SetDrag(function(_, delta)
    local node = self.double.node
    node:SetLocalAngles(Vector3(0, node:LocalAngles().y - delta.x / 2, 0))
  end)
  self:Listen('CS_PacketItemEquipRes', function(answer) self:Answer(answer) end)
end

function BagWindow:OnOpen()
  TopUI.Instance:HideAll()
  TopUI.Instance:Show { TopName.Riches, TopName.Tip }
  local me = RoleManager.Instance:Self()
  if me and (me.isMoving or me:Controller().mMoving) and not me.isBoundFor then People.Halt() end
  if not self.camera then
    local windows = self.window.Root:Parent():GetComponent 'Camera'
    self.camera = AvatarCameras.Instance:AddCamera(windows, self.window:GetChild 'Figure/TopLeft',
      self.window:GetChild 'Figure/BottomRight')
    self.double = PrefabManager.Load('Double', 'Avatar/Role', self.camera.node):AddComponent 'Role'
    self.rides = nil
  end
  self:Dress()
  self:Show(self.tab or 'Clothes')
end

function BagWindow:OnClose()
  if self.camera then AvatarCameras.Instance:DelCamera(self.camera) end
  self.camera, self.double = nil, nil
end
BagWindow.OnDestroy = BagWindow.OnClose

function BagWindow:Dress()
  local double, data = self.double, RoleData.CreateFormData(RoleManager.Instance:SelfData())
  data.PetInfo = nil
  double:SetData(data, true, false)
  double.node:SetLayerOfTree(kPreviewLayer)
  local rides = double:MountID() ~= 0
  if rides == self.rides then return end
  self.rides = rides
  double.node:SetLocalPosition(rides and kRides or kStands)
  double.node:SetLocalAngles(Vector3(0, rides and kRidesPast or kFaces, 0))
  if not rides then double:PlayAnimation('daiji001', 0, 0, 1, false) end
  self.window:GetChild('Figure/Pedestal'):SetActive(not rides)
end

function BagWindow:Show(tab)
  self.tab = tab
  local items = {}
  for _, owned in ipairs(BagDataManager.Instance:GetAllBagItems()) do
    local item = ItemDataManager.Instance:GetItem(owned.ID)
    if tabs[tab](item) then items[#items + 1] = item end
  end
  self.things:Show(items)
  self.window:GetChild('Right/Page/Empty'):SetActive(#items == 0)
  self:Part('Label', 'Right/Page/Count').text = BagDataManager.Instance:Size() .. ' / ' .. BagDataManager.Instance.BagLimit
end

-- What stood at its place is taken off first.
function BagWindow:Wear(item)
  local worn = RoleManager.Instance:SelfData().Avatar[item.Site + 1]
  local isOwned = worn ~= 0 and BagDataManager.Instance:CheckHasItem(worn)
  if isOwned then People.Send('CS_PacketItemEquipReq', { itemcode = worn, inuse = false }) end
  if worn ~= item.ID then People.Send('CS_PacketItemEquipReq', { itemcode = item.ID, inuse = true }) end
end

function BagWindow:Answer(answer)
  if not Helper.CheckServerErrorCode(answer.res) then return end
  local data, me = RoleManager.Instance:SelfData(), RoleManager.Instance:Self()
  local item = ItemDataManager.Instance:GetItem(answer.itemcode)
  local code = answer.inuse and answer.itemcode or data.DefaultAvatar[item.Site + 1]
  if item.Type == 13 and answer.inuse and me and me.seat then  -- a ride needs room
    if Room.CurrentRoom() then RoomSpots.Leave(Room.CurrentRoom()) end
    local ahead, place = me.node:Forward(), me.seat.before
    me:StandUp(Vector3(place.x + ahead.x, place.y, place.z + ahead.z), ahead)
    if not Room.CurrentRoom() then People.TellPlace() end
  end
  data.Avatar[item.Site + 1] = code
  if me then me:ChangePart(item.Site, code) end
  if self.double then self:Dress() end  -- unless the bag has been closed meanwhile
  self.things:Mark()
end
