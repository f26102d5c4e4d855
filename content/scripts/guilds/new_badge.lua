-- Tells that the guild has unlocked or improved a badge. Opened with [badge id].
GuildIconOpenWindow = class(WindowScript)

function GuildIconOpenWindow:OnInit()
  self:On('Mask/Board/Ok', function() Qm.UIManager.CloseWindow('GuildIconOpenWindow', true) end)
end

function GuildIconOpenWindow:OnOpen(pars)
  GuildEmblem.Show(self:Part('Image', 'Mask/Board/Icon'), pars[1])
  self:Part('Label', 'Mask/Board/Name').text = DataManager.Instance._guildBadgeDatas:GetUnit(pars[1]).name
end
