-- The signs over the buildings. They are part of the interface, so that they stay readable from a high camera.

Signs = { all = {} }

function Signs.Clear()
  for _, sign in ipairs(Signs.all) do destroy(sign.node) end
  Signs.all = {}
end

function Signs.Add(place, mark, name, window, tap)
  Signs.root = Signs.root or NameBoardController.Instance.node:Parent():Find 'Signs'
  local node = PrefabManager.Load('UI/LD/Element/BuildingNameBoard', Signs.root)
  node.name = 'sign_' .. place  -- the name by which the guide finds it
  local board = node:GetComponent 'BuildingNameBoard'
  board.mark = mark
  board:SetData(name, UINames[window] or UINames.UnopenWindow, true)
  local width = board.label:PrintedSize().x + 36
  for _, part in ipairs { 'Board', 'Board/Normal', 'Board/Hall' } do node:Part('Widget', part).width = width end
  local touches = Listener.Get(node:Find 'Board')
  touches:SetClick(tap)
  touches:SetDrag(function(_, delta) Overlook.Instance:Drag(delta) end)  -- dragging a sign moves the camera
  touches:SetPress(function(_, down) Overlook.Instance:OnPress(down) end)
  Signs.all[#Signs.all + 1] = { place = place, node = node, mark = mark, dot = node:Find 'Board/Dot' }
end

local function signOf(place)
  for _, sign in ipairs(Signs.all) do
    if sign.place == place then return sign end
  end
end

function Signs.MarkOf(place)
  local sign = signOf(place)
  return sign and sign.mark
end

-- Shows or hides the red dot on a sign: something new waits there.
function Signs.ShowDot(place, isThere)
  local sign = signOf(place)
  if sign then sign.dot:SetActive(isThere) end
end
