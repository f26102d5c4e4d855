-- A lost connection does not disturb a dancer. The windows that reconnect stay hidden until the song is over, and his
-- reports wait until he is back in the room. Reports sent before the client noticed the loss are then repeated.

MatchLine = {}

local HIDDEN_LAYER = 31
local CALLERS = { 'ReconnectServerWindow', 'ReloginWindow' }
local kAnswer = 3  -- seconds to wait for the dancer's score after a return

-- `isReturning` is cleared once the server has let him in again.
local function isDown(room)
  if not GameNetHandler.Instance:CheckIsConnect() then room.isReturning = true end
  return room.isReturning == true
end

-- A singer's reports wait likewise. Only he ends his song, so that one is kept even if he seemed online.
local function reportSung(room, isEnd, send)
  local down = isDown(room)
  if down or isEnd then table.insert(room.unsung, send) end
  if not down then send() end
end

local sendScore = body(Room, 'SendGameScore')

for _, name in ipairs { 'SendGameScore', 'SendGameShowTime', 'GameEndReq' } do
  local send = body(Room, name)
  Room[name] = function(...)
    local game, room, report = Match.current, Room.CurrentRoom(), table.pack(...)
    local function sendNow() send(table.unpack(report, 1, report.n)) end
    if room and room.unsung then return reportSung(room, name == 'GameEndReq', sendNow) end
    if not (game and game.unsent and game:IsActive()) then return sendNow() end
    local function sendAndNote()
      local isScore = name == 'SendGameScore'
      table.insert(isScore and game.unanswered or game.repeatable, { judgements = report[1], send = sendAndNote })
      sendNow()
    end
    if #game.unsent == 0 and not game.askedAt and not isDown(game.mRoom) then return sendAndNote() end
    table.insert(game.unsent, sendAndNote)
  end
end

-- Returns how many of the unanswered reports have led from `combo` to the server's, counting as the server does.
local function countArrived(game, combo)
  local isClassic = game.m_GameMode == Qm.GAMEMODE.SINGLE_GAMEMODE_CLASSIC
  local arrived = combo == game.ownCombo and 0 or #game.unanswered
  for i, report in ipairs(game.unanswered) do
    for _, judgement in ipairs(report.judgements) do
      local goesOn = judgement == Qm.PANJUNG.PERFECT or not isClassic and judgement ~= Qm.PANJUNG.MISS
      combo = goesOn and combo + 1 or 0
    end
    if combo == game.ownCombo then arrived = i end
  end
  return arrived
end

-- The server answers each report of judgements with the dancer's score.
function MatchLine.NoteScore(game, echo)
  if not game.unanswered then return end
  local score, combo = game.ownScore, game.ownCombo
  game.ownScore, game.ownCombo = echo.score, echo.combo
  if echo.isshowtime then return end
  if not game.askedAt then return table.remove(game.unanswered, 1) end
  local lost = { table.unpack(game.unanswered, score == echo.score and 1 or countArrived(game, combo) + 1) }
  table.move(game.repeatable, 1, #game.repeatable, #lost + 1, lost)
  for i, report in ipairs(lost) do table.insert(game.unsent, i, report.send) end
  game.askedAt, game.unanswered, game.repeatable = nil, {}, {}
end

-- An empty report asks for the score, which tells what has arrived.
local function askForScore(game)
  game.askedAt = Time.Real()
  sendScore({}, false, false, false)
end

function MatchLine.ShowCallers(layer)
  for _, name in ipairs(CALLERS) do
    local window = Qm.UIManager.GetWindow(name)
    if window and window.Root and window.Root.layer ~= layer then window.Root:SetLayerOfTree(layer) end
  end
end

-- Leaving needs the connection: shows the reconnect windows.
function DanceGame:LeaveCallBack(yes)
  if yes then MatchLine.ShowCallers(self.node.layer) end
  body(DanceGame, 'LeaveCallBack')(self, yes)
end

-- Runs in the match's routine, from the signal to begin.
function MatchLine.Mind(game)
  local notice = game.node:Find 'Hud/Top/Offline'
  game.unsent, game.ownScore, game.ownCombo = {}, 0, 0
  game.unanswered, game.repeatable = {}, {}  -- `repeatable`: show times and the end, which the server counts once
  local wasDown = false
  while true do
    local down = isDown(game.mRoom)
    notice:SetActive(down and not game.finishedAt)
    if down then
      MatchLine.ShowCallers(game.finishedAt and game.node.layer or HIDDEN_LAYER)
      game.askedAt = nil
    elseif wasDown and #game.unanswered + #game.repeatable > 0 then
      askForScore(game)
    elseif game.askedAt and Time.Real() > game.askedAt + kAnswer then
      game.askedAt, game.unanswered = nil, {}
    end
    wasDown = down
    while not (down or game.askedAt) and #game.unsent > 0 do table.remove(game.unsent, 1)() end
    wait()
  end
end
