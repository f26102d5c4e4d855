-- Rows of things and of colours to choose from, in windows about avatars. They are made from a hidden one, and reused.

Choices = {}

local function cell(list, i)
  local node = list.cells[i]
  if not node then
    node = PrefabManager.Instantiate(list.original, list.grid)
    node.name = list.original.name .. i
    list.cells[i] = node
    Listener.Get(node):SetClick(function() list.tap(list.entries[i]) end)
  end
  return node
end

-- `draw(node, entry)` fills a cell, `isOn(entry)` tells what is chosen, `tap(entry)` chooses.
function Choices.New(original, grid, draw, isOn, tap)
  local list = { original = original, grid = grid, draw = draw, isOn = isOn, tap = tap, cells = {}, entries = {} }
  function list:Show(entries)
    self.entries = entries
    for i = 1, math.max(#entries, #self.cells) do
      local node = cell(self, i)
      node:SetActive(i <= #entries)
      if i <= #entries then self.draw(node, entries[i]) end
    end
    self:Mark()
    self.grid:GetComponent('Grid'):Reposition()
    local view = self.grid:Parent() and self.grid:Parent():GetComponent 'ScrollView'
    if view then view:ResetPosition() end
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

function Choices.Picture(image, model)
  image:SetTexture(Common.ResourceLoader.Load('UI/LD/ShopPreview/' .. model .. '.png', 'Texture'))
  image:SetMask(Common.ResourceLoader.Load('UI/LD/ShopPreviewAlpha/' .. model .. '.png', 'Texture'))
end

function Choices.Colour(hex)
  local function part(at) return tonumber(hex:sub(at, at + 1), 16) / 255 end
  return Color(part(1), part(3), part(5), 1)
end

-- A dot in the colour of an item, for things whose picture is the same in all colours.
function Choices.Dot(node, code)
  local thing, row = Wardrobe.Find(code)
  local colours = thing and Swatches[thing[4]]
  node:SetActive(colours ~= nil)
  if colours then node:GetComponent('Sprite').color = Choices.Colour(colours[row + 1]) end
end

local showItem = body(RoleDressingItem, 'SetData')
function RoleDressingItem:SetData(item)
  showItem(self, item)
  Choices.Dot(self:GetChild 'Colour', item.ID)
end
