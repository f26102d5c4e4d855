-- Fills the cells of the lobby's rooms.

local kAnyMode = 312
local kCrowns = { [100063] = 'crown_silver', [100064] = 'badge_master' }  -- by item code of the Spotlight
local kTeamSigns = { 'mode_teams', 'heart' }
local kGirl, kBoy, kPlain = Color(0.63, 0.25, 0.77, 1), Color(0.05, 0.56, 0.53, 1), Color(1, 1, 1, 1)
local kModeTexts = { 381, 'lobby_falling', 383, 384 }

local function showHead(cell, room)
  local number, waits = room.roomno, room.state == Qm.FIELD_STATE.FIELD_STATE_WAIT
  cell._roomInfo, cell._isAnchor = room, false
  cell._roombg.sprite = waits and 'card' or 'row'
  cell._roomIndexbg.sprite = waits and 'flag' or 'flag_off'
  cell._roomIndex0.sprite = 'room_digit_' .. number // 100 % 10
  cell._roomIndex1.sprite = 'room_digit_' .. number // 10 % 10
  cell._roomIndex2.sprite = 'room_digit_' .. number % 10
  cell._roomName.text = room.roomname
  cell._password:SetActive(room.passwdstr ~= '')
  local crown, top = kCrowns[room.roomtopcode], cell._topSprite
  top.node:SetActive(crown ~= nil)
  if crown then top.sprite = crown end
end

local function showHeadCount(cell, room)
  cell._femaleCnt.text, cell._maleCnt.text = tostring(room.curfemaleuser), tostring(room.curmaleuser)
  cell._allPlayerCnt.text = room.curfemaleuser + room.curmaleuser .. '/' .. room.maxuser
end

local function showDance(cell, room)
  local state, girls, open = room.state, room.curfemaleuser, room.maxuser
  local taken, teams, sign = girls + room.curmaleuser, kTeamSigns[room.teammode], cell._teamMode
  cell._gameMode.text = Text(not room.randmode and kModeTexts[room.gamemode % 100] or kAnyMode)
  sign.node:SetActive(teams ~= nil)
  if teams then sign.sprite = teams end
  for i, label in ipairs(cell._gameStates) do label.node:SetActive(i == state) end
  for i, seat in ipairs(cell._roomPlayers) do
    seat.node:SetActive(i <= open)
    seat.sprite = i <= girls and 'seat_girl' or i <= taken and 'seat_boy' or 'seat_free'
    seat.color = i <= girls and kGirl or i <= taken and kBoy or kPlain
  end
end

function RoomInfoItem:SetInfo(room)
  local dances = room.roomkind == Qm.ROOMKIND.ROOMKIND_NORMAL
  self._anchorRoot:SetActive(false)
  self._baseRoot:SetActive(true)
  self._danceRoot:SetActive(dances)
  self._SingRoot:SetActive(not dances)
  showHead(self, room)
  if dances then return showDance(self, room) end
  showHeadCount(self, room)
  for i, state in ipairs(self._stateObjs) do state:SetActive(i == room.state) end
end

function CarnivalRoomInfo:SetInfo(room)
  showHead(self, room)
  showHeadCount(self, room)
end
