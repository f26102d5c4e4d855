-- The scripts' part in a playback. Its room goes through a round as any other, but has nowhere to wait afterwards.

Playback = {}

local kSquarePicture = 1

function GameRecordManager:PlaceSeatMarkers() RoomSeats.PlaceMarkers(Room.Replay) end

local function close()
  Winnings.PutAside()
  Qm.UIManager.CloseAllHoverWindow()
  Qm.UIManager.OpenWindow('EmptyWindow', {})
  GameRecordManager.Instance:SetRecorder(nil)
  DanceMovieMgr.Instance:Stop()
end

-- Ends the playback when a room opens: on a slow connection, one requested before may open only now.
function Playback.GiveWay()
  if not GameRecordManager.Instance:IsReplay() then return end
  close()
  SoundController.PlayIfSilent()
end

function Playback.End()
  close()
  SceneManager.Instance:ChangeScene('Community', function()
    Qm.UIManager.OpenWindow('CommunityWindow', {})
    Qm.UIManager.OpenWindow('MuseumWindow', {})
    SoundController.PlayIfSilent()
  end, kSquarePicture)
end
