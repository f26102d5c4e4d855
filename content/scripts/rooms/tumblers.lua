-- Tumblers appear in a social room now and then, for a minute. The first player at a tumbler catches it, and gets a
-- present. The list of slots tells who has caught which; its seed is the time at which they appeared.

Tumblers = {}

GlobalConfig.Tune {
  BUDAOWENG_CNT = 5,           -- as many as stand in tumblers.prefab
  BUDAOWENG_GIFTID = 25004,
  BUDAOWENG_CD = 300,          -- seconds from one appearance to the next
  BUDAOWENG_TIMELIMIT = 60,
}

local kSquare = Vector3(2.1, 0.04, -4.3)  -- the middle of the square in the room's scene

local function secondsLeft(room)
  local goneAt = room.TumblerRandSeed + GlobalConfig.values.BUDAOWENG_TIMELIMIT
  return #room.TumblersUsnLst > 0 and math.max(goneAt - Client.Instance:ServerTime(), 0) or 0
end

-- Shows the tumblers in the scene, and the count-down of their time.
function Tumblers.Show(room)
  local left, scene = secondsLeft(room), room.Scene.node
  local all = scene:Find 'tumblers'
  if left > 0 then
    all = all or PrefabManager.Load('tumblers', 'Effect/Town/tumblers', scene)
    all:SetPosition(kSquare)
    all:SetAngles(Vector3(0, room.TumblerRandSeed % 360, 0))  -- turned differently each time
  end
  for i = 1, all and all:ChildCount() or 0 do
    all:Child(i - 1):SetActive(left > 0 and room.TumblersUsnLst[i] == 0)
  end
  local clock = TumblerTimeCount.Ins
  if not clock then return end
  clock.node:Parent():SetActive(left > 0)
  if left > 0 then clock:RefeshTime(left) end
end

function Tumblers.Take(room, holders, seed)
  local isNew = seed ~= room.TumblerRandSeed
  if isNew and #holders > 0 then Raise(MsgHandle.MH_Chat, MsgAction.MA_RoomTip, Text 'tumbler_out') end
  for i, id in ipairs(holders) do
    local holder = id ~= 0 and not isNew and room.TumblersUsnLst[i] == 0 and room:GetRoleData(id)
    if holder then
      Raise(MsgHandle.MH_Chat, MsgAction.MA_RoomTip, Text('tumbler_caught', Room.ChatName(id, holder.nick, true)))
    end
  end
  room.TumblersUsnLst, room.TumblerRandSeed = holders, seed
  if room.isStaged and RoomKinds.IsSocial(room) then Tumblers.Show(room) end
end

-- Hides the tumblers when their time is over. The client's count-down raises this per tumbler.
Ears():Listen(MsgHandle.MH_Tumblers, MsgAction.MA_Tumblers, function()
  local room = Room.CurrentRoom()
  if not room.isStaged or not RoomKinds.IsSocial(room) then return end
  room.TumblerRandSeed = 0
  Tumblers.Show(room)
  RoomFlow.Changed()
end)

local open = body(SocialRoomWindow, 'OnOpen')
function SocialRoomWindow:OnOpen(pars)
  local room = Room.CurrentRoom()
  if secondsLeft(room) == 0 then room.TumblersUsnLst = {} end  -- the time ended while the window was closed
  open(self, pars)
  Tumblers.Show(room)
end

local function catch(room, index)
  if room.isCatching then return end
  room.isCatching = true
  AskServer('CS_PacketBudaowenReq', { idx = index }, function(answer)
    room.isCatching = false
    if answer and Helper.CheckServerErrorCode(answer.res) then
      Qm.UIManager.OpenWindow('CommonRewardWindow', { answer.gotcode, answer.gotcnt, Text 'tumbler_yours' })
    end
  end, 'CS_PacketItemUseRes')
end

function SceneInputReceiver:_OnClick()
  local room, index = Room.CurrentRoom(), tonumber(self.node.name:match '^tumbler_(%d+)$')
  if not room or not index then return end
  for _, id in ipairs(room.TumblersUsnLst) do
    if id == RoleManager.Instance:UID() then return Hint 'tumbler_one' end
  end
  if room:GetMyPlayer().driversn ~= 0 then return Hint 'room_stand_first' end
  SecondTaps.Ignore()  -- a second tap could hit the ground beside it
  RoomWalks.To(room, self.node:Position(), function() catch(room, index) end)
end
