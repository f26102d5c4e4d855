-- Into the couple's house, and back to the square.

CoupleHome = {}

local kHouse, kSquare = 'couple_house', 'Community'
local kRoomPicture, kSquarePicture = 0, 1  -- kinds of loading screen
local kChairs, kSidesOfBed = 3, 2

local trip       -- the change of scene whose end is waited for
local isOwnTrip  -- while one begins
local home       -- the house of the latest trip
local wantsIn    -- true or false until the server answers, else nil

function CoupleHome.IsMarried()
  local couple = LoversTreeMgr.Ins.coupleInfo
  return couple ~= nil and couple.couplestatus == Qm.COUPLE_STATUS.COUPLE_STATUS_MARRIAGE
end

function CoupleHouse.SendEnterCoupleHouse(enter)
  wantsIn = enter
  body(CoupleHouse, 'SendEnterCoupleHouse')(enter)
end

local function goTo(scene, picture, arrived)
  local mine = {}
  trip, isOwnTrip = mine, true
  RoomFlow.ClearScreen()
  SceneManager.Instance:ChangeScene(scene, function()
    TimerManager.Instance:AddFarmeTimer(1, function() if trip == mine then arrived() end end, {})
  end, picture)
  isOwnTrip = false
end

-- The clips of the bed lead each to his own side.
local function furnish(controller)
  Scenery.Furnish(controller, false)
  local root, spots = controller.m_Scene:Parent(), Qm.SOCIAL_ROOM_POS
  for i = 1, kChairs do
    Seats[#Seats + 1] = { node = root:Find('yizi/yizi' .. i), spot = spots.POS_HOUSE_CHAIR, point = i - 1 }
  end
  for i = 1, kSidesOfBed do
    Seats[#Seats + 1] = { node = root:Find 'bed/bed1', spot = spots.POS_HOUSE_BED, point = i - 1 }
  end
end

local function comeIn()
  Playback.GiveWay()
  home = CoupleHouse.CurrentHouse
  goTo(kHouse, kRoomPicture, function()
    if not CoupleHouse.CurrentHouse then return end  -- he has gone elsewhere meanwhile
    furnish(SceneManager.Instance:CurrentController())
    RoomFlow.ForgetOutside()
    home:OnEnterScene()
  end)
end

local function goOut()
  if SceneManager.Instance:Current() ~= kHouse then return end  -- has left
  RoomFlow.ForgetWords()
  goTo(kSquare, kSquarePicture, function() home:OnLeaveScene() end)
end

-- After reconnecting, the house and its open windows stay as they were.
local function comeBack(people)
  CoupleHouse.CurrentHouse:SetRoleList(people)
  HouseWalks.Settle(CoupleHouse.CurrentHouse)
  BabyManager.GetBabyInfo()
end

function GameNetHandler:OnEnterCoupleHouseRes(stream)
  local answer = Messages.Read('CS_PacketBabyInRoomRes', stream)
  local isOwn = answer.usersn == RoleManager.Instance:UID()
  if isOwn and answer.inRoom and not wantsIn then return end  -- turned back meanwhile; the server is notified
  if isOwn and answer.inRoom and CoupleHouse.CurrentHouse then
    wantsIn = nil
    return comeBack(answer.userinfo)
  end
  body(GameNetHandler, 'OnEnterCoupleHouseRes')(self, stream)
  if not isOwn then return end
  local isRefused = wantsIn and not answer.inRoom
  wantsIn = nil
  if isRefused then TopUI.Instance:ShowTip(Text 'house_closed', 1.5, nil) end
  if answer.inRoom then return comeIn() end
  TimerManager.Instance:AddFarmeTimer(1, goOut, {})  -- the house hears this, too, and ends first
end

-- His place is kept for a while. Until the server answers, all stay where he sees them.
function CoupleHouse:OnReconnect(pars)
  if pars[2] then CoupleHouse.SendEnterCoupleHouse(wantsIn ~= false) end
end

-- The scene failed to load, or took too long. Reconnecting does not retry.
Ears():Listen(MsgHandle.MH_Loading, MsgAction.MA_RESET, function()
  if not CoupleHouse.CurrentHouse and not wantsIn then return end
  CoupleHouse.SendEnterCoupleHouse(false)
  CoupleHouse.SetCurrentHouse(nil)
end)

-- Going elsewhere, as into a room, leaves the house.
Ears():Listen(MsgHandle.MH_Loading, MsgAction.MA_Show, function()
  if isOwnTrip or not CoupleHouse.CurrentHouse then return end
  CoupleHouse.SetCurrentHouse(nil)
  RoomFlow.ForgetWords()
end)

-- Dresses her from her own record: lent clothes may expire.
Ears():Listen('CS_PacketUserinfoSelfRes', function(answer)
  local me, house = answer.userinfo, CoupleHouse.CurrentHouse
  local slot = me and house and house:GetSlotInfo(me.baseinfo.usersn)
  if not slot then return end
  slot.baseinfo, slot.iteminfo = me.baseinfo, me.iteminfo
  local role, data = house:GetRole(me.baseinfo.usersn), RoleData.GetRoleData(slot)
  data:SetMountID(0)  -- rides wait outside
  if role then role:UpdateData(data) end  -- alone: whoever sleeps or plays goes on
end)
