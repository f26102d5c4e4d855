-- What a routine may wait for, under the names of the client: wait(CoroutineTimeManager.Instance[0.5]).
-- To `wait`, a number of seconds is its own wait.

local function seconds(_, count) return type(count) == 'number' and count or nil end

CoroutineTimeManager = {
  Instance = setmetatable({ EndOfFrame = Moment.EndOfFrame, Item = seconds }, { __index = seconds }),
}
