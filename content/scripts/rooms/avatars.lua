-- The avatars of a room follow its slots: who is there, and each player's place, clothes and ride.

RoomAvatars = {}

local kSocialPace = 1.2  -- units a second; the social room is as large as the town
local kinds = Qm.ROOMKIND

local function isMe(room, slot) return not room.isReplay and slot.baseinfo.usersn == RoleManager.Instance:UID() end

-- Returns the record that dresses an avatar. The player's own record knows more than the slot, and is newer.
local function recordOf(room, slot)
  if room.isReplay then return RoleData.GetRoleData(slot) end -- as players looked in the recording
  local roles = RoleManager.Instance
  local data = roles:GetRoleData(slot.baseinfo.usersn) or RoleData()
  if isMe(room, slot) then
    data.mTeamIdx, data.mFlyState = slot.teamidx, slot.flystate
    data.mDriver, data.mPassengers = slot.driversn, slot.passengersn
  else
    data:UpdateSlotUserInfo(slot)
    roles:AddRoleData(data)
  end
  return data
end

function RoomAvatars.ForgetOwnPlace()
  local me = RoleManager.Instance:SelfData()
  if not me then return end
  me.mTeamIdx, me.mFlyState, me.mDriver, me.mPassengers = Qm.TEAMIDX.TEAM_SINGLE, Qm.FLY_STATE.STATE_WALK, 0, {}
end

local function markOf(room, index)
  if RoomKinds.Of(room).voice then return RoomSeats.MarkOf(room, index) end
  local scene, kind = room.Scene, RoomKinds.Of(room)
  if kind.MarkOf and room.phase == 'waiting' then return kind.MarkOf(room, index) end
  local isGarden = #scene.weddingPositions > 0  -- the garden's usual places are in the aisle
  if room.phase ~= 'waiting' and room.RoomInfo.roomkind == kinds.ROOMKIND_NORMAL and scene.showTimePosition
    and room:GetDancePlayerNum() == 1 and index < RoomSlots.dancers then
    return scene.showTimePosition  -- the middle, for a single dancer
  end
  local onTeamMarks = room.phase ~= 'waiting' and
                      (isGarden or room.RoomInfo.roomkind == kinds.ROOMKIND_NORMAL and room.RoomInfo.teammode > 0)
  return onTeamMarks and scene.positionsTeam[index + 1] or scene.positions[index + 1]
end

function RoomAvatars.OwnPlace(room) return markOf(room, room:SelfSlot()):Position() end

-- Returns the place and direction of a slot's avatar, as the server knows them.
local function placeOf(room, index)
  local slot = RoomSlots.At(room, index)
  if room.phase == 'waiting' and room:PlayerInSofa(slot.baseinfo.usersn) and (slot.posx ~= 0 or slot.posz ~= 0) then
    local there, ground = Vector3(slot.posx, slot.posy, slot.posz), RoomKinds.IsSocial(room) and WalkGround.Instance
    return ground and ground:Nearest(there) or there, Vector3(slot.dirx, 0, slot.dirz)  -- the last known step
  end
  local mark = markOf(room, index)
  return mark:Position(), mark:Forward()
end

local function place(room, role, index)
  local position, direction = placeOf(room, index)
  role.karaokeSeat = room:GetKtvIndex(index)
  role:SetPosition(position)
  role:SetDirection(direction)
end

local function showGuild(room, role, slot)
  if not isMe(room, slot) then role:Data().GuildInfo = slot.guildinfo end
  if role:NameBoard() then role:NameBoard():UpdateGuild() end
end

-- Dresses an avatar as its slot says. It has no ride during a round.
function RoomAvatars.Dress(room, role, slot)
  role.player = slot
  role:SetData(recordOf(room, slot), false, false)
  if room.phase ~= 'waiting' then role:ChangeMount(0, false) end
  role:ShowName(true, false)
  showGuild(room, role, slot)
  role:ChangeTeam(slot.teamidx)
  if role.halo ~= slot.teamidx then role:UpdateHola() end
  role.halo = slot.teamidx
end

function Room:TryCreateRole(index, slotIndex)
  local slot = RoomSlots.At(self, slotIndex)
  if not slot or self:RoleAt(index) or not markOf(self, index) then return false end
  local roles = RoleManager.Instance
  local role = PrefabManager.Load(slot.baseinfo.nick, 'Avatar/Role', roles:RoleRoot()):AddComponent 'Role'
  self:SetRoleAt(index, role)
  roles:AddRole(slot.baseinfo.usersn, role)
  RoomAvatars.Dress(self, role, slot)
  place(self, role, index)
  WaitingRoomChatBubble.ShowBubble(role)
  if self.phase ~= 'waiting' then
    role:PlayAnimation('daiji001', 0, 0, 1, false)
    return true
  end
  if RoomKinds.IsSocial(self) then role:Controller().mSpeed = kSocialPace end
  if slot.action ~= 0 then GoOnWithAction(role, slot.action) end
  if slot.pos ~= Qm.SOCIAL_ROOM_POS.POS_NONE then RoomSpots.Seat(self, role) end
  if isMe(self, slot) then role:Run(function() RoomWalks.Report(self, role) end, 'walks') end
  return true
