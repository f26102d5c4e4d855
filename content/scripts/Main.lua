-- The first script. It brings in all others; then the client calls StartLuaGame, and the scripts drive the game.
require 'Lua.All'

local function startMusic()
  Game.Instance:StartRoutine(function()
    wait() -- so that the window appears before the music is loaded
    SoundController.PlayIfSilent()
  end)
end

-- Unloads unused assets regularly, not only when a window closes: many at once would make one frame long.
local kTidyEvery = 180  -- seconds
local function tidyNowAndThen()
  Game.Instance:StartRoutine(function()
    while true do
      wait(kTidyEvery)
      Common.ResourceManager.UnloadUnusedAssets()
    end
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
  tidyNowAndThen()
  assert(Qm.UIManager.OpenWindow('LaunchWindow', {}), 'the launch screen does not open')
  startMusic()
  Ears():Listen(MsgHandle.MH_RESET, MsgAction.MA_RESET, startMusic)  -- signing out stops the music
end
