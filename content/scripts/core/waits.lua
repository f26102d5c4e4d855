-- The client's names for what a routine waits for: wait(CoroutineTimeManager.Instance[0.5]) is the same as
-- wait(0.5).

local function seconds(_, count) return type(count) == 'number' and count or nil end

CoroutineTimeManager = {
  Instance = setmetatable({ EndOfFrame = Moment.EndOfFrame, Item = seconds }, { __index = seconds }),
}
