-- Enters a room, changes between its scenes, and leaves it. A room's `phase` is 'waiting', 'round' or 'results'.

RoomFlow = {}

local kRoomPicture, kSquarePicture = 0, 1  -- kinds of loading screen
local kExpected = '*'  -- in place of a password: the room knows the player

local trip  -- the latest change of scene, whose end a room waits for

function RoomFlow.Changed() Raise(MsgHandle.MH_Room, MsgAction.MA_Refresh) end

local function askForPassword(number) Qm.UIManager.OpenWindow('PasswordWindow', { number, '', false }) end

local wanted, knocks  -- the room's number, and whether the request had no password
local kAnswers = 3  -- seconds: after that, the answer may have been lost
local knockedAt = -kAnswers

function RoomFlow.IsKnocking() return Time.Real() < knockedAt + kAnswers end
Ears():Listen(MsgHandle.MH_Reconnect, MsgAction.MA_Refresh, function(pars)
  if pars[2] then knockedAt = -kAnswers end  -- requests sent before a reconnect get no answer
end)

-- For an open room (number, password) or (number, password, kind, song), for a locked one (number, password, known,
-- kind, song). From a list (`known`), the first request has no password, since the server may expect the player, or let
-- nobody in just now.
function GameNetHandler.EnterRoomReq(number, typed, known)
  if known == false then return askForPassword(number) end
  if number == wanted and typed ~= kExpected and RoomFlow.IsKnocking() then return end  -- a second tap
  wanted, knocks, knockedAt = number, known == true, Time.Real()
  AskServer('CS_PacketRoomEtnerReq', { roomno = number, passwd = knocks and '' or typed })
end

function RoomFlow.ComeBack(number) GameNetHandler.EnterRoomReq(number, kExpected) end

-- Closes all windows behind the loading screen, except the effects, those that reconnect and, if asked, a notice.
local kStay = { EffectWindow = true, ReconnectServerWindow = true, ReloginWindow = true }
function RoomFlow.ClearScreen(keepsNotice)
  Winnings.PutAside()
  for _, window in ipairs { table.unpack(Qm.UIManager.Instance:OpeningHoverWindow()) } do
    local stays = kStay[window] or keepsNotice and window == 'MessageBoxWindow'
    if not stays then Qm.UIManager.CloseWindow(window, true) end
  end
  Qm.UIManager.OpenWindow('EmptyWindow', {})
  TopUI.Instance:HideAll()
end

function RoomFlow.LeaveScene(room)
  trip = nil
  room.isStaged = false
  RoomVoice.Hush(room)
  room:ClearRoles()
end

-- Forgets windows opened outside before a place opens its own: going back would lead out.
function RoomFlow.ForgetOutside() Qm.UIManager.PopToOpenWindowStack 'CommunityWindow' end

-- Clears the room's chat and the player's draft: they are not for the players of the next place.
function RoomFlow.ForgetWords()
  ChatManager.Instance:ClearChannel(ChatChannel.Room, 0)
  Drafts.Instance:Forget(ChatManager.DraftOf(ChatChannel.Room, 0))
end
Ears():Listen(MsgHandle.MH_RESET, MsgAction.MA_RESET, RoomFlow.ForgetWords)  -- signing out leaves every room

local kPatience = 3  -- seconds to wait for the server: the loading screen must not cover a connection error

-- Changes the scene. `arrived` runs when its cameras work and the server has sent the slots and the rides' speeds,
-- unless the room has gone elsewhere. `loaded` can prepare the scene a frame earlier, unseen.
function RoomFlow.GoTo(room, scene, arrived, loaded)
  RoomFlow.LeaveScene(room)
  RoomFlow.ClearScreen()
  local mine, latest = {}, nil
  trip = mine
  local function lacksNews()
    local isKnown = room.knowsPeople and not (RoomKinds.IsSocial(room) and RoomSpots.LackRides(room))
    return not isKnown and not room.isReplay and Time.Real() < latest
  end
  local function arrive()
    if trip ~= mine then return end
    local hasWaited = mine.waits
    mine.waits = lacksNews()
    if mine.waits then return TimerManager.Instance:AddFarmeTimer(1, arrive, {}) end
    if hasWaited then SceneManager.Instance:waiteCloseLoadingNow() end
    arrived()
  end
  SceneManager.Instance:ChangeScene(scene, function()
    latest = Time.Real() + kPatience
    mine.waits = lacksNews()
    TimerManager.Instance:AddFarmeTimer(1, arrive, {})
    if loaded and trip == mine then loaded() end
  end, kRoomPicture)
