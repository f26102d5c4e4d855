-- The master's dialog for his room's name, password and teams. A garden has two masters: fields that one has not edited
-- follow the other's changes.

local kForbiddenName = 2386
local kTeamTexts = 8120  -- texts of the team modes: this one and the next two
local kAsItIs = '*'  -- stands for the room's password
local badges = { [0] = 'pic_zuduifangjian_putong', 'pic_zuduifangjian_zudui', 'pic_xingdong_fangjianmoshi' }

local function roomInfo() return Room.CurrentRoom().RoomInfo end

local function isChanged(field, shown) return shown and field:Value() ~= shown end

-- Updates a field that the player has not edited. Returns its text, which the field may have cut.
local function follow(field, shown, now)
  if isChanged(field, shown) then return shown end
  field:SetValue(now)
  return field:Value()
end

local function showRoom(self)
  self.shownName = follow(self._roomName, self.shownName, roomInfo().roomname)
  self.shownPassword = follow(self._roomPwd, self.shownPassword, roomInfo().passwdstr)
end

function ModifyRoomName:OnOpen()
  local info = roomInfo()
  self.shownName, self.shownPassword = nil, nil
  showRoom(self)
  self._lastTeamMode, self._teamMode = info.teammode, info.teammode
  local hasTeams = info.roomkind == Qm.ROOMKIND.ROOMKIND_NORMAL
  self.teamModeObj:SetActive(hasTeams)
  if not hasTeams then return end
  self.popUpList:Clear()
  for mode = 0, #badges do self.popUpList:AddItem(Text(kTeamTexts + mode)) end
  self.popUpList:SetValue(Text(kTeamTexts + info.teammode))
end

function ModifyRoomName:OnSelectTeamMode()
  local mode = self.popUpList:Index()
  if not badges[mode] then return end
  self._teamMode = mode
  self._spriteTeamMode:SetSprite(badges[mode])
end

function ModifyRoomName:RoomModifyRes(stream)
  showRoom(self)
  body(ModifyRoomName, 'RoomModifyRes')(self, stream)
end

function ModifyRoomName:OnClickOK()
  local room, info = Room.CurrentRoom(), roomInfo()
  local mayRename = info.mastersn == RoleManager.Instance:UID() or WeddingRoom.IsHost(room)
  if not mayRename then return self:OnClickCancel(self.Root) end  -- the player is no longer master
  local name, password = info.roomname, kAsItIs
  if isChanged(self._roomName, self.shownName) then
    name = self._roomName:Value():match '^%s*(.-)%s*$'
    if name == '' then return TopUI.Instance:ShowTip(Text 'room_name_missing', 1, nil) end
    if not CreateRoomWindow.IsName(name) then return TopUI.Instance:ShowTip(kForbiddenName, 1, nil) end
  end
  if isChanged(self._roomPwd, self.shownPassword) then
    password = self._roomPwd:Value()  -- text typed after the placeholder replaces it
    if self.shownPassword == kAsItIs then password = password:match '^%*(.+)' or password end
    if password == kAsItIs then return TopUI.Instance:ShowTip(Text 'room_password_star', 1, nil) end
  end
  if self._teamMode ~= self._lastTeamMode then RoomRound.SendMode(info.gamemode, self._teamMode, info.randmode) end
  Room.RoomModifyReq(name, password)
end