end

function Room:UpdateRoles()
  if not self.isStaged or not self.Scene then return end
  local hasChallenger = self.RoomInfo.roomkind == kinds.ROOMKIND_CHALLENGE
  for index = 0, RoomSlots.avatars - 1 do
    local role, slot = self:RoleAt(index), RoomSlots.At(self, index)
    if role and role.player and role:Data().ID ~= self:SlotID(index) then self:TryRemoveRole(index) end
    role = self:RoleAt(index)
    if hasChallenger and index == 1 and slot and not role then
      self:UpdateChallenger()
    elseif not role then
      self:TryCreateRole(index, index)
    elseif self.phase == 'waiting' then
      RoomAvatars.Dress(self, role, slot)
      if role.karaokeSeat ~= self:GetKtvIndex(index) and not role:frozen() then place(self, role, index) end
    else
      role.player = slot  -- during a match, avatars keep their clothes
      showGuild(self, role, slot)
    end
  end
  if self.phase ~= 'waiting' then return end
  RoomRides.SeatPassengers(self)
  RoomSeats.UpdateMarkers(self)
  RoomAvatars.UpdateMarks(self)
  RoomView.FollowPlayer(self)
end

-- Makes the avatars again after a reconnect, since everybody may have moved. The player's own stays where it is,
-- unless the server has put it on another seat or a ride.
function RoomAvatars.MakeAnew(room)
  if not room.isStaged or room.phase ~= 'waiting' or room.iswedding or RoomKinds.Of(room).voice then return end
  local kStep, me, own = 0.1, room:GetMyRole(), room:GetMyPlayer()
  local seat = me and me.seat
  local isHers = me and me == room:RoleAt(room:SelfSlot()) and room:PlayerInSofa(own.baseinfo.usersn) and
                 own.pos == (seat and seat.spot or Qm.SOCIAL_ROOM_POS.POS_NONE) and (not seat or own.point == seat.point)
  local stays = isHers and not me:frozen() and own.driversn == 0
  for index = 0, RoomSlots.avatars - 1 do
    if not stays or room:RoleAt(index) ~= me then room:TryRemoveRole(index) end
  end
  if stays and not seat and not me.ridesAlong then  -- a passenger gets off first
    WhenArrived(me:Controller(), function()
      local here, known = me:GetPosition(), placeOf(room, room:SelfSlot())
      if (here.x - known.x) ^ 2 + (here.z - known.z) ^ 2 > kStep ^ 2 then RoomWalks.TellPlace(me) end
    end)
  end
end

-- Shows a crown before the master's name, and a tick before the names of players who are ready.
function RoomAvatars.UpdateMarks(room)
  if room.phase ~= 'waiting' then return end
  for index = 0, RoomSlots.avatars - 1 do
    local role, slot = room:RoleAt(index), RoomSlots.At(room, index)
    local board = role and slot and role:NameBoard()
    if board then
      local panel = board.node:Find 'Panel'
      local mark = panel:Find 'RoomMark' or PrefabManager.Load('UI/waiting/RoomMark', panel)
      local isMaster = slot.baseinfo.usersn == room.RoomInfo.mastersn
      mark:SetLayerOfTree(panel.layer)
      mark:SetActive(isMaster or slot.ready)
      board.sign = mark:GetComponent 'Sprite'
      board.sign:SetSprite(isMaster and 'badge_master' or 'badge_ready')
    end
  end
end

Ears():Listen(MsgHandle.MH_Room, MsgAction.MA_Refresh, function()
  if Room.CurrentRoom() then RoomAvatars.UpdateMarks(Room.CurrentRoom()) end
end)

function Room:OnRoomAddExpRes(stream)
  local gain = Messages.Read('CS_PacketRoomAddExpRes', stream)
  local role = self:GetRole(gain.usersn)
  if not role then return end
  role:AddExp(gain.exp, gain.coupleexp, gain.babyactivity)
  if gain.usersn == RoleManager.Instance:UID() then return end  -- the player's own level is updated elsewhere
  local data = role:Data()
  if gain.newlevel > data.Level then role:showLevelUpEff() end
  data:UpdateLevelInfo(gain.exp, math.max(gain.newlevel, data.Level))
end
