-- Decides when questions and news from others are shown: one after the other, as soon as the player is free.

-- False from a round's start until its results are left, and on the way to a place, since a window would close unread;
-- also while the player looks at what he has won.
function LoversTreeMgr:UserIsFree()
  local room = Room.CurrentRoom()
  local isUnderWay = SceneManager.Instance.startLoad or RoomFlow.IsKnocking()
    or room and (room.phase ~= 'waiting' or Room.sIsLeave)
  if isUnderWay or Winnings.AreOpen() then return false end
  return GameNetHandler.Instance.isInGame and body(LoversTreeMgr, 'UserIsFree')(self)
end

-- Windows with their fields that are true during a draw or a grab: no questions then.
local kPlays = { WaWaJiWindow = 'isAnimPlaying', LuckyDrawWindow = 'm_bIsTurning', LotteryWindow = 'IsLotterying' }

function NoticeMsgMgr:MayAsk()
  for name, isUnderWay in pairs(kPlays) do
    local window = Qm.UIManager.GetWindow(name)
    if window and window:IsOpen() and window[isUnderWay] then return false end
  end
  return body(NoticeMsgMgr, 'MayAsk')(self)
end

-- Returns the next question. An invitation to a room comes first, since it runs out; inside a room it waits.
local function nextOf(notices)
  local kinds, first = NoticeClassName, nil
  for _, kind in ipairs(notices:NoticeMsgDic()) do
    if kind ~= kinds.CS_PacketInviteRes then
      first = first or kind
    elseif not Room.CurrentRoom() and not Helper.isTraceing then
      return kind
    end
  end
  return first
end

-- False while the partner's record is still awaited: some questions are about the partner.
local function knowsPartner() return LoversTreeMgr.Ins.coupleInfo ~= nil or RoleManager.Instance:SelfData().CoupleID == 0 end

-- When the player last answered a question. The next one waits for the server, since a yes to a guild or a letter may
-- settle it. After a lost connection, the client requests all questions again.
local askedAt = 0
function NoticeMsgMgr:Answered(kind)
  body(NoticeMsgMgr, 'Answered')(self, kind)
  askedAt = Time.Real()
end
Ears():Listen(MsgHandle.MH_Reconnect, MsgAction.MA_Refresh, function() askedAt = Time.Real() end)

local function knowsWhatItBrought()
  local session, search = GameNetHandler.Instance, Qm.UIManager.GetWindow 'ReconnectServerWindow'
  local hasLine = session:CheckIsConnect() and not session.isEntering and not (search and search:IsOpen())
  return hasLine and not Answers.MayStillCome(askedAt)
end

local function showNext(notices)
  local kind = nextOf(notices)
  if kind and notices:MayAsk() and knowsPartner() and knowsWhatItBrought() then notices:ExcuteMsg(kind) end
end

local isWatching = false
function NoticeMsgMgr:add(kind, notice)
  body(NoticeMsgMgr, 'add')(self, kind, notice)
  showNext(self)
  if isWatching then return end
  Game.Instance:StartRoutine(function()
    while #self:NoticeMsgDic() > 0 do
      isWatching = true
      wait(1)
      isWatching = false  -- reset first: an error below must not block later questions
      showNext(self)
    end
  end)
end
