-- When the game has last read what a release may change, by the name of a value or by shop id. A page that came later does not
-- show it.

Readings = {}
local latest = {}

function Readings.Note(key) latest[key] = math.max(latest[key] or 0, Time.Real()) end
function Readings.AtAnyTime(key) latest[key] = math.huge end  -- the game shows it without reading it here
function Readings.AreSince(key, time) return latest[key] ~= nil and latest[key] >= time end
