-- The first script. It brings in all others; then the client calls StartLuaGame, and the scripts drive the game.
require 'Lua.All'

function StartLuaGame()
  Qm.UIManager.OpenWindow('LaunchWindow', {})
  SoundController.PlayIfSilent()
end
