-- The way into a room: its number and password, the answer, the scene.

-- (number, password), (number, password, kind, song) or (number, password, known, kind, song): a room with a password
-- asks for it, whether the client knows it from the list or not.
function GameNetHandler.EnterRoomReq(number, password, known)
  if known == true then return Qm.UIManager.OpenWindow('PasswordWindow', { number, password }) end
  if known == false then return Qm.UIManager.OpenWindow('PasswordWindow', { number, '', false }) end
  local request = Messages.New 'CS_PacketRoomEtnerReq'
  request.roomno, request.passwd = number, password
  Client.Instance.tcpClient.Channel:Send(request)
end

local kBackground = 2  -- of the loading screen

function GameNetHandler:EnterRoomRes(stream)
  local answer = Messages.Read('CS_PacketRoomEnterRes', stream)
  if not Helper.CheckServerErrorCode(answer.res) or not answer.roominfo then return end
  local room = Room()
  room.RoomInfo = answer.roominfo
  Room.SetCurrentRoom(room)
  local place = DataManager.Instance._sceneWaitingRooms:GetUnit(answer.roominfo.wutai)
  SceneManager.Instance:ChangeScene(place.model, function()
    if room.EnterRoomSceneFinish then room:EnterRoomSceneFinish() end
  end, kBackground)
end
