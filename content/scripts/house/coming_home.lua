-- Enters the couple's house, and returns to the square.

CoupleHome = {}

local kHouse, kSquare = 'couple_house', 'Community'
local kRoomPicture, kSquarePicture = 0, 1  -- kinds of loading screen
local kChairs, kSidesOfBed = 3, 2

local trip       -- the latest change of scene: only its callback runs
local isOwnTrip  -- true while the house starts a change of scene
local home       -- the house that the player entered last
local wantsIn    -- true to enter, false to leave, until the server answers; else nil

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

-- Adds the chairs and the bed to the seats. The bed's clips lead each partner to a side of it.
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
    if not CoupleHouse.CurrentHouse then return end  -- the player has gone elsewhere meanwhile
    furnish(SceneManager.Instance:CurrentController())
    RoomFlow.ForgetOutside()
    home:OnEnterScene()
  end)
end

local function goOut()
  if SceneManager.Instance:Current() ~= kHouse then return end  -- the player has left already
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
  if isOwn and answer.inRoom and not wantsIn then return end  -- the player has turned back; the server knows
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
  TimerManager.Instance:AddFarmeTimer(1, goOut, {})  -- after CoupleHouse, which handles the same message
end

-- Enters the house again: the server keeps the player's place for a while. Nobody moves until it answers.
function CoupleHouse:OnReconnect(pars)
  if pars[2] then CoupleHouse.SendEnterCoupleHouse(wantsIn ~= false) end
end

-- Leaves the house if its scene fails to load or takes too long. Reconnecting does not try again.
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

-- Updates the player's avatar in the house from the new record: timed clothes may have expired.
Ears():Listen('CS_PacketUserinfoSelfRes', function(answer)
  local me, house = answer.userinfo, CoupleHouse.CurrentHouse
  local slot = me and house and house:GetSlotInfo(me.baseinfo.usersn)
  if not slot then return end
  slot.baseinfo, slot.iteminfo = me.baseinfo, me.iteminfo
  local role, data = house:GetRole(me.baseinfo.usersn), RoleData.GetRoleData(slot)
  data:SetMountID(0)  -- rides stay outside
  if role then role:UpdateData(data) end  -- only this avatar: others go on sleeping or playing
end)
