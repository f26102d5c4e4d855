-- The seats of a karaoke room, and the song that is to be sung next.

RoomSeats = {}

-- States of a seat's marker. Seats of others (kOthers), and an anchor's free ones (kUnseen), take no taps.
local kOthers, kFree, kOwn, kOnShow, kClosed, kUnseen = 1, 2, 3, 4, 5, 7

local function isAnchors(room) return room.RoomInfo.roomkind ~= Qm.ROOMKIND.ROOMKIND_KTV end
local function isMaster(room) return room.RoomInfo.mastersn == RoleManager.Instance:UID() end

local function stateOf(room, seat)
  local holder = room.RoomInfo.ktvpos[seat + 1]
  if holder == Room.KTV_POS_EMPTY then return isAnchors(room) and kUnseen or kFree end
  if holder == Room.KTV_POS_CLOSE then return kClosed end
  if holder == room:SelfSlot() then return kOwn end
  return isAnchors(room) and isMaster(room) and kOnShow or kOthers
end

function RoomSeats.UpdateMarkers(room)
  for seat = 1, #room.RoomInfo.ktvpos do
    local marker = room._positions[seat]
    if marker then marker:SetState(stateOf(room, seat - 1)) end
  end
end

-- On a stage that is built for dancing, the dancers' places serve as seats.
local function seatMark(scene, seat) return scene.singPositions[seat + 1] or scene.positions[seat + 1] end

-- Returns how badly a mark is seen: singers hide the inner ones, the song list those on the right.
local function outOfSight(mark)
  local kBesideTheStage, kBehindSingers, kBehindTheList = 2.6, 3, 1
  local place = mark:Position()
  local outside = math.abs(place.x) - kBesideTheStage
  return math.max(outside, -outside * kBehindSingers) + place.z + (place.x < 0 and kBehindTheList or 0)
end

local function whoStandsAt(room, mark, slot)
  local kApart, place = 0.5, mark:Position()
  for index = 0, RoomSlots.avatars - 1 do
    local other = index ~= slot and room:RoleAt(index)
    local stands = other and (other:frozen() and other.ownPlace or other:GetPosition())  -- held: its own place
    if stands and math.abs(stands.x - place.x) < kApart and math.abs(stands.z - place.z) < kApart then return other end
  end
end

local function matters(role) return role and UserNameBoard.Matters(role:Data()) end

-- Returns an avatar's mark. Players without a seat stand in the audience: the player's own on the most visible mark,
-- others on free ones. Strangers make way for the player's friends.
function RoomSeats.MarkOf(room, slot)
  local scene, seat = room.Scene, room:GetKtvIndex(slot)
  if seat >= 0 then return seatMark(scene, seat) end
  local marks = {}
  for index = RoomSlots.dancers + 1, #scene.positions do marks[#marks + 1] = scene.positions[index] end
  table.sort(marks, function(one, other) return outOfSight(one) < outOfSight(other) end)
  local best = isMaster(room) and marks[1] or table.remove(marks, 1)  -- a master has a seat instead
  if slot == room:SelfSlot() or #marks == 0 then return best end
  local isFriend, taken, stranger = matters(room:RoleAt(slot)), nil, nil
  for _, mark in ipairs(marks) do
    local other = whoStandsAt(room, mark, slot)
    if not other then
      if not stranger then return mark end
      stranger:SetPosition(mark:Position())
      stranger:SetDirection(mark:Forward())
      return taken
    end
    if isFriend and not stranger and not matters(other) and not other:frozen() then taken, stranger = mark, other end
  end
  return marks[(slot - 1) % #marks + 1]
end

function RoomSeats.PlaceMarkers(room)
  for seat = 1, #room.RoomInfo.ktvpos do
    local mark = seatMark(room.Scene, seat - 1)
    local marker = PrefabManager.Load('UI/LD/RoomPos', mark):GetComponent 'SingRoomPosition'
    marker:Init(seat - 1)
    room._positions[seat] = marker
  end
  RoomSeats.UpdateMarkers(room)
end

-- The master opens and closes seats, an anchor sends guests off them.
-- Everybody else takes a free one, or leaves his own.
function Room:OnClickRoomPos(pars)
  local seat = pars[1]
  local holder = self.RoomInfo.ktvpos[seat + 1]
  if isMaster(self) and isAnchors(self) then
    if seat > 0 then self:AnchorClickShow(seat) end
  elseif isMaster(self) then
    if holder == Room.KTV_POS_EMPTY or holder == Room.KTV_POS_CLOSE then
      self:OperateDisplayReq(seat, holder == Room.KTV_POS_CLOSE)
    end
  elseif holder == Room.KTV_POS_CLOSE then
    Hint 'karaoke_place_taken_away'
  elseif holder == Room.KTV_POS_EMPTY then
    self:SetRoomPosReq(seat)
  elseif holder == self:SelfSlot() then
    self:SetRoomPosReq(Qm.EPOS.E_OBSERVE)
  end
end

local operateDisplay = body(Room, 'OperateDisplayRes')
function Room:OperateDisplayRes(stream)
  operateDisplay(self, stream)
  local isOpen = Messages.Read('CS_PacketOperateDisplayRes', stream).open
  if isMaster(self) then Hint(isOpen and 'karaoke_place_open' or 'karaoke_place_closed') end
end

-- Tells the player the song's place in the queue: only the first song gets a button to begin.
local selectSong = body(Room, 'SelectSongRes')
function Room:SelectSongRes(stream)
  selectSong(self, stream)
  local isMine = Messages.Read('CS_PacketRoomSelectSongRes', stream).usersn == RoleManager.Instance:UID()
  if isMine and #self.Singers > 1 then Hint('karaoke_queued', #self.Singers) end
end

function Room:CheckDownloadSong()
  local song = self.Songs[1] or self.anchorSongList[1] and self.anchorSongList[1].musicid
  local songs = MusicManager.Instance
  if not song or song == self.downloadSong or not songs:GetSingSongData(song) then return end
  local missing = Common.ResourceManager.NeedDownloadFiles(SingSongData.Files(song))
  if #missing == 0 then return end
  self.downloadSong = song
  local function tell(method, pars)  -- the room may be gone by then
    local room = Room.CurrentRoom() or Room.Replay
    if room then room[method](room, pars) end
  end
  Qm.Downloader.DownloadFiles(missing, function()
    songs:UpdateSongData(song, #Common.ResourceManager.NeedDownloadFiles(SingSongData.Files(song)) == 0)
    tell('OnDownloadFinish', { song })
  end, function(pars) tell('OnDownloadProgress', pars) end, nil, { song })
end
