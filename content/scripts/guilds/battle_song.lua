-- Lists the best runs of a song in the guild battle. Opened with [song, runs, whether the player's guild is red].
GuildBattleSongDetailWindow = class(WindowScript)

function GuildBattleSongDetailWindow:OnInit()
  self:On('Mask/Board/Background/btn_close', function()
    Qm.UIManager.CloseWindow('GuildBattleSongDetailWindow', true)
  end)
end

function GuildBattleSongDetailWindow:OnOpen(pars)
  local song, runs, isRed = pars[1], pars[2], pars[3]
  local data = MusicManager.Instance:GetDanceSongData(song.musicid)
  self:Part('Label', 'Mask/Board/Song').text = data and data:Name() or ''
  FillRows(self.window:GetChild 'Mask/Board/Runs/Grid/Run', runs, function(row, run, place)
    local isOwn = run.guildid == GuildManager.Instance.SelfGuildId
    Profile.ShowPlace(row:Part('Sprite', 'Medal'), row:Part('Label', 'Place'), place)
    row:Part('Sprite', 'Team'):SetSprite(isOwn == isRed and 'team_red' or 'team_blue')
    RoleData.GetHeadIcon(run.usersn, row:Part('Image', 'Icon'), run.icon, run.head_url, run.head_md5)
    row:Part('Label', 'Name').text = run.nick
    row:Part('Label', 'Score').text = run.iscomplete and tostring(run.score) or Text 'battle_broken_off'
    row:Part('Label', 'Points').text = '+' .. (run.iscomplete and GuildBattleMgr.Instance:GetBattleRankScore(place) or 0)
  end)
end
