-- The lists of players in a lobby and in an invitation.

local function whereIs(player)
  if player.location ~= Qm.LOCATION.ROOM then return Text 'lobby_in_town' end
  return Text('lobby_in_room', ('%03d'):format(player.roomno))
end

local kStatusTexts = {
  [Qm.USER_STATUS.USER_STATUS_GAME] = 'lobby_state_dancing', [Qm.USER_STATUS.USER_STATUS_INROOM] = 'lobby_in_a_room',
}

-- Shows a mark's count, or hides it at 0.
local function count(marks, name, number)
  local mark = marks:Find(name)
  mark:SetActive(number > 0)
  mark:Part('Label', 'Count').text = tostring(number)
end

local showFace = body(HallPlayerItem, 'SetInfo')
function HallPlayerItem:SetInfo(player)
  showFace(self, player)
  local where = self._isFriend and Text(kStatusTexts[player.status] or 'lobby_in_town') or whereIs(player)
  self.root:Part('Label', 'Where').text = where
  local marks = self:GetChild 'Marks'
  marks:Find('Vip'):SetActive(player.viplevel > 0)
  count(marks, 'Photos', player.photos)
  count(marks, 'Recordings', player.medias)
  marks:GetComponent('Grid'):Reposition()
  Listener.Get(self.root):SetClick(function(go) self:OnClickItem(go) end)
end

function HallPlayersWindow:OnSwitchToggle()
  if not (self._showPlayers and self._toggleFriends or self._togglePlayers):Value() then return end
  self._showPlayers, self._needRepos = not self._showPlayers, true
  self:UpdateUI()
  self._needRepos = false
end

function HallPlayersWindow:UserChangeLocationRes(stream)
  local push = Messages.Read('CS_PacketChangeLocationRes', stream)
  if not push.baseinfo then return end
  self:Place(push.baseinfo, push.guildinfo and push.guildinfo.guildid or 0, push.location, push.roomno)
end

function RoomInviteWindow:OnSelectPlayerItem(item)
  if self._currentItem then self._currentItem:SetSelect(false) end
  self._currentItem = item
  item:SetSelect(true)
end