end

-- Keeps the loading screen until the server has sent the players of the new scene.
local closeLoading = body(SceneManager, 'waiteCloseLoading')
function SceneManager:waiteCloseLoading(pars)
  if not (trip and trip.waits) then closeLoading(self, pars) end
end

-- Runs `step` in the next frame, unless the room has gone elsewhere.
function RoomFlow.NextFrame(step)
  local mine = trip
  TimerManager.Instance:AddFarmeTimer(1, function() if trip == mine then step() end end, {})
end

local function furnish(room)
  local scene, isSocial = SceneManager.Instance:CurrentController(), RoomKinds.IsSocial(room)
  Scenery.StartMoving(scene)
  Scenery.Furnish(scene, isSocial)
  if not isSocial then return end
  scene.node:AddComponent 'SightLines'  -- keeps the view free
  RoomSpots.StartRides(room, scene)
end

-- Returns a room to waiting, or to the rest of a song that somebody is singing.
function Room:BackToWaiting()
  if self.isReplay then return Playback.End() end
  if self.isLesson then return Room.LeaveRoomReq(nil) end
  self.phase, self.Game, self.quitsRound, self.gameHasStart = 'waiting', nil, false, false
  if RoomKinds.Of(self).Waits then RoomKinds.Of(self).Waits(self) end
  if RoomKinds.Of(self).voice and self.RoomInfo.state ~= Qm.FIELD_STATE.FIELD_STATE_WAIT then
    RoomFlow.ForgetOutside()
    return self:StartGame(false)
  end
  local scene = RoomKinds.Of(self).Scene
  if scene then
    RoomFlow.GoTo(self, scene(self.RoomInfo), function() self:EnterRoomSceneFinish() end, function() furnish(self) end)
  elseif self.isStaged then  -- the room has nowhere to wait
    Room.LeaveRoomReq(nil)
  end
end

function Room:EnterRoomSceneFinish()
  self.isStaged, self.enterRoomFinish = true, true
  self:CreateRoles()
  self.Scene.node:AddComponent 'SceneZoom'
  if RoomKinds.Of(self).window == 'DanceWaitingWindow' then RoomView.KeepStickFree(self) end
  if RoomKinds.Of(self).voice then
    RoomSeats.PlaceMarkers(self)
    RoomVoice.BetweenSongs(self)
  end
  local window = RoomKinds.Of(self).window
  if window then
    RoomFlow.ForgetOutside()
    Qm.UIManager.OpenWindow(window, {})
  end
  RoomFlow.Staged(self)
  RoomFlow.CheckEntered(self)
end

function RoomFlow.Staged(room)
  if RoomKinds.Of(room).Staged then RoomKinds.Of(room).Staged(room) end
end

local kYouAreHost = 277
function RoomFlow.CheckEntered(room)
  if not room.enterRoomFinish or #room.Players == 0 then return end
  if room.isNewHost then TopUI.Instance:ShowTip(Text(kYouAreHost), 1, nil) end
  room.isNewHost = false
  if room.hasEntered then return end
  room.hasEntered = true
  Raise(MsgHandle.MH_WorkLead, MsgAction.MA_WorkLead, WorkLead.Step.Enter_Room)
  if RoomKinds.Of(room).Entered then RoomKinds.Of(room).Entered(room) end
  Tutorials.OnRoomEntered(room)
end

-- Clears the chat and restores music for the next place.
local function endRoom(room)
  RoomFlow.ForgetWords()
  if RoomKinds.Of(room).Left then RoomKinds.Of(room).Left(room) end
  if room.phase ~= 'waiting' or room.roomAudioController then SoundController.PlayIfSilent() end  -- the room was silent
end

local function enter(info)
  local kind = RoomKinds[info.roomkind]
  if not kind then return AskServer 'CS_PacketRoomLeaveReq' end
  Playback.GiveWay()
  if Room.CurrentRoom() then endRoom(Room.CurrentRoom()) end
  Room.SetCurrentRoom(nil)
  Room.sIsLeave, Room.TaskLeaveCallback = false, nil
  local room = Room()
  room.RoomInfo, room.enterRoomFinish = info, not kind.Scene
  Room.SetCurrentRoom(room)
  Room.GetRoomSlotReq(true)
  if kind.voice then room:OpenVoiceLink() end
  room:BackToWaiting()
