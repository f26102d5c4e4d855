-- The parts of scenes that move by themselves, by their names, and the effects that belong to places.

local movements = {
  boat = { angles = Vector3(2, 0, 5), way = Vector3(0, 0.06, 0), seconds = 4.6 },
  bunting = { way = Vector3(0.03, 0.05, 0.05), seconds = 2.2 },
  waves = { way = Vector3(0.35, 0, 0.12), seconds = 6 },
  pool_water = { way = Vector3(0, 0.03, 0), seconds = 3 },
  swing = { angles = Vector3(11, 0, 0), seconds = 3.2 },
  horse = { way = Vector3(0, 0.16, 0), seconds = 2.8 },
  muma1 = { spin = Vector3(0, -9, 0) },
  metronome_rod = { angles = Vector3(0, 0, 24), seconds = 1.4 },
}

local effects = { board_lovers_tree = 'Effect/Town/petals', board_fountain = 'Effect/Town/fountain' }

local function start(node, moves, time)
  local kind = movements[node.name] or movements[node.name:match '^(.-)_%d+$']
  -- In a room, players move the swings and the carousel.
  local isRide = kind == movements.swing or kind == movements.muma1 or kind == movements.horse
  if kind and not (isRide and Room.CurrentRoom()) then
    local sway, alike = node:AddComponent 'Sway', moves[kind] or {}
    for field, value in pairs(kind) do sway[field] = value end
    moves[kind] = alike
    alike[#alike + 1] = sway
    sway.phase = #alike * 0.37 % 1  -- so that parts of a kind do not move in step
    sway.time = time
    if sway:IsActive() then sway:Update() end  -- before the part is seen
  end
  if effects[node.name] then PrefabManager.Load(effects[node.name], node) end
  for i = 0, node:ChildCount() - 1 do start(node:Child(i), moves, time) end
end

-- Called before a place is measured, since moving parts are no obstacles.
function Scenery.StartMoving(controller)
  if controller.moves then return end
  controller.moves = {}
  -- Uses the server's clock, so that clients show about the same. The first update adds the current frame.
  start(controller.node, controller.moves, Client.Instance:ServerTime() - Time.Frame())
end

Ears():Listen(MsgHandle.MH_Loading, MsgAction.MA_Hide, function()
  local controller = SceneManager.Instance:CurrentController()
  if controller then Scenery.StartMoving(controller) end
end)

-- Makes up for the time for which the game slept.
Ears():Listen(MsgHandle.MH_Reconnect, MsgAction.MA_Refresh, function(pars)
  local controller = SceneManager.Instance:CurrentController()
  for _, alike in pairs(controller and controller.moves or {}) do
    for _, sway in ipairs(alike) do sway.time = sway.time + pars[1] end
  end
end)
