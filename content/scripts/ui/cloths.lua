-- The rings lie on every cloth, so they are read behind the first loading screen, and kept.

local kept

Ears():Listen(MsgHandle.MH_WorkLead, MsgAction.MA_WorkLead, function(pars)
  if kept or pars[1] ~= WorkLead.Step.Enter_World then return end
  kept = Common.ResourceLoader.Load('UI/LD/rings.png', 'Texture')
end)
