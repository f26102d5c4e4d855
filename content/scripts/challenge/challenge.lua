-- A challenge is a private dance room in which the server seats one opponent. Song and mode are chosen there as usual.

Challenge = {}

local kFirstMode = Qm.GAMEMODE.SINGLE_GAMEMODE_TAIKO -- the drum: two keys, which need no explanation

local function begin()
  AskServer('CS_PacketRoomCreateReq', {
    roomname = Text 'challenge_title',
    roomkind = Qm.ROOMKIND.ROOMKIND_CHALLENGE,
    gamemode = kFirstMode,
    musicid = MusicManager.Instance:RandDanceSong(kFirstMode, 1),
  })
end

function Challenge.Ask() Box.Ask(Text 'challenge_title', Text 'challenge_ask', begin) end

-- Adds the avatar of the opponent in RoomInfo.npc, also in a playback, with the skin and guild of its slot.
function Room:UpdateChallenger()
  local challenge = ChallengeDaceMgr.Instance
  challenge.IsChallenge, challenge.ChallengerNcpInfo = not self.isReplay, self.RoomInfo.npc
  local known = self:RoleAt(1)
  body(Room, 'UpdateChallenger')(self)
  local role = self:RoleAt(1)
  if known or not role then return end
  RoomAvatars.Dress(self, role, RoomSlots.At(self, 1))
  RoleManager.Instance:AddRole(role:Data().ID, role)
  role:SetDirection(self.Scene.positions[2]:Forward())
  role:PlayAnimation('daiji001', 0, 0, 1, false)
end
