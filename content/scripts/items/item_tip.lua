-- Describes an item. Opened with [whether it can be used, item, function that uses it, offset of the board].

ItemTip = class(WindowScript)

local function close() Qm.UIManager.CloseWindow('ItemTip', true) end

function ItemTip:OnInit()
  for _, path in ipairs { 'Mask', 'Board/Close', 'Board/Ok' } do self:On(path, close) end
  self:On('Board/Use', function()
    local use = self.use
    self.use = nil
    close()
    if use then use() end
  end)
end

function ItemTip:OnOpen(pars)
  local canUse, item = pars[1], pars[2]
  self.use = #pars > 2 and pars[3] or nil
  self.window:GetChild('Board'):SetLocalPosition(Vector3(#pars > 3 and pars[4] or 0, 0, 0))
  self.window:GetChild('Board/Use'):SetActive(canUse)
  self.window:GetChild('Board/Ok'):SetActive(not canUse)
  ItemCell.Show(self.window:GetChild 'Board/Item', item.ID, 0)
  self:Part('Label', 'Board/Ribbon/Title').text = item.Name
  self:Part('Label', 'Board/Tip').text = item.Tip:gsub('\\n', ' '):gsub('\n', ' ')
end
