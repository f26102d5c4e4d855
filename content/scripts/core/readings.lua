-- When the game has last read what a release may change, by the name of a value or by shop id. A page that came later does not
-- show it.

Readings = {}
local latest, areShown = {}, true

function Readings.Note(key)
  if areShown then latest[key] = math.max(latest[key] or 0, Time.Real()) end
end

-- For what no page tells, as a dot.
function Readings.Unshown(read, ...)
  areShown = false
  local isDone, result = pcall(read, ...)
  areShown = true
  if not isDone then error(result, 0) end
  return result
end

function Readings.AtAnyTime(key) latest[key] = math.huge end  -- the game shows it without reading it here
function Readings.AreSince(key, time) return latest[key] ~= nil and latest[key] >= time end
