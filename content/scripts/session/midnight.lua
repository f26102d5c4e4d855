-- Offers and free turns restart at midnight. Open windows ask again, as after a pause.

local kLooksEvery, kLate = 20, 5  -- seconds; late, so that the server's day has surely begun

local function today()
  local client = Client.Instance
  return GameNetHandler.Instance.isInGame and client:ServerDay(client:ServerTime() - kLate) or nil
end

function WatchForMidnight()
  Game.Instance:StartRoutine(function()
    local day
    while true do
      local now = today()
      if day and now and now ~= day then
        Raise(MsgHandle.MH_Reconnect, MsgAction.MA_Refresh, 0.0)
      end
      day = now
      wait(kLooksEvery)
    end
  end)
end
