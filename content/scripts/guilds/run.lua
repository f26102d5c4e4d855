-- A run in the guild battle: another try is paid, and in the end the player's own part is sent, so that others can dance
-- against him.

GuildRun = {}

function GuildBattleBatDetailWindow:onReBatClick(song)
  local danceAgain = body(GuildBattleBatDetailWindow, 'onReBatClick')
  Box.Ask(Text 'guild_battle', Text('battle_again_ask', Helper.GetGlobalConfig 'FAMILY_FIGHT_AGAIN_MONEY'), function()
    if self:IsOpen() then danceAgain(self, song) end  -- he may have been kicked meanwhile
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
