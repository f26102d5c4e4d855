-- The stage of a match is that of the waiting room half an hour later, without the places to stand on.

MatchStage = {}

local function shownAtDusk(name)
  if name == 'dusk' or name == 'match_light' then return true end
  if name == 'golden' or name:match '^pad_%d+$' then return false end
end

local function light(node, dusk)
  local shown = shownAtDusk(node.name)
  if shown ~= nil then return node:SetActive(shown == dusk) end
  for i = 0, node:ChildCount() - 1 do light(node:Child(i), dusk) end
end

function MatchStage.Open(game)
  local scene = game.mRoom and game.mRoom.Scene
  if not scene then return end
  game.stage = scene
  light(scene.node, true)
  CameraControl.Instance:Reset()
  if #scene.positionsTeamStart == 0 then -- not built for dancing: it has no moves for the camera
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
