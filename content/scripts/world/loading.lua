-- Fills the loading screen: a random picture and its tip, of the kind that this change of scene asks for.

function Loading:Show(pars)
  local kind, rows = pars[1] or 0, {}
  for _, row in ipairs(DataManager.Instance._loadingBGDatas:GetUnits()) do
    if row.type == kind then rows[#rows + 1] = row end
  end
  local row = rows[math.random(math.max(1, #rows))]  -- nil before the server's tables are there
  self.picture:SetTexture(Common.ResourceLoader.Load('UI/LD/LoadingTexture/' .. (row and row.icon or 'loading_0.png'), 'Texture'))
  self.tip.text = row and row.tips or ''
  self.bar:SetValue(0)
  for _, part in ipairs { self.picture, self.tip, self.bar } do part.node:SetActive(true) end
  Raise(MsgHandle.MH_Loading, MsgAction.MA_Start)
end
