-- When the client last read each value that a release may change, by its name or shop id. A page opened later does not
-- show it.

Readings = {}
local latest, areShown = {}, true

function Readings.Note(key)
  if areShown then latest[key] = math.max(latest[key] or 0, Time.Real()) end
end

-- Calls `read` without noting it.
function Readings.Unshown(read, ...)
  areShown = false
  local isDone, result = pcall(read, ...)
  areShown = true
  if not isDone then error(result, 0) end
  return result
end

function Readings.AtAnyTime(key) latest[key] = math.huge end  -- the game shows it without reading it here
function Readings.AreSince(key, time) return latest[key] ~= nil and latest[key] >= time end
