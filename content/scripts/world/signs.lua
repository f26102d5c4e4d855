-- The names over the buildings. They lie in the interface, so that they stay readable, and go high with the camera.

Signs = { all = {} }

local kHalfHeight = 22
local kGivesWay = 44  -- how far a sign moves out from below the menus; one that would have to go farther hides

-- The parts of the screen that the main window covers, from its middle.
local function covers()
  local window = Qm.UIManager.GetWindow 'CommunityWindow'
  if not window or not window:IsOpen() then return {} end
  local found = {}
  local paths = { 'TopLeft/Cover', 'TopLeft/MusicCover', 'TopRight/RichesCover', 'TopRight/Cover', 'BottomRight/Cover',
                  'BottomLeft/Cover' }
  for _, path in ipairs(paths) do
    local node = window:GetChild(path)
    local widget, middle = node:GetComponent 'Widget', window.Root:ToLocal(node:Position())
    found[#found + 1] = { x = middle.x, y = middle.y, width = widget:Width() / 2, height = widget:Height() / 2 }
  end
  return found
end

local function giveWay(sign, covered)
  local at, x, y = sign.node.localPosition, 0, 0
  for _, cover in ipairs(covered) do  -- towards the middle, by the shorter way
    local inX, inY = cover.x > 0 and -1 or 1, cover.y > 0 and -1 or 1
    local wide = cover.width + sign.width / 2 - (at.x + x - cover.x) * inX
    local high = cover.height + kHalfHeight - (at.y + y - cover.y) * inY
    if wide > 0 and high > 0 then
      if wide < high then x = x + wide * inX else y = y + high * inY end
    end
  end
  local edge = InterfaceRoot.Size().x / 2 - sign.width / 2  -- a sign is whole, or it is gone
  x = math.max(-edge, math.min(edge, at.x + x)) - at.x
  y = math.min(InterfaceRoot.Size().y / 2 - kHalfHeight, at.y + y) - at.y
  sign.node:SetLocalPosition(Vector3(at.x + x, at.y + y, at.z))
  local alpha = math.max(0, math.min(1, (kGivesWay - math.abs(x) - math.abs(y)) / 10))
  sign.panel:SetAlpha(alpha)
  if alpha == 0 then sign.node:SetActive(false) end
end

local function place()
  local camera = CameraControl.Instance:MainCamera()
  local board = Signs.root:Parent():Part('InterfaceCamera', 'Camera'):GetCamera()
  local covered = covers()
  for _, sign in ipairs(Signs.all) do
    local point = camera:WorldToScreen(sign.mark:Position())
    sign.node:SetActive(point.z > 0)
    if point.z > 0 then
      sign.node:SetPosition(board:ScreenToWorld(Vector3(point.x, point.y, 0)))
      giveWay(sign, covered)
    end
  end
end

function Signs.Clear()
  for _, sign in ipairs(Signs.all) do destroy(sign.node) end
  Signs.all = {}
end

function Signs.Add(mark, name, window, tap)
  Signs.root = Signs.root or NameBoardController.Instance.node:Parent():Find 'Signs'
  local node = PrefabManager.Load('UI/LD/Element/BuildingNameBoard', Signs.root)
  node.name = 'sign_' .. mark.name:sub(#'board_' + 1)  -- for the guide
  local board = node:GetComponent 'BuildingNameBoard'
  board:SetData(name, UINames[window] or UINames.UnopenWindow, true)
  local width = board.label:PrintedSize().x + 36
  for _, part in ipairs { 'Board', 'Board/Normal', 'Board/Hall' } do node:Part('Widget', part).width = width end
  local touches = Listener.Get(node:Find 'Board')
  touches:SetClick(tap)
  touches:SetDrag(function(_, delta) Overlook.Instance:Drag(delta) end)  -- signs don't stand in a finger's way
  touches:SetPress(function(_, down) Overlook.Instance:OnPress(down) end)
  Signs.all[#Signs.all + 1] =
    { node = node, mark = mark, width = width, panel = node:Part('Panel', 'Board'), dot = node:Find 'Board/Dot' }
end

local function signOf(place)
  for _, sign in ipairs(Signs.all) do
    if sign.mark.name == 'board_' .. place then return sign end
  end
end

function Signs.MarkOf(place)
  local sign = signOf(place)
  return sign and sign.mark
end

-- Something new waits there.
function Signs.ShowDot(place, isThere)
  local sign = signOf(place)
  if sign then sign.dot:SetActive(isThere) end
end

function Signs.Refresh()
  if #Signs.all > 0 then place() end
end

Ears():Listen(MsgHandle.MH_Building, MsgAction.MA_Refresh, Signs.Refresh)
