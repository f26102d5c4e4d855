-- The names over the buildings. They lie in the interface, so that they stay readable, and go along with the camera.

Signs = { all = {} }

local function place()
  local camera, board = CameraControl.Instance:MainCamera(), Signs.root:Parent():Find('Camera'):GetComponent('InterfaceCamera'):GetCamera()
  for _, sign in ipairs(Signs.all) do
    local point = camera:WorldToScreen(sign.mark:Position())
    sign.node:SetActive(point.z > 0)
    if point.z > 0 then sign.node:SetPosition(board:ScreenToWorld(Vector3(point.x, point.y, 0))) end
  end
end

function Signs.Clear()
  for _, sign in ipairs(Signs.all) do destroy(sign.node) end
  Signs.all = {}
end

function Signs.Add(mark, name, window, tap)
  Signs.root = Signs.root or NameBoardController.Instance.node:Parent():Find 'Signs'
  local node = PrefabManager.Load('UI/LD/Element/BuildingNameBoard', Signs.root)
  local board = node:GetComponent 'BuildingNameBoard'
  board:SetData(name, UINames[window] or UINames.UnopenWindow, true)
  local width = board.label:PrintedSize().x + 36
  for _, part in ipairs { 'Board', 'Board/Normal', 'Board/Hall' } do node:Find(part):GetComponent('Widget').width = width end
  local touches = Listener.Get(node:Find 'Board')
  touches:SetClick(tap)
  touches:SetDrag(function(_, delta) Overlook.Instance:Drag(delta) end)  -- signs don't stand in a finger's way
  touches:SetPress(function(_, down) Overlook.Instance:OnPress(down) end)
  Signs.all[#Signs.all + 1] = { node = node, mark = mark }
end

function Signs.Show(on)
  if Signs.root then Signs.root:SetActive(on) end
end

function Signs.Refresh()
  if #Signs.all > 0 then place() end
end

ClientMsgDispatcher.Instance:Register(MsgHandle.MH_Building, MsgAction.MA_Refresh, Signs.Refresh)
