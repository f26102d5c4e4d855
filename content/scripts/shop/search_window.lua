-- The shop's search. Opened with [callback, money, order, tag, word]; calls back [word, money, order, tag].

ShopSearchWindow = class(WindowScript)

local kRows, kLastChoice = { 'Money', 'Order', 'Tag' }, 2

function ShopSearchWindow:OnInit()
  self.name = self:Part('InputField', 'Board/Name')
  self.name:AddSubmit(function() self:Find() end)
  self:On('Board/Find', function() self:Find() end)
  self:On('Board/All', function() self:Answer { '', 0, 0, 0 } end)
  self:On('Board/Close', function() Qm.UIManager.CloseWindow('ShopSearchWindow', true) end)
end

function ShopSearchWindow:OnOpen(pars)
  self.callback = pars[1]
  for i, row in ipairs(kRows) do self:Part('Toggle', 'Board/' .. row .. '/' .. pars[i + 1]):SetValue(true) end
  self.name:SetValue(pars[5])
end

function ShopSearchWindow:Find()
  local wishes = { self.name.value:match '^%s*(.-)%s*$', 0, 0, 0 }
  for i, row in ipairs(kRows) do
    for choice = 1, kLastChoice do
      if self:Part('Toggle', 'Board/' .. row .. '/' .. choice).value then wishes[i + 1] = choice end
    end
  end
  self:Answer(wishes)
end

function ShopSearchWindow:Answer(wishes)
  Qm.UIManager.CloseWindow('ShopSearchWindow', true)
  self.callback(wishes)
end
