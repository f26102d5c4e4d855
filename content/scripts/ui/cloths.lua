-- Decoding a cloth takes longer than all else that opening a window does. The rings are on every cloth, and that of
-- friends, pages and chat comes up most: both are read behind the first loading screen, and kept.

local kept

ClientMsgDispatcher.Instance:Register(MsgHandle.MH_WorkLead, MsgAction.MA_WorkLead, function(pars)
  if kept or pars[1] ~= WorkLead.Step.Enter_World then return end
  kept = { Common.ResourceLoader.Load('UI/LD/rings.png', 'Texture'), Common.ResourceLoader.Load('UI/LD/cloth/talk.png', 'Texture') }
end)
