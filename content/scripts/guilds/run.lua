-- The end of a run in the guild battle: the player's own part of it is sent, so that others can dance against him.

GuildRun = {}

function GuildRun.ShowResults(room, records)
  local battle, recorder = GuildBattleMgr.Instance, GameRecordManager.Instance:Dance()
  local own = {}
  for i, record in ipairs(records) do own[i] = record end
  battle:DelHisUserResult(own)
  if room.isReplay or not recorder or #own == 0 then
    return Qm.UIManager.OpenWindow('DanceResultWindow', { records, room.RoomInfo.teammode })
  end
  recorder.baseInfo.results = own
  battle:UpRecord()
  recorder.baseInfo.results = records
  battle:WaitShowResult()
end
