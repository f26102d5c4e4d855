-- The differences between the kinds of rooms. A feature with a kind of its own sets these in its row, if need be:
--
--   window              the window that opens over the room's scene
--   hall                the window that opens when the player has left
--   Scene(info)         returns the scene to wait in; without it, the room has none
--   MarkOf(room, slot)  returns where a slot's player waits, if not on the scene's mark of the same number
--   voice               true if the room has a link to the voice relay
--   Waits(room)         runs when the room begins to wait, before the scene is there, and after a reconnect
--   Staged(room)        runs when a scene of the room is there, to wait in or for a round
--   Entered(room)       runs once, when the scene is there and the slots are known
--   Left(room)          runs when the player leaves for the square or another room
--   Join(room, slots)   adds dancers who are not in the server's list of slots
--   OpenRound(room)     opens the round's windows on the stage, if not just the mode's match
--   EndRound(room, records)   ends a round, in place of the match
--   ComesFirst(id, other)     true if player `id` is before `other` at the same score; else slots decide
--   ShowResults(room, records)  in place of the usual window

local function sceneOf(rows, id) return rows:ContainsKey(id) and rows:GetUnit(id).model or 'harbour_stage' end

RoomScenes = {}
function RoomScenes.Waiting(info) return sceneOf(DataManager.Instance._sceneWaitingRooms, info.wutai) end
function RoomScenes.Stage(info) return sceneOf(DataManager.Instance._sceneDatas, info.stageid) end

-- Requests the anchor and the songs: a player who was invited may not know whose room it is.
local function askAboutAnchor(room)
  Room.anchorsn = room.RoomInfo.mastersn
  Room.GetAnchorRoomInfoReq()
  Room.GetAnchorSongListReq()
end

local function markAtWedding(room, slot) return WeddingRoom.MarkOf(room, slot) end

-- The order in which players take the places before the Dance Hall. The first ones are at the near side and look over the
-- circle; the last ones have posts, benches and the hall's wall beside them.
local kCircle = { 7, 8, 6, 5, 10, 3, 11, 2, 9, 4, 12, 1 }
local function markInTown(room, slot) return room.Scene.positions[kCircle[slot + 1] or slot + 1] end

local kind = Qm.ROOMKIND
RoomKinds = {
  [kind.ROOMKIND_NORMAL] = { window = 'DanceWaitingWindow', hall = 'DanceHallWindow', Scene = RoomScenes.Waiting },
  [kind.ROOMKIND_KTV] = { window = 'SingWattingWindow', hall = 'SingHallWindow', Scene = RoomScenes.Stage,
                          voice = true, Waits = function() Room.GetRoomSongListReq() end },
  [kind.ROOMKIND_WEDDING] = { window = 'WeddingWaitingWindow', Scene = RoomScenes.Stage, MarkOf = markAtWedding },
  [kind.ROOMKIND_VIP_WEDDING] = { window = 'WeddingWaitingWindow', Scene = RoomScenes.Stage, MarkOf = markAtWedding },
  [kind.ROOMKIND_CHALLENGE] = { window = 'DanceWaitingWindow', Scene = RoomScenes.Waiting,
                                Left = function() ChallengeDaceMgr.Instance.IsChallenge = false end },
  [kind.ROOMKIND_SNS] = { window = 'SocialRoomWindow', hall = 'CarnivalHallWindow',
                          Scene = function() return 'social_square' end, MarkOf = markInTown },
  [kind.ROOMKIND_ANCHOR] = { window = 'AnchorWaittingWindow', hall = 'SingHallWindow', Scene = RoomScenes.Stage,
                             voice = true, Waits = askAboutAnchor },
  [kind.ROOMKIND_ANCHOR_SENIOR] = { window = 'AnchorWaittingWindow', hall = 'SingHallWindow',
                                    Scene = RoomScenes.Stage, voice = true, Waits = askAboutAnchor },
  [kind.ROOMKIND_LADDER] = { hall = 'LadderWindow', OpenRound = function(room) LadderFight.Open(room) end,
                             ShowResults = function(room, records) LadderFight.ShowResults(room, records) end,
                             Left = function() GameRecordManager.Instance:SetRecorder(nil) end },
  [kind.ROOMKIND_GUILDBATTLE] = { hall = 'GuildBattleBatDetailWindow',
                                  Join = function(_, slots) GuildBattleMgr.Instance:AddHisRoleData(slots) end,
                                  ComesFirst = function(id, other)  -- recorded dancers were faster
                                    return GuildBattleMgr.Instance:SortScoreRankFun(id, 0, other, 0) < 0
                                  end,
                                  ShowResults = function(room, records) GuildRun.ShowResults(room, records) end },
}

function RoomKinds.Of(room) return RoomKinds[room.RoomInfo.roomkind] or {} end
function RoomKinds.IsSocial(room) return room.RoomInfo.roomkind == kind.ROOMKIND_SNS end

GlobalConfig.Tune {
  -- Seconds in a full and ready room: until the first announcement, the second, the question to the master; for the
  -- master's answer; after a no.
  ROOM_START_TIME_1 = 10, ROOM_START_TIME_2 = 10, ROOM_START_TIME_3 = 10,
  ROOM_START_TIME_4 = 15, ROOM_START_TIME_5 = 40,
  KARAOKE_STAGE = 3,  -- built for singing: it has no marks and camera moves for a dance
  MOUNT_INVITATION_DISTANCE = 20,  -- maximum distance between two players, in fifths of a unit
  REFUSE_INVITE_MOUNTS_CD = 60, KICK_MOUNTS_RIDE_CD = 60,
  LEISURE_ROOM_EXP = 5, LEISURE_ROOM_TIME_CD = 60,  -- XP for staying in company; seconds from one to the next
}
