-- The first script. It brings in all others; then the client calls StartLuaGame, and the scripts drive the game.
require 'Lua.All'

function StartLuaGame()
  HearOfOwnRecord()
  Payments.Begin()
  HearOfPurchases()
  HearOfPresents()
  WatchForMidnight()
  assert(Qm.UIManager.OpenWindow('LaunchWindow', {}), 'the launch screen does not open')
  Game.Instance:StartRoutine(function()
    wait() -- the window is seen before the music is read
    SoundController.PlayIfSilent()
  end)
end
