-- The seats of a karaoke room, and the song that is to be sung next.

RoomSeats = {}

-- Markers come with the karaoke's own windows.
function RoomSeats.PlaceMarkers(room)
  if not Common.ResourceLoader.Exists 'UI/LD/RoomPos.prefab' then return end
  for seat, mark in ipairs(room.Scene.singPositions) do
    local marker = PrefabManager.Load('UI/LD/RoomPos', mark):GetComponent 'SingRoomPosition'
    marker:Init(seat - 1)
    room._positions[seat] = marker
  end
end

-- The master opens and closes seats. Everybody else takes a free one, or leaves his own.
function Room:OnClickRoomPos(pars)
  local seat = pars[1]
  local holder = self.RoomInfo.ktvpos[seat + 1]
  if self.RoomInfo.mastersn == RoleManager.Instance:UID() then
    if holder == Room.KTV_POS_EMPTY or holder == Room.KTV_POS_CLOSE then
      self:OperateDisplayReq(seat, holder == Room.KTV_POS_CLOSE)
    end
  elseif holder == Room.KTV_POS_EMPTY then
    self:SetRoomPosReq(seat)
  elseif holder == self:SelfSlot() then
    self:SetRoomPosReq(Qm.EPOS.E_OBSERVE)
  end
end

function Room:CheckDownloadSong()
  local song = self.Songs[1] or self.anchorSongList[1] and self.anchorSongList[1].musicid
  local songs = MusicManager.Instance
  if not song or song == self.downloadSong or not songs:GetSingSongData(song) then return end
  local missing = Common.ResourceManager.NeedDownloadFiles(songs:GetFilePaths(song))
  if #missing == 0 then return end
  self.downloadSong = song
  local function tell(method, pars)  -- the room may be gone by then
    local room = Room.CurrentRoom() or Room.Replay
    if room then room[method](room, pars) end
  end
  Qm.Downloader.DownloadFiles(missing, function()
    songs:UpdateSongData(song, #Common.ResourceManager.NeedDownloadFiles(songs:GetFilePaths(song)) == 0)
    tell('OnDownloadFinish', { song })
  end, function(pars) tell('OnDownloadProgress', pars) end, nil, { song })
end
