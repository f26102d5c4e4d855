-- The live ranking of a match: one list, a list for each team, or the couples; and the teams' bar.

GlobalConfig.Tune { BASE_SCORE_TEAM = 1000, SCORE_RATIO_TEAM = 20000 } -- the bar shows up to about twice the score

MatchRanking = {}

local RED, BLUE = Qm.TEAMIDX.TEAM_RED, Qm.TEAMIDX.TEAM_BLUE
local OVERTAKE = 0.25 -- seconds

-- Returns the place of a row of `entries`, sorted by score. Equal scores share it, unless the room breaks ties.
function MatchRanking.PlaceOf(entries, number)
  local room = ShownRound.GetRoom()
  if room and RoomKinds.Of(room).ComesFirst then return number end
  while number > 1 and entries[number - 1].score == entries[number].score do number = number - 1 end
  return number
end

local function listFor(game, team)
  if game.m_TeamMode == Match.COUPLES then return game.m_RankGridCouple, game.m_RankItemCouple, game.m_RankList end
  if game:IsAlone() then return game.m_RankGridSingle, game.m_RankItem, game.m_RankList end
  if team == RED then return game.m_RankGridTeamRed, game.m_TeamRankItemRed, game.m_RankListTeamRed end
  return game.m_RankGridTeamBlue, game.m_TeamRankItemBlue, game.m_RankListTeamBlue
end

-- Keeps names and combos off the ranking.
local function keepClear(game)
  local area = game.node:Part('Widget', 'Line/Left/Area')
  if game:IsAlone() then
    area.height = math.min(area.height, math.max(#game.ranking, 1) * game.m_RankGridSingle.cellHeight)
  end
  NameBoardController.Instance.keptClear = area
end

function MatchRanking.Open(game)
  game.m_RankGridSingle.node:SetActive(game:IsAlone() and not game.isLadder) -- the ladder has its own ranking
  game.m_RankTeam:SetActive(game.m_TeamMode == Match.TEAMS)
  game.m_RankGridCouple.node:SetActive(game.m_TeamMode == Match.COUPLES)
  game.m_ScoreCouple:SetActive(game.m_TeamMode == Match.COUPLES)
  game.m_TeamScoreBar.node:SetActive(not game:IsAlone())
  game.ranking = {}
  for slot = 0, 3 do
    local data = game.m_RoleDatas[game.m_SlotSn[slot]]
    if data then
      local grid, original, list = listFor(game, data.mTeamIdx)
      local row = original:Copy(grid.node):GetComponent 'DanceRankInfo'
      list:Add(row)
      table.insert(game.ranking, { data = data, team = data.mTeamIdx, slot = slot, row = row, grid = grid })
    end
  end
  if not game.isLadder then keepClear(game) end
  game:UpdateUI()
end

function DanceGame:GetScore(id, score, rank)
  if not self.m_RoleDatas[id] then return end
  self.m_RoleScores[id] = score
  if rank == 1 then self:UpdateUI() end
end

-- Rows slide to their new places.
local function reorder(game)
  for _, entry in ipairs(game.ranking) do entry.from = entry.place and entry.row.node.localPosition end
  for _, entry in ipairs(game.ranking) do entry.grid:Reposition() end
  for _, entry in ipairs(game.ranking) do
    local node = entry.row.node
    entry.place = node.localPosition
    if entry.from then
      node.localPosition = entry.from
      Tween.Move(node, entry.place, OVERTAKE):With(Ease.OutQuad)
    end
  end
end

local function showTeams(game, totals)
  game.m_RedScore, game.m_BlueScore = totals[RED], totals[BLUE]
  game.m_ScoreCoupleRed.text, game.m_ScoreCoupleBlue.text = Profile.Grouped(totals[RED]), Profile.Grouped(totals[BLUE])
  if not game.m_IsStart then return end
  game:StopRoutine 'UpdateTeamScoreBar'
  game:StartRoutine 'UpdateTeamScoreBar'
end

function DanceGame:UpdateUI()
  local totals = { [RED] = 0, [BLUE] = 0 }
  for _, entry in ipairs(self.ranking) do
    entry.score = self.m_RoleScores[entry.data.ID]
    totals[entry.team] = (totals[entry.team] or 0) + entry.score
  end
  local room = Room.CurrentRoom()
  local comesFirst = room and RoomKinds.Of(room).ComesFirst
  table.sort(self.ranking, function(a, b)
    if a.score ~= b.score then return a.score > b.score end
    if comesFirst and a ~= b then return comesFirst(a.data.ID, b.data.ID) end
    return a.slot < b.slot
  end)

  local leading, lists, moved = totals[BLUE] > totals[RED] and BLUE or RED, {}, false
  for _, entry in ipairs(self.ranking) do
    local name, before = self:IsAlone() and 'all' or entry.team, entry.row.node.name
    local list = lists[name] or {}
    lists[name] = list
    table.insert(list, entry)
    local place = MatchRanking.PlaceOf(list, #list)
    if self.m_TeamMode == Match.COUPLES then
      entry.row:SetData(entry.data, entry.score, entry.team == leading and 1 or 2, place)
    else
      entry.row:SetData(entry.data, entry.score, place)
    end
    moved = moved or entry.row.node.name ~= before
  end
  if moved then reorder(self) end
  if not self:IsAlone() then showTeams(self, totals) end
end
