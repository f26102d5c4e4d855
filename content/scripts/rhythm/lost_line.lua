-- A lost connection does not disturb a dancer. The windows that reconnect stay hidden until the song is over, and his
-- reports wait until he is back in the room. Reports sent before the client noticed the loss are then repeated.
-- A karaoke singer's reports are kept likewise, in `room.song`.

MatchLine = {}

local HIDDEN_LAYER = 31
local CALLERS = { 'ReconnectServerWindow', 'ReloginWindow' }
local kAnswer = 3  -- seconds: then the client asks again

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
    local judgements = name == 'SendGameScore' and #report[1] or 0
    local function sendAndNote()
      table.insert(game.sent, { judgements = judgements, send = sendAndNote })
      sendNow()
    end
    local waits = #game.unsent > 0 or game.askedAt or game.wasDown or isDown(game.mRoom)
    if not waits then return sendAndNote() end
    table.insert(game.unsent, sendAndNote)
  end
end

-- Asked after a return, the server lists all judgements that have arrived. The others are sent again, and so are
-- show times and the end, which it counts once. Returns false for the server's other echoes.
function MatchLine.NoteArrived(game, judgements)
  if not game.askedAt then return false end
  local arrived, kept, lost = #judgements, {}, {}
  for _, report in ipairs(game.sent) do
    local hasArrived = report.judgements > 0 and report.judgements <= arrived
    if hasArrived then arrived = arrived - report.judgements end
    table.insert(hasArrived and kept or lost, hasArrived and report or report.send)
  end
  game.askedAt, game.sent = nil, kept
  table.move(game.unsent, 1, #game.unsent, #lost + 1, lost)
  game.unsent = lost
  return true
end

-- An empty report asks what has arrived.
local function ask(game)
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

local function keepReports(game) game.unsent, game.sent = {}, {} end

-- Runs each frame. Returns true if the player is offline.
local function sendWaiting(game)
  local down, wasDown = isDown(game.mRoom), game.wasDown
  if down or game.results then
    game.askedAt = nil
  elseif wasDown and #game.sent > 0 or game.askedAt and Time.Real() > game.askedAt + kAnswer then
    ask(game)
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
  local song = { mRoom = room }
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
