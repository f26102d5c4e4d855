-- The scripts' part in a playback. Its room goes through a round as any other, but has nowhere to wait afterwards.

Playback = {}

local kSquarePicture = 1

function GameRecordManager:PlaceSeatMarkers() RoomSeats.PlaceMarkers(Room.Replay) end

function Playback.End()
  Winnings.PutAside()
  Qm.UIManager.CloseAllHoverWindow()
  Qm.UIManager.OpenWindow('EmptyWindow', {})
  GameRecordManager.Instance:SetRecorder(nil)
  SceneManager.Instance:ChangeScene('Community', function()
    Qm.UIManager.OpenWindow('CommunityWindow', {})
    Qm.UIManager.OpenWindow('MuseumWindow', {})
    SoundController.PlayIfSilent()
  end, kSquarePicture)
end
