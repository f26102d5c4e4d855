-- Loads the rings on the windows' cloths behind the first loading screen, and keeps them.

local kept

Ears():Listen(MsgHandle.MH_WorkLead, MsgAction.MA_WorkLead, function(pars)
  if kept or pars[1] ~= WorkLead.Step.Enter_World then return end
  kept = Common.ResourceLoader.Load('UI/LD/rings.png', 'Texture')
end)
