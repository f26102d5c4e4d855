-- The bag on the town square: the camera comes near, and a tap puts things on and takes them off again.

BagWindow = class(WindowScript)

local kWindowShare = 0.62 -- by how much the figure stands beside the middle, in units at its distance
local kDistance, kRideDistance = 2.9, 4.4
local kFree = 0.9 -- how much room the figure has before it; what stands nearer to the camera isn't drawn

local tabs = {
  Clothes = function(item) return item.Type == 0 and item.Site < 10 end,
  Extras = function(item) return item.Type == 0 and item.Site >= 10 end,
  Rides = function(item) return item.Type == 13 end,
}

function BagWindow:OnInit()
  self.things = Choices.New(self.window:GetChild 'Right/Page/Choice', self.window:GetChild 'Right/Page/Things/View/Grid',
    function(node, item)
      Choices.Picture(node:Find('Icon'):GetComponent 'Image', item.Avatar)
      Choices.Dot(node:Find 'Colour', item.ID)
      node:Find('Name'):GetComponent('Label').text = item.Name
    end,
    function(item) return RoleManager.Instance:SelfData().Avatar[item.Site + 1] == item.ID end,
    function(item) self:Wear(item) end)
  for tab in pairs(tabs) do
    local toggle = self:Part('Toggle', 'Right/Page/' .. tab)
    toggle:SetChange(function() if toggle.value then self:Show(tab) end end)
  end
  self:On('TopLeft/Back', function() Qm.UIManager.ReturnOpenWindow() end)
  Listener.Get(self.window:GetChild 'Figure'):SetDrag(function(_, delta)
    local me = RoleManager.Instance:Self()
    if me and not me.seat then me.node:SetAngles(Vector3(0, me.node:Angles().y - delta.x / 2, 0)) end
  end)
  self:Listen('CS_PacketItemEquipRes', function(answer) self:Answer(answer) end)
end

local function pose()
  local camera = CameraControl.Instance
  return { place = camera.node:Position(), angles = camera.node:Angles(), near = camera:MainCamera().nearClip }
end

function BagWindow:OnOpen()
  TopUI.Instance:HideAll()
  People.StepAside(true)
  self.home = self.to and self.home or pose()
  local me = RoleManager.Instance:Self()
  if me then
    if (me.isMoving or me:Controller().mMoving) and not me.isBoundFor then People.Halt() end
    if not me.seat and not Room.CurrentRoom() then me:SetDirection(Vector3(0, 0, -1)) end
    self.ahead, self.turn = me.node:Forward(), me.node:Angles().y + 180
    self:Approach(me)
  end
  self:Show(self.tab or 'Clothes')
end

function BagWindow:Approach(me)
  self.from = pose()
  local ahead, place, rides = self.ahead, me.node:Position(), me:MountID() ~= 0
  local distance = rides and kRideDistance or kDistance
  local aside = kWindowShare * distance / kDistance
  self.to = {
    place = Vector3(place.x + ahead.x * distance - ahead.z * aside, place.y + 1.25 * distance / kDistance,
      place.z + ahead.z * distance + ahead.x * aside),
    angles = Vector3(rides and 13 or 10, self.turn, 0),
    near = distance - kFree * (rides and 2 or 1),
  }
  self.share = 0
  self.window:StartUpdate()
end

function BagWindow:OnClose()
  if self.to then
    self.from = self.home
    self:Look(0)
  end
  self.to = nil
  People.StepAside(false)
end

local function turn(from, to, share) return from + ((to - from + 180) % 360 - 180) * share end
local function between(a, b, share)
  return Vector3(a.x + (b.x - a.x) * share, a.y + (b.y - a.y) * share, a.z + (b.z - a.z) * share)
end

function BagWindow:Look(share)
  local camera, a, b = CameraControl.Instance.node, self.from, self.to
  local smooth = share * share * (3 - 2 * share)
  camera:SetPosition(between(a.place, b.place, smooth))
  camera:SetAngles(Vector3(turn(a.angles.x, b.angles.x, smooth), turn(a.angles.y, b.angles.y, smooth), 0))
  CameraControl.Instance:MainCamera().nearClip = a.near + (b.near - a.near) * smooth
  ClientMsgDispatcher.Instance:Dispatch(MsgHandle.MH_Building, MsgAction.MA_Refresh, {})
end

function BagWindow:OnUpdate(seconds)
  if not self.to or self.share >= 1 then return true end
  self.share = math.min(1, self.share + seconds * 2)
  self:Look(self.share)
  return false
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
  end
  data.Avatar[item.Site + 1] = code
  if me then
    me:ChangePart(item.Site, code)
    if item.Type == 13 and self.to then self:Approach(me) end  -- unless the bag has been closed meanwhile
  end
  self.things:Mark()
end
