-- Notes when the client last read each price or value that a release may change, by its name or shop id. A page that
-- was opened later cannot show it.

Readings = {}
local latest, areShown = {}, true

function Readings.Note(key)
  if areShown then latest[key] = math.max(latest[key] or 0, Time.Real()) end
end

-- Calls `read` without noting which values it reads.
function Readings.Unshown(read, ...)
  areShown = false
  local isDone, result = pcall(read, ...)
  areShown = true
  if not isDone then error(result, 0) end
  return result
end

function Readings.AtAnyTime(key) latest[key] = math.huge end  -- for a value shown without being read here
function Readings.AreSince(key, time) return latest[key] ~= nil and latest[key] >= time end
