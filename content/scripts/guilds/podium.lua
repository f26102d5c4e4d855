-- The podium of the guild battle: [guild, its name, its place from 0], or [0] when no guild has signed up.

function GuildBattleSofaWindow:OnOpen(pars)
  body(GuildBattleSofaWindow, 'OnOpen')(self, pars)
  TopUI.Instance:HideAll()
  self._topguild, self._normalguild = self:GetChild 'mask/Top/First', self:GetChild 'mask/Top/Other'
  self._topname = self:Part('Label', 'mask/Top/First/Name')
  self._normalname = self:Part('Label', 'mask/Top/Other/Name')
  self:OnTap('mask/TopLeft/ButtonBack', function() self:onCloseClick() end)
  self:OnTap('mask/TopRight/Rules', function() self:onbsgzClick() end)
  self:OnTap('mask/BottomRight/Ranking', function() self:onjfpmClick() end)
  self:OnTap('mask/BottomRight/Scores', function() self:oncsdfClick() end)
  local guild, name, place = pars[1], pars[2], pars[3]
  self:GetChild 'mask/Empty':SetActive(not name)
  self:Part('Label', 'mask/Empty/Label').text =
    Text(name and 'battle_no_dancers' or 'battle_no_guilds')
  OptionalFiles.Fetch(self.Root, 'jiazu_01.scene', function(isHere)
    if isHere then self:LoadScene() end
    if name then self:ChangeShowGuild(guild, name, place) end
  end)
end
