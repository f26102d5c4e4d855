-- The wedding garden before the ceremony and after it: where everybody stands, and what the window over it shows.

WeddingRoom = {}

local kCouple, kFirstSpot = 2, 2  -- the couple's slots; the scene's places before those of the staff
local none = Qm.WEDDING_STAFF.STAFF_NONE
local kPace = 0.8  -- units a second at which guests walk
local kParts = { 2412, 2413, 2414, 2415, 2416 }  -- texts: the names of the staff's parts

-- Returns where a slot's player stands: the couple and helpers on the stage, the guests before it.
function WeddingRoom.MarkOf(room, index)
  local scene, slot = room.Scene, RoomSlots.At(room, index)
  if index < kCouple then return scene.weddingPositions[index + 1] end
  if slot and slot.staff ~= none then return scene.weddingPositions[kFirstSpot + slot.staff] end
  return scene.positions[index + 1]
end

local function isHost(room) return room:SelfSlot() >= 0 and room:SelfSlot() < kCouple end

-- True for both of the couple: each has the master's rights in the garden.
function WeddingRoom.IsHost(room) return RoomKinds.Of(room).window == 'WeddingWaitingWindow' and isHost(room) end

function WeddingWaitingWindow:OnChangeRoomName(button)
  if isHost(Room.CurrentRoom()) then body(WeddingWaitingWindow, 'OnChangeRoomName')(self, button) end
end

-- Guests stand in rows on both sides of the aisle. Returns the corners of the way from a place in the rows along the aisle, up to
-- the stage or to `goal`; none for places elsewhere. `x` says where in the aisle to walk.
local function wayFromRows(room, place, goal, x)
  local kRow, kBeforeRow, kStage = 0.8, 0.4, 2.2
  local first = room.Scene.positions[kCouple + 1]:Position().z - kBeforeRow
  if place.z < first then return {} end
  local lane = first + (place.z - first) // kRow * kRow
  local turn = math.max(kStage, math.min(goal.z, lane))
  return { Vector3(place.x, place.y, lane), Vector3(x, place.y, lane), Vector3(x, place.y, turn) }
end

-- Returns a corner around the couple if a way would lead through it. The speaker stands behind the couple.
local function cornerBeside(couple, from, to)
  local kAside = 0.9
  local share = (couple.z - from.z) / (to.z - from.z)
  local x = from.x + (to.x - from.x) * share
  if share <= 0 or share >= 1 or math.abs(x) >= kAside then return nil end
  return Vector3(x < 0 and -kAside or kAside, couple.y, couple.z)
end

