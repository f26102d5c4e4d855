-- Grids of items or colours to choose from. Their cells are copies of a hidden one, and are reused.

Choices = {}

-- `draw(node, entry)` fills a cell, `isOn(entry)` tells whether it is chosen, `tap(entry)` chooses it.
function Choices.New(original, grid, draw, isOn, tap)
  local list = { original = original, grid = grid, draw = draw, isOn = isOn, tap = tap, cells = {}, entries = {} }
  function list:Show(entries, staysScrolled)
    self.entries = entries
    FillRows(self.original, entries, function(node, entry, i)
      self.cells[i], node.name = node, self.original.name .. i
      Listener.Get(node):SetClick(function() self.tap(entry) end)
      self.draw(node, entry)
    end, self.grid)
    self:Mark()
    local view = self.grid:Parent() and self.grid:Parent():GetComponent 'ScrollView'
    if view and not staysScrolled then view:ResetPosition() end
  end
  function list:Mark()
    for i, entry in ipairs(self.entries) do
      local on = self.isOn(entry)
      for _, part in ipairs { 'On', 'Ring', 'Check' } do
        local mark = self.cells[i]:Find(part)
        if mark then mark:SetActive(on) end
      end
    end
  end
  return list
end

function Choices.Colour(hex)
  local function part(at) return tonumber(hex:sub(at, at + 1), 16) / 255 end
  return Color(part(1), part(3), part(5), 1)
end
