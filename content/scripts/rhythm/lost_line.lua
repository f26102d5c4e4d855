-- A lost connection does not disturb a dancer. The windows that reconnect stay hidden until the song is over, and his
-- reports wait until he is back in the room.

MatchLine = {}

local HIDDEN_LAYER = 31
local CALLERS = { 'ReconnectServerWindow', 'ReloginWindow' }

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

for _, name in ipairs { 'SendGameScore', 'SendGameShowTime', 'GameEndReq' } do
  local send = body(Room, name)
  Room[name] = function(...)
    local game, room, report = Match.current, Room.CurrentRoom(), table.pack(...)
    local function later() send(table.unpack(report, 1, report.n)) end
    if room and room.unsung then return reportSung(room, name == 'GameEndReq', later) end
    if not (game and game.unsent and game:IsActive() and (#game.unsent > 0 or isDown(game.mRoom))) then return send(...) end
    table.insert(game.unsent, later)
  end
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
  game.unsent = {}
  while true do
    local down = isDown(game.mRoom)
    notice:SetActive(down and not game.finishedAt)
    if down then MatchLine.ShowCallers(game.finishedAt and game.node.layer or HIDDEN_LAYER) end
    while not down and #game.unsent > 0 do table.remove(game.unsent, 1)() end
    wait()
  end
end
