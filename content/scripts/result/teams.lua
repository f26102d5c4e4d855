-- The results of teams and couples: both lists come in, their totals count up, and then the outcome appears.

local COUNTING = 1.6 -- seconds
local RED, BLUE = Qm.TEAMIDX.TEAM_RED, Qm.TEAMIDX.TEAM_BLUE

local function teamOf(record)
  local player, room = ResultItem.PlayerOf(record), ShownRound.GetRoom()
  if not player then return end
  local slot = room and RoomSlots.Of(room, player.usersn)
  return slot and slot.teamidx or Results.LooksOf(player.usersn).mTeamIdx
end

local function fillList(window, team, template, grid)
  local total = 0
  for _, record in ipairs(window._results) do
    if teamOf(record) == team then
      local row = ResultItemTeam(template:Copy(grid.node))
      row:SetInfo(record)
      Results.rows[row] = record
      row.m_Root:SetActive(true)
      if record == window.own then row.m_Root:GetComponent('Sprite'):SetSprite 'row_own' end
      window._itemsTeam:Add(row)
      total = total + record.score
    end
  end
  grid:Reposition()
  return total
end

local function judge(sprite, lead)
  sprite:SetSprite(lead > 0 and 'win' or lead < 0 and 'lose' or 'draw')
  sprite:MakePixelPerfect()
  sprite.node:SetLocalScale(Vector3(0.75, 0.75, 1))
  sprite.node:SetActive(true)
end

function DanceResultTeamWindow:UpdateUI()
  self.redScore = fillList(self, RED, self._itemRedPfb, self._redgrid)
  self.blueScore = fillList(self, BLUE, self._itemBluePfb, self._bluegrid)
  self.selfteam = self.own and teamOf(self.own) or Qm.TEAMIDX.TEAM_SINGLE
  local redLead = self.redScore - self.blueScore
  Results.ShowOwnBlock(self, function(record) return (teamOf(record) == RED and redLead or -redLead) > 0 end)
  Results.Play(self)
  self._grid:StartRoutine(function()
    self._redTeam:SetActive(true)
    self._blueTeam:SetActive(true)
    self._grid:StartRoutine(self:redscoretick())
    self._grid:StartRoutine(self:bluescoretick())
    wait(COUNTING)
    judge(self._redWinLose, redLead)
    judge(self._blueWinLose, -redLead)
  end)
end
