-- The messages and events that a room handles, from its creation to its release.

local messages = {
  CS_PacketRoomSlotlistRes = 'GetRoomSlotlistRes',
  CS_PacketEnterRoomNoticeRes = 'EnterRoomNoticeRes',
  CS_PacketRoomLeaveNoticeRes = 'LeaveRoomNoticeRes',
  CS_PacketRoomLeaveRes = 'LeaveRoomRes',
  CS_PacketOperateSlotRes = 'OperateSlotRes',
  CS_PacketKickOutRoomRes = 'KickOutRoomRes',
  CS_PacketChangeMasterRes = 'ChangeMasterRes',
  CS_PacketChangeTeamRes = 'ChangeTeamRes',
  CS_PacketEnterUserSlotRes = 'EnterUserSlotRes',
  CS_PacketEnterAudienceSlotRes = 'EnterAudienceSlotRes',
  CS_PacketRoomUserUpdateRes = 'OnNoticeUserUpdateRes',
  CS_PacketRoomModifyRes = 'RoomModifyRes',
  CS_PacketHoutaiRes = 'OnQieHouTaiRes',

  CS_PacketChangeMusicRes = 'ChangeMusicRes',
  CS_PacketChangeStageRes = 'ChangeStageRes',
  CS_PacketChangeGamemodeRes = 'ChangeModeRes',
  CS_PacketRoomReadyRes = 'ReadyGameRes',
  CS_PacketRoomDonotStartRes = 'NotStartGameRes',
  CS_PacketGameStartRes = 'StartGameRes',
  CS_PacketGameSyncRes = 'GetGameSyncRes',
  CS_PacketGameInGameRes = 'GetGameScoreRes',
  CS_PacketRoomNotesSameTriggerRes = 'GetGameNotesSameTriggerRes',
  CS_PacketSendComboRes = 'GetGameComboRes',
  CS_PacketSendShowtimeRes = 'GetGameShowTimeRes',
  CS_PacketSendFaceRes = 'GetGameExpressionRes',
  CS_PacketGameEndRes = 'GameEndRes',

  CS_PacketOperateDisplayRes = 'OperateDisplayRes',
  CS_PacketRoomSetPosRes = 'SetRoomPosRes',
  CS_PacketRoomSonglistRes = 'GetRoomSongListRes',
  CS_PacketRoomSelectSongRes = 'SelectSongRes',
  CS_PacketRoomDeleteSongRes = 'DeleteSongRes',
  CS_PacketRoomGetUdpAddrRes = 'GetUdpAddrssRes',
  CS_PacketAchorSonglistRes = 'GetAnchorSongListRes',
  CS_PacketRoomAnchorMucicRes = 'GetAnchorRoomInfoRes',
  CS_PacketAchorAddsongRes = 'AnchorSelectSongRes',
  CS_PacketAchorDelsongRes = 'AnchorDeleteSongRes',
  CS_PacketAchorSetPriceRes = 'AnchorSetPriceRes',
  CS_PacketAchorShowRes = 'AnchorSetShowRes',

  CS_PacketRoomWeddingStaffRes = 'WeddingStaffRes',
  CS_PacketCoupleStartWeddingRes = 'OnStartWeddingRes',
  CS_PacketCoupleHongBaoRes = 'OnRedPacketsRes',
  CS_PacketItemSendPresentRes = 'onItemSendRes',
  CS_PacketClawToyBroadcastRes = 'onClaWtoyBroadcast',

  CS_PacketRoomWalkRes = 'RoomWalkRes',
  CS_PacketRoomFlyStateRes = 'OnRoomFlyState',
  CS_PacketRoomEnterPosRes = 'OnRoomEnterPos',
  CS_PacketRoomPosSpeedRes = 'OnRoomPosSpeedRes',
  CS_PacketRoomPushSwingRes = 'OnRoomPushSwing',
  CS_PacketRoomSnsActionRes = 'OnRoomTakePosRes',
  CS_PacketRoomPushWaterRes = 'OnRoomAction',
  CS_PacketRoomAddExpRes = 'OnRoomAddExpRes',
  CS_PacketInviteHidemeRes = 'OnRoomHideInviteRes',
  CS_PacketInviteHideResponsRes = 'OnRoomHideInviteRespRes',
  CS_PacketHideAppRes = 'OnRoomHideAppRes',
  CS_PacketHideKickRes = 'OnRoomHideKickRes',
  CS_PacketHideUpdateRes = 'OnRoomHideUpdateRes',
}

local events = {
  AppReset = { MsgHandle.MH_RESET, MsgAction.MA_RESET },
  OnReconnect = { MsgHandle.MH_Reconnect, MsgAction.MA_Refresh },
  OnClickRoomPos = { MsgHandle.MH_Room, MsgAction.MA_RoomPos },
}

-- Messages go to the current room, and keep it alive until its handler returns.
local function handlerFor(method)
  return function(news)
    local room = Room.CurrentRoom()
    if room then room[method](room, news) end
  end
end

-- Turns the microphone off at once. The room stays until the player has read why he was signed out.
local function signedOut()
  if Room.CurrentRoom() then RoomVoice.Release(Room.CurrentRoom()) end
end

local function listen()
  local ears = Ears()
  ears:Listen('CS_PacketKickRes', signedOut)
  for name, method in pairs(messages) do ears:ListenToBytes(name, handlerFor(method)) end
  ears:ListenToBytes('CS_PacketRoomPosSpeedRes', RoomSpots.RestUnlisted)  -- runs after the room's own handler
  for method, key in pairs(events) do ears:Listen(key[1], key[2], handlerFor(method)) end
  return ears
end

local listeners, ears = 0, nil  -- the next room may be made before the last one is released

function Room:Init()
  self.listens = true
  listeners = listeners + 1
  if listeners == 1 then ears = listen() end
end

function Room:Releas()
  Room.StopCountdown()
  RoomVoice.Release(self)
  self:CloseVoiceLink()
  RoomFlow.LeaveScene(self)
  RoomAvatars.ForgetOwnPlace()
  if not self.listens then return end
  self.listens = false
  listeners = listeners - 1
  if listeners == 0 then ears:Stop() end
end
