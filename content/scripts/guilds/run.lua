-- A run in the guild battle: a second try costs diamonds. After the run, the player's recording is sent, so that others
-- can dance against it.

GuildRun = {}

function GuildBattleBatDetailWindow:onReBatClick(song)
  local danceAgain = body(GuildBattleBatDetailWindow, 'onReBatClick')
  Box.Ask(Text 'guild_battle', Text('battle_again_ask', Helper.GetGlobalConfig 'FAMILY_FIGHT_AGAIN_MONEY'), function()
    if self:IsOpen() then danceAgain(self, song) end  -- it closes if the guild kicks the player
  end)
end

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
