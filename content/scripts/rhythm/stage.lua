-- Prepares a stage for a match: with dusk in place of the golden light, and without the pads to stand on.

MatchStage = {}

local function set(scene, node)
  local pad = node.name:match '^pad_(%d+)$'
  if pad then  -- avatars stand on the floor instead
    local mark = scene.positions[pad + 1]
    local place = mark:Position()
    mark:SetPosition(Vector3(place.x, node:Position().y, place.z))
  end
  if pad or node.name == 'golden' then return node:SetActive(false) end
  if node.name == 'dusk' or node.name == 'match_light' then return node:SetActive(true) end
  for i = 0, node:ChildCount() - 1 do set(scene, node:Child(i)) end
end

-- Call it before the dancers come.
function MatchStage.Set(scene) set(scene, scene.node) end

function MatchStage.Open(game)
  local scene = game.mRoom and game.mRoom.Scene
  if not scene then return end
  game.stage = scene
  CameraControl.Instance:Reset()
  if #scene.positionsTeamStart == 0 then -- a stage not built for dancing has no moves for the camera
    game.m_FixCamera:SetSilently(true)
    game.m_FixCamera:SetEnabled(false)
  end
end

function MatchStage.Close(game)
  local scene = SceneManager.Instance:CurrentController()
  if not scene or scene ~= game.stage or not CameraControl.Instance then return end
  scene:SetSceneVisible(true)
  scene:ShowSkyShowtime(false)
  CameraControl.Instance:Reset()
end