end

function GameNetHandler:CreateRoomRes(stream)
  local answer = Messages.Read('CS_PacketRoomCreateRes', stream)
  if Helper.CheckServerErrorCode(answer.res) and answer.roominfo then enter(answer.roominfo) end
end

function GameNetHandler:EnterRoomRes(stream)
  local answer = Messages.Read('CS_PacketRoomEnterRes', stream)
  knockedAt = -kAnswers
  local room, info = Room.CurrentRoom(), answer.res == 0 and answer.roominfo
  if room and (room.isReturning or info and info.roomno == room.RoomInfo.roomno) then
    return RoomFlow.Returned(room, info)
  end
  if info then return enter(info) end
  local asker = Qm.UIManager.GetWindow 'PasswordWindow'
  local isAsked = asker and asker:IsOpen()
  if answer.res ~= Qm.ret_error_code.ERROR_ROOMENTER_PASSWORD_ERROR or isAsked and not knocks then
    Helper.CheckServerErrorCode(answer.res)
  elseif not isAsked then  -- else the dialog is open already
    askForPassword(wanted)
  end
end

-- Requests what has changed in the room while the client slept or was offline.
local function catchUp(room)
  Room.GetRoomSlotReq(false)
  if RoomKinds.IsSocial(room) then Room.SendRoomPosSpeedReq() end
end

-- Runs after a pause, after a reconnect and at midnight, with [seconds away, whether reconnected].
function Room:OnReconnect(pars)
  if not pars[2] then return catchUp(self) end
  if Room.sIsLeave then return Room.LeaveRoomReq(Room.TaskLeaveCallback) end
  self.isReturning = true
  RoomFlow.ComeBack(self.RoomInfo.roomno)
end

function RoomFlow.Returned(room, info)
  room.isReturning = false
  if not info then
    TopUI.Instance:ShowTip(Text 'room_lost', 1.5, nil)
    return Room.ReturnToSquare(Room.LeaveRoomeSceneFinish)
  end
  RoomSlots.TakeHost(room, info.mastersn, info.masternick)
  if room.knowsSongs then room.sang = room.phase ~= 'waiting' end  -- at the disconnect; `phase` may change soon
  room.RoomInfo, room.knowsPeople, room.knowsSongs = info, false, false
  Room.iswaitingenterposres = false
  catchUp(room)
  if RoomKinds.Of(room).voice then room:OpenVoiceLink() end  -- the relay forgets offline clients
  if RoomKinds.Of(room).Waits then RoomKinds.Of(room).Waits(room) end  -- the answer may have been lost
  RoomRound.SayAgain(room)
end

-- Leaving

-- Returns to the square, even after a refusal: that means that the player is in no room.
function Room:LeaveRoomRes(stream)
  Room.ReturnToSquare(Room.TaskLeaveCallback or Room.LeaveRoomeSceneFinish)
end

function Room.ReturnToSquare(arrived)
  local room = Room.CurrentRoom()
  if not room then return end
  Room.sLastRoomKind = room.RoomInfo.roomkind
  Room.sLastRoomOwner = room.RoomInfo.mastersn == RoleManager.Instance:UID()
  Room.sIsLeave, Room.TaskLeaveCallback = false, nil
  endRoom(room)
  RoomFlow.ClearScreen(room.isPutOut)
  Room.SetCurrentRoom(nil)
  SceneManager.Instance:ChangeScene('Community', arrived, kSquarePicture)
end

-- Leaves if the scene fails to load, so that nobody waits.
Ears():Listen(MsgHandle.MH_Loading, MsgAction.MA_RESET, function()
  if GameRecordManager.Instance:IsReplay() then return Playback.End() end
  if not Room.CurrentRoom() then return end
  AskServer 'CS_PacketRoomLeaveReq'
  Room.ReturnToSquare(Room.LeaveRoomeSceneFinish)
end)

function Room.LeaveRoomeSceneFinish()
  Qm.UIManager.OpenWindow('CommunityWindow', {})
  local hall = (RoomKinds[Room.sLastRoomKind] or {}).hall
  if not hall then return end
  LeftWindows.Instance:ExpectReturn(hall)
  Qm.UIManager.OpenWindow(hall, {})
end
