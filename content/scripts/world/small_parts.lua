-- Small components that any window or scene may place.

function NameBoard:OnClicked() Qm.UIManager.OpenWindow(self.mAction, {}) end

function UserInfo:OnClick()
  if self:Data() then SocialSystemMgr.Ins:GoLookPlayer(self:Data().ID) end
end

function OnLineTime:Start()
  self:OnLineTimer()
  self:CallLater('OnLineTimer', 1, 1)
end

function OnLineTime:OnLineTimer()
  local seconds = math.floor(Time.Real())
  OnLineTime.time = seconds
  if self.lab then self.lab.text = Helper.CovertNumberToHHMMSS(seconds, true) end
end

-- Hooks that this game has no use for.
function Overlook:ServerTimerAcount() end    -- the client keeps the server's time by its own clock
function UserNameBoard:OnLingwu() end        -- nothing raises MA_LingWu
function TopTouchEffect:onAppResetTest() end -- players type "=", the key that would reset
