-- The first script. It brings in all others; then the client calls StartLuaGame, and the scripts drive the game.
require 'Lua.All'

local function startMusic()
  Game.Instance:StartRoutine(function()
    wait() -- the window is seen before the music is read
    SoundController.PlayIfSilent()
  end)
end

function StartLuaGame()
  HearOfOwnRecord()
  HearOfHerLevel()
  Payments.Begin()
  HearOfPurchases()
  HearOfPresents()
  ClawRewards.Begin()
  WatchForMidnight()
  assert(Qm.UIManager.OpenWindow('LaunchWindow', {}), 'the launch screen does not open')
  startMusic()
  Ears():Listen(MsgHandle.MH_RESET, MsgAction.MA_RESET, startMusic)  -- signing out has stopped it
end
