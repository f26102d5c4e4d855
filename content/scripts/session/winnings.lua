-- Windows that show what the player has won close with all others when a place, a round or a ceremony begins or ends,
-- and reopen one after the other once she is free.

Winnings = {}

local kWindows = {
  'RoleLevelUpWindow', 'HeartGiftWindow', 'CommonRewardWindow', 'PetResolveWindow', 'PetLevelUpWindow', 'BabyLevelUpWindow',
}

local waiting = {}  -- the windows that still have to open, by their news

-- Opens `window` with `news` as soon as the player is free. `rest` runs after that.
function Winnings.Tell(window, news, rest)
  local winner = RoleManager.Instance:UID()
  waiting[news] = window
  Game.Instance:StartRoutine(function()
    while waiting[news] do
      wait()
      if RoleManager.Instance:UID() ~= winner then waiting[news] = nil end
      if waiting[news] and LoversTreeMgr.Ins:UserIsFree() then
        waiting[news] = nil
        if Qm.UIManager.OpenWindow(window, news) then return rest and rest() end
        waiting[news] = window
      end
    end
  end)
end

-- Returns all news that wait for a window, so that it can show them together.
function Winnings.Take(window)
  local all = {}
  for news, its in pairs(waiting) do
    if its == window then all[#all + 1], waiting[news] = news, nil end
  end
  return all
end

local function isOpen(name)
  local window = Qm.UIManager.GetWindow(name)
  return window and window:IsOpen()
end

function Winnings.AreOpen()
  for _, name in ipairs(kWindows) do
    if isOpen(name) then return true end
  end
  return false
end

function Winnings.PutOff(window, news)
  Winnings.Tell(window, { table.unpack(news) })
  Qm.UIManager.CloseWindow(window, true)
end

function Winnings.PutAside()
  for _, name in ipairs(kWindows) do
    if isOpen(name) then Winnings.PutOff(name, Qm.UIManager.GetWindow(name).param) end
  end
end
