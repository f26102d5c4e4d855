-- The town square: the places to tap, and how the player enters and leaves.

local kRoomScale = 2 / 3  -- size of figures in rooms
local kSquareScale = 1.6  -- size on the square, whose camera is high above
local kArrivesAt = 6  -- index of the scene's place where the player stands until the server offers a spot
local kOwnColour, kOwnOutline = Color(1, 0.75, 0.18, 1), Color(0.17, 0.07, 0.13, 1)

-- The places that have a sign. Places that the menu also leads to have none, to keep avatars visible.
local kSigns = {
  dance_hall = 'place_dance_hall', karaoke = 'place_karaoke', guild_house = 'place_guild_house',
  lovers_tree = 'place_lovers_tree', claw_corner = 'place_claw_corner', rankings = 'place_rankings',
  my_house = 'place_my_house', wedding_bell = 'place_wedding_bell',
}

local function goInto(building, window)
  if building ~= 'my_house' then return Qm.UIManager.OpenWindow(window, {}) end
  if CoupleHome.IsMarried() then return CoupleHouse.SendEnterCoupleHouse(true) end
  Box.Tell(Text 'place_my_house', Text 'house_for_couples')
end

-- Makes taps on the buildings' doors and signs open their windows.
local function entrances(scene)
  Signs.Clear()
  for i = 0, scene:ChildCount() - 1 do
    local mark = scene:Child(i)
    local building = mark.name:match '^board_(.+)$'
    if building then
      local window = mark:GetComponent 'Notes':Get 'window'
      local sign, door = kSigns[building], scene:Find('m_Scene/touch_' .. building)
      if sign then Signs.Add(building, mark, Text(sign), window, function() goInto(building, window) end) end
      if door then
        local entrance = door:AddComponent 'BuildingEntrance'
        entrance.window, entrance.building = window, building
      end
    end
  end
end
function BuildingEntrance:_OnClick() goInto(self.building, self.window) end

-- Taps on the square

function WalkToPoint(point)
  if CoupleHouse.CurrentHouse then return HouseWalks.To(point) end
  if Room.CurrentRoom() then return RoomWalks.To(Room.CurrentRoom(), point) end
  local me = RoleManager.Instance:Self()
  if not me or me.isMoving then return end
  WalkAlong(me, point)
  AskServer('CS_PacketRoomWalkReq', { posx = point.x, posy = point.y, posz = point.z, finalstep = true })
end

function WalkGround:WalkTo(point) WalkToPoint(point) end

function SceneSeat:Use()
  local me = RoleManager.Instance:Self()
  if not me then return end
  for _, seat in ipairs(Seats) do
    if seat.node == self.node and Room.CurrentRoom() then return RoomSpots.Use(Room.CurrentRoom(), seat) end
    if seat.node == self.node then
      if People.Taken(seat) then return Helper.CheckServerErrorCode(Qm.ret_error_code.ERROR_HOUSE_POS_FULL) end
      SecondTaps.Ignore()  -- a second tap could hit the ground beside it
      me:MoveAndTryToUseObj(self.node, seat.spot, seat.point, self.node:Position(), 0)
      AskServer('CS_PacketRoomEnterPosReq', { pos = seat.spot, point = seat.point })
      return
    end
  end
end

-- Entering and leaving the square

function NewRole(data)
  local node = PrefabManager.Load(data.Name, 'Avatar/Role', RoleManager.Instance:RoleRoot())
  local role = node:AddComponent 'Role'
  role:SetData(data, false, false)
  role:Controller().mSpeed = Crowd.kRunSpeed
  RoleManager.Instance:AddRole(data.ID, role)
  return role
end

local kMarkHeight, kMarkOverBadges = 32, 60

local function placeOwnMark()
  local me = RoleManager.Instance:Self()
  local mark = me and me:NameBoard() and me:NameBoard().panel.node:Find 'OwnMark'
  if mark then mark:SetLocalPosition(Vector3(0, #me:Data().BadgeIdLst > 0 and kMarkOverBadges or kMarkHeight, 0)) end
end
Ears():Listen(MsgHandle.MH_Badge, MsgAction.MA_Badge, placeOwnMark)

-- Updates the name over the player's own avatar.
function ShowOwnName()
  local me = RoleManager.Instance:Self()
  local board = me and me:NameBoard()
  if not board then return end
  board:UpdateData()
  board:UpdateGuild()
  placeOwnMark()
end
Ears():Listen(MsgHandle.MH_RoleInfo, MsgAction.MA_Refresh, ShowOwnName)  -- a VIP level comes with the balances

local function showAsOwn(me)
  me:ShowName(true, false)
  local board = me:NameBoard()
  board.nameLabel:SetColor(kOwnColour)
  board.nameLabel:SetEffectColor(kOwnOutline)
  board.nameLabel:SetFontSize(22)
  board:UpdateData()  -- the VIP sign stands beside the larger name
  board.mark = PrefabManager.Load('UI/world/OwnMark', board.panel.node):GetComponent 'Widget'
  placeOwnMark()
end

-- On a full square names would hide the avatars: strangers show theirs only when near or tapped.
local kNamesWithin, kMostNames, kEverywhere = 5.5, 8, 1000000
local function nameStrangers(within, most)
  NameBoardController.Instance.strangersWithin, NameBoardController.Instance.mostStrangers = within, most
end

local here = false
local kSpotIsOffered = 1  -- seconds to wait for the server's spot

local function enter()
  here = true
  nameStrangers(kNamesWithin, kMostNames)
  local controller = SceneManager.Instance:CurrentController()
  local scene = controller.m_Scene and controller.m_Scene:Parent() or controller.node
  scene:AddComponent 'Community'
  local roles = RoleManager.Instance
  roles:RoleRoot():SetLocalScale(Vector3(kSquareScale, kSquareScale, kSquareScale))
  Scenery.Furnish(controller, true)
  entrances(scene)
  local data = roles:SelfData()
  if data then
    roles:DestroyRole(data.ID)
    local me, mark = NewRole(data), controller.positions[kArrivesAt]
    me:SetPosition(mark:Position())
    me:SetDirection(Vector3(0, 0, -1))
    me.isNew = true
    showAsOwn(me)
    me:Hide(true)  -- until the server has offered a spot
    TimerManager.Instance:AddTimer(kSpotIsOffered, People.ShowSelf, {})
  end
  People.Enter()
end

local function leave()
  RoleManager.Instance:RoleRoot():SetLocalScale(Vector3(kRoomScale, kRoomScale, kRoomScale))
  if not here then return end
  here = false
  nameStrangers(kEverywhere, kEverywhere)
  Seats = {}
  Signs.Clear()
  People.Leave()
  RoleManager.Instance:DestroyRole(RoleManager.Instance:UID())
end

Ears():Listen(MsgHandle.MH_WorkLead, MsgAction.MA_WorkLead, function(pars)
  if pars[1] == WorkLead.Step.Enter_World then enter() end
end)
Ears():Listen(MsgHandle.MH_Loading, MsgAction.MA_Show, leave)
