-- A lost connection does not disturb a dancer. The windows that reconnect stay hidden until the song is over, and his
-- reports wait until he is back in the room. Reports sent before the client noticed the loss are then repeated.
-- A karaoke singer's reports are kept likewise, in `room.song`.

MatchLine = {}

local HIDDEN_LAYER = 31
local CALLERS = { 'ReconnectServerWindow', 'ReloginWindow' }
local kAnswer = 3  -- seconds to wait for the player's score after a return

-- `isReturning` is cleared once the server has let him in again.
local function isDown(room)
  if not GameNetHandler.Instance:CheckIsConnect() then room.isReturning = true end
  return room.isReturning == true
end

local sendScore = body(Room, 'SendGameScore')

for _, name in ipairs { 'SendGameScore', 'SendGameShowTime', 'GameEndReq' } do
  local send = body(Room, name)
  Room[name] = function(...)
    local room, report = Room.CurrentRoom(), table.pack(...)
    local game = room and room.song or Match.current
    local function sendNow() send(table.unpack(report, 1, report.n)) end
    if not (game and game.unsent and game:IsActive()) then return sendNow() end
    local function sendAndNote()
      local isScore = name == 'SendGameScore'
      table.insert(isScore and game.unanswered or game.repeatable, { judgements = report[1], send = sendAndNote })
      sendNow()
    end
    local waits = #game.unsent > 0 or game.askedAt or game.wasDown or isDown(game.mRoom)
    if not waits then return sendAndNote() end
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

local function sendAgain(game, lost)
  table.move(game.repeatable, 1, #game.repeatable, #lost + 1, lost)
  for i, report in ipairs(lost) do table.insert(game.unsent, i, report.send) end
  game.askedAt, game.repeatable = nil, {}
end

-- The server answers each report of judgements with the dancer's score.
function MatchLine.NoteScore(game, echo)
  if not game.unanswered then return end
  local score, combo = game.ownScore, game.ownCombo
  game.ownScore, game.ownCombo = echo.score, echo.combo
  if echo.isshowtime then return end
  if not game.askedAt then return table.remove(game.unanswered, 1) end
  sendAgain(game, { table.unpack(game.unanswered, score == echo.score and 1 or countArrived(game, combo) + 1) })
  game.unanswered = {}
end

-- Asked for a singer's score, the server also lists the ratings of all lines that have arrived.
function MatchLine.NoteRatings(song, ratings)
  local lost = {}
  while song.askedAt and #song.unanswered > #ratings do table.insert(lost, 1, table.remove(song.unanswered)) end
  if song.askedAt then sendAgain(song, lost) end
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

local function keepReports(game)
  game.unsent, game.ownScore, game.ownCombo = {}, 0, 0
  game.unanswered, game.repeatable = {}, {}  -- `repeatable`: show times and the end, which the server counts once
end

-- Runs each frame. Returns true if the player is offline.
local function sendWaiting(game)
  local down, wasDown = isDown(game.mRoom), game.wasDown
  if down then
    game.askedAt = nil
  elseif wasDown and #game.unanswered + #game.repeatable > 0 then
    askForScore(game)
  elseif game.askedAt and Time.Real() > game.askedAt + kAnswer then
    if game.isSong then sendAgain(game, {}) else game.askedAt, game.unanswered = nil, {} end
  end
  game.wasDown = down
  while not (down or game.askedAt) and #game.unsent > 0 do table.remove(game.unsent, 1)() end
  return down
end

-- Runs in the match's routine, from the signal to begin.
function MatchLine.Mind(game)
  local notice = game.node:Find 'Hud/Top/Offline'
  keepReports(game)
  while true do
    local down = sendWaiting(game)
    notice:SetActive(down and not game.finishedAt)
    if down then MatchLine.ShowCallers(game.finishedAt and game.node.layer or HIDDEN_LAYER) end
    wait()
  end
end

-- Runs from the start of a song until its results.
function MatchLine.MindSong(room)
  local song = { mRoom = room, isSong = true }
  function song.IsActive() return room.song == song and room.phase == 'round' and Room.CurrentRoom() == room end
  keepReports(song)
  room.song = song
  Game.Instance:StartRoutine(function()
    while song:IsActive() do
      sendWaiting(song)
      wait()
    end
    if room.song == song then room.song = nil end
  end)
end
