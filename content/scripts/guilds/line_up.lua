-- The guild's dancers for a battle. Its leaders choose them; closing the window sends their choice.

local told = {}  -- the line-up as the server knows it

local function mayChoose() return GuildManager.Instance.Duty >= Qm.GUILDDUTY.GUILD_DUTY_CP end

local function chosen(self)
  local count = 0
  for _, member in ipairs(self._list) do count = count + (member.issigned and 1 or 0) end
  return count
end

-- Takes the server's line-up, and keeps the player's unsent choices, as far as there is room.
function GuildBattleSelectSoldiersWindow:onGuildBattleSignInfoRes(stream)
  local tapped, wasThere = {}, #self._list > 0
  for _, member in ipairs(self._list) do
    if member.issigned ~= told[member.usersn] then tapped[member.usersn] = member.issigned end
  end
  self._list = Messages.Read('CS_PacketBattleSignInfoRes', stream).userinfo
  local shown = {}
  for _, member in ipairs(self._list) do
    told[member.usersn] = member.issigned
    if member.issigned then table.insert(shown, member.usersn) end
    member.issigned = member.issigned and tapped[member.usersn] ~= false
  end
  for _, member in ipairs(self._list) do
    if tapped[member.usersn] and chosen(self) < self._maxnum then member.issigned = true end
  end
  self._shown = shown
  self._table:Refill(#self._list, { function(cell) self:setCell(cell) end }, wasThere)
  self:SetNum()
  self:Part('Label', 'mask/Hint').text = Text(mayChoose() and 'battle_choose' or 'battle_chosen')
end

local function choose(self, member, row)
  if not mayChoose() then return end
  if not member.issigned and chosen(self) >= self._maxnum then
    return Helper.CheckServerErrorCode(Qm.ret_error_code.ERROR_GUILD_BATTLE_MODIFY_MEMBER_TOOMANY)
  end
  member.issigned = not member.issigned
  row:Find 'Check/On':SetActive(member.issigned)
  self:SetNum()
end

function GuildBattleSelectSoldiersWindow:setCell(cell)
  local member, row = self._list[cell.slot + 1], cell.root
  row.name = 'member_' .. cell.slot
  row:Part('Label', 'score').text = tostring(member.score)
  PlayerRow.Show(row:Find 'Who', member.usersn, member.nick, member.level, member.icon, member.head_url, member.head_md5)
  row:Find 'Check/On':SetActive(member.issigned)
  Listener.Get(row):SetClick(function() choose(self, member, row) end)
end