local function walkTo(room, role, mark)
  local kAside = 0.16  -- guests who come back keep to the other side of the aisle
  local controller, here, place = role:Controller(), role:GetPosition(), mark:Position()
  local way, back = wayFromRows(room, here, place, -kAside), wayFromRows(room, place, here, kAside)
  way[#way + 1] = cornerBeside(room.Scene.weddingPositions[1]:Position(), way[#way] or here, back[#back] or place)
  for i = #back, 1, -1 do way[#way + 1] = back[i] end
  way[#way + 1] = place
  controller.mSpeed = kPace
  WalkAlong(role, way[1])
  for i = 2, #way do role:MoveTo(way[i], Vector3(0, 0, 0), i == #way) end
  WhenArrived(controller, function()
    role:SetPosition(place)
    role:SetDirection(mark:Forward())
  end)
end

-- Leads guests who have got a part, or given it back, to their new places.
local function leadGuests(room)
  for index = RoomSlots.dancers, RoomSlots.avatars - 1 do
    local role, slot = room:RoleAt(index), RoomSlots.At(room, index)
    if role and slot and (role.part or none) ~= slot.staff then
      role.part = slot.staff
      walkTo(room, role, WeddingRoom.MarkOf(room, index))
      local isMine = role:Data().ID == RoleManager.Instance:UID()
      if isMine and slot.staff ~= none then
        TopUI.Instance:ShowTip(Text('wedding_your_part', Text(kParts[slot.staff])), 2, nil)
      end
    end
  end
end

-- Moves walking guests to their places at once, hidden by the cut with which the ceremony begins.
function WeddingRoom.EndWalks(room)
  for index = RoomSlots.dancers, RoomSlots.avatars - 1 do
    local role = room:RoleAt(index)
    if role and role:Controller().mMoving then role:Controller():EndMoving() end
  end
end

-- Lights the ring of part `staff` while the player may take or return it. The couple uses the player list.
function WeddingWaitingWindow:ReflashAvatar(staff)
  if staff == nil then return body(WeddingWaitingWindow, 'ReflashAvatar')(self) end
  local room, ring = Room.CurrentRoom(), self._lightRing[staff]
  if not room or not ring then return end
  leadGuests(room)
  local holder = self:GetUserInfoByStaff(staff)
  local isMine = holder and holder.baseinfo.usersn == RoleManager.Instance:UID()
  ring:SetActive(not isHost(room) and (isMine or not holder))
  ring:GetComponent('WeddingLightRingPos'):setState(not holder)
  self._lightRingClose[staff]:SetActive(isMine or false)
end

function WeddingWaitingWindow:UpdateUI()
  local room = Room.CurrentRoom()
  local container = self:GetChild 'Container'
  container:Part('Label', 'TopLeft/LabelRoomNo').text = ('%03d'):format(room.RoomInfo.roomno)
  container:Part('Label', 'TopLeft/LabelRoomName').text = room.RoomInfo.roomname
  local couple = LoversTreeMgr.Ins.coupleInfo
  local isMarried = couple and couple.couplestatus == Qm.COUPLE_STATUS.COUPLE_STATUS_MARRIAGE
  for path, isShown in pairs {
    ['TopLeft/qianbi'] = isHost(room), ['TopRight/ButtonSetting'] = isHost(room),
    ['BottomRight/Grid/Rehearse'] = isHost(room) and not isMarried, ['BottomRight/Grid/Invite'] = isHost(room),
    ['BottomRight/Begin'] = isHost(room) and not isMarried,
    ['BottomRight/Grid/Received'] = #LoversTreeMgr.Ins.redPacketGains > 0,
  } do
    self:GetChild('Container/' .. path):SetActive(isShown)
  end
  container:Part('Grid', 'BottomRight/Grid'):Reposition()
  self._inSofa = room:PlayerInSofa(RoleManager.Instance:UID())
  self:GetChild 'Container/Left':SetActive(self._inSofa)
  container:Part('Stick', 'Left/Controller').mRole = self._inSofa and room:GetMyRole() or nil
  if self._playerList:IsActive() then self:UpdateMemberList() end
  self:ReflashAvatar()
  self:setTopUI()
  self:HongBaoRefresh {}
end

function WeddingWaitingWindow:OnOpen(pars)
  self._isExit = false
  ChatManager.Instance:SetCurrentChannel { ChatChannel.Room }
  TopUI.Instance:Show { TopName.Chat2 }
  TopUI.Instance:HideHorseLamp()
  self.effWindow = Qm.UIManager.GetWindow 'EffectWindow'
  self:OnTap('Container/BottomRight/Grid/Rehearse', WeddingGarden.Rehearse)
  self:RoomSceneInit()
  AskWhileOpen.Now(self.Root, function()
    LoversTreeMgr.Ins:SendWeddingRoomListReq()
    HongBaoMgr.Ins:HongBaoInfoReq()
    LoversTreeMgr.Ins:SendCoupleInfoReq()  -- the couple may have married while this client was offline
  end)
  self:UpdateUI()
end

function WeddingWaitingWindow:RoomSceneReset()
  TopUI.Instance:Hide { TopName.Chat2 }
  self:RemoveAllLightRing()
end

-- Shows a player's portrait and part in the wedding. The couple may give each guest a red packet.
function WeddingRoomPlayerItem:SetInfo(info, index)
  body(WeddingRoomPlayerItem, 'SetInfo')(self, info, index)
  local base = info.baseinfo
  RoleData.GetHeadIcon(base.usersn, self:Part('Image', 'Portrait/Icon'), base.icon, base.headurl, base.headmd5)
  local isGirl = base.gender == Qm.GENDER.GENDER_FEMALE
  local role = index < kCouple and (isGirl and 'wedding_bride' or 'wedding_groom') or kParts[info.staff] or 'wedding_guest'
  self:Part('Label', 'LabelRole').text = Text(role)
  self._redPackets:SetActive(index >= kCouple and isHost(Room.CurrentRoom()))
end

-- Updates the buttons, which depend on whether the couple is married and on received red packets.
function WeddingWaitingWindow:onCoupleChange(pars)
  body(WeddingWaitingWindow, 'onCoupleChange')(self, pars)
  local tag = pars and pars[1]
  if self._isExit or not Room.CurrentRoom() then return end
  if tag == nil or tag == UITag.RedPacket then self:UpdateUI() end
  if tag == UITag.WeddingRoom then WeddingGarden.JoinCeremony(Room.CurrentRoom()) end
end
