-- Who dances for the own guild. Its leaders choose; what they have chosen is sent when they close the window.

local function mayChoose() return GuildManager.Instance.Duty >= Qm.GUILDDUTY.GUILD_DUTY_CP end

function GuildBattleSelectSoldiersWindow:onGuildBattleSignInfoRes(stream)
  self._list = Messages.Read('CS_PacketBattleSignInfoRes', stream).userinfo
  self._table:setData(#self._list, { function(cell) self:setCell(cell) end })
  self:SetNum()
  self:GetChildComponentLua('Label', 'mask/Hint').text = Helper.GetLanguage(mayChoose() and 'battle_choose' or 'battle_chosen')
end

local function choose(self, member, row)
  if not mayChoose() then return end
  local chosen = 0
  for _, each in ipairs(self._list) do chosen = chosen + (each.issigned and 1 or 0) end
  if not member.issigned and chosen >= self._maxnum then
    return Helper.CheckServerErrorCode(Qm.ret_error_code.ERROR_GUILD_BATTLE_MODIFY_MEMBER_TOOMANY)
  end
  member.issigned = not member.issigned
  row:Find 'Check/On':SetActive(member.issigned)
  self:SetNum()
end

function GuildBattleSelectSoldiersWindow:setCell(cell)
  local member, row = self._list[cell.slot + 1], cell.root
  row.name = 'member_' .. cell.slot
  row:Find 'score':GetComponent('Label').text = tostring(member.score)
  PlayerRow.Show(row:Find 'Who', member.usersn, member.nick, member.level, member.icon, member.head_url, member.head_md5)
  row:Find 'Check/On':SetActive(member.issigned)
  Listener.Get(row):SetClick(function() choose(self, member, row) end)
end
