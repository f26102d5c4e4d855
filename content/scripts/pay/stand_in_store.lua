-- The desktop's test store takes no money: the player chooses the result. Opened with [product id, callback].

require 'Lua.core.windows'

StandInStoreWindow = class(WindowScript)

local kResults = { Pay = '0', Fail = '1', Cancel = '2', Silent = 'silent' }  -- result codes of DesktopPhone

function StandInStoreWindow:Settle(result)
  local settle = self.settle
  self.settle = nil
  if settle then settle(result) end
end

function StandInStoreWindow:OnInit()
  for button, result in pairs(kResults) do
    self:On('Board/' .. button, function()
      self:Settle(result)
      Qm.UIManager.CloseWindow('StandInStoreWindow', true)
    end)
  end
end

function StandInStoreWindow:OnOpen(pars)
  self:Settle(kResults.Cancel)  -- cancels an order that was still open
  local product = DataManager.Instance._rechargeDatas:GetUnit(pars[1])
  self.settle = pars[2]
  self:Part('Label', 'Board/Order/Name').text = Text('store_product', product.name, product.mcash)
  self:Part('Label', 'Board/Order/Price').text = Text 'store_free'
end

function StandInStoreWindow:OnClose() self:Settle(kResults.Cancel) end
