-- What the player has won, she reads in peace. The windows that tell it close with all others when a place, a round or a
-- ceremony begins or ends, and come back one after the other as soon as she is free.

Winnings = {}

local kWindows = {
  'RoleLevelUpWindow', 'HeartGiftWindow', 'CommonRewardWindow', 'PetResolveWindow', 'PetLevelUpWindow', 'BabyLevelUpWindow',
}

-- `rest` follows when the window is there.
function Winnings.Tell(window, news, rest)
  local winner = RoleManager.Instance:UID()
  Game.Instance:StartRoutine(function()
    repeat
      wait()
      if RoleManager.Instance:UID() ~= winner then return end
    until LoversTreeMgr.Ins:UserIsFree() and Qm.UIManager.OpenWindow(window, news)
    if rest then rest() end
  end)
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

function Winnings.PutAside()
  for _, name in ipairs(kWindows) do
    if isOpen(name) then
      Winnings.Tell(name, { table.unpack(Qm.UIManager.GetWindow(name).param) })
      Qm.UIManager.CloseWindow(name, true)
    end
  end
end
