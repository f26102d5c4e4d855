-- What the player has won, she reads in peace. The windows that tell it close with all others when a place, a round or a
-- ceremony begins or ends, and come back one after the other as soon as she is free.

Winnings = {}

local kWindows = {
  'RoleLevelUpWindow', 'HeartGiftWindow', 'CommonRewardWindow', 'PetResolveWindow', 'PetLevelUpWindow', 'BabyLevelUpWindow',
}

local waiting = {}  -- the windows of news that are still to be told

-- `rest` follows when the window is there.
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

-- For a window that tells all of it at once.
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
