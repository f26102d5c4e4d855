-- The master's dialog for his room's name, password and teams.

local kForbiddenName = 2386
local kTeamTexts = 8120  -- and the two that follow
local badges = { [0] = 'pic_zuduifangjian_putong', 'pic_zuduifangjian_zudui', 'pic_xingdong_fangjianmoshi' }

function ModifyRoomName:OnOpen()
  local info = Room.CurrentRoom().RoomInfo
  self._roomName:SetValue(info.roomname)
  self._roomPwd:SetValue(info.passwdstr)  -- a stand-in, which keeps the password as it is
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

function ModifyRoomName:OnClickOK()
  local room, name = Room.CurrentRoom(), self._roomName:Value():match '^%s*(.-)%s*$'
  local info = room.RoomInfo
  local mayRename = info.mastersn == RoleManager.Instance:UID() or WeddingRoom.IsHost(room)
  if not mayRename then return self:OnClickCancel(self.Root) end  -- no longer
  if name == '' then return TopUI.Instance:ShowTip(Text 'room_name_missing', 1, nil) end
  if Helper.ValidateText(name, false) ~= name or name:find '[%[%]]' then
    return TopUI.Instance:ShowTip(kForbiddenName, 1, nil)
  end
  if self._teamMode ~= self._lastTeamMode then RoomRound.SendMode(info.gamemode, self._teamMode, info.randmode) end
  local password = self._roomPwd:Value()  -- what is typed behind the stand-in takes its place
  Room.RoomModifyReq(name, info.passwdstr ~= '' and password:match '^%*(.+)' or password)
end
