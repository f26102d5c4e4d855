-- The camera in a waiting room: it follows the player's avatar, and in a social room nothing close fills the picture.

RoomView = {}

local kTownTilt, kTownDistance = 15, 2.6

-- Returns the first view of the town: over the places where players stand, and not where posts would hide the player,
-- or where stalls or players before the camera would fill the picture.
local function townView(room, me)
  local kElbowRoom, kTurn, kWidestTurn = 2.3, 10, 90  -- units; degrees to either side
  local own, tilt, marks = RoomAvatars.OwnPlace(room), math.rad(kTownTilt), room.Scene.positions
  local allEast, allNorth = 0, 0
  for _, mark in ipairs(marks) do
    allEast, allNorth = allEast + mark:Position().x - own.x, allNorth + mark:Position().z - own.z
  end
  local ahead = math.deg(math.atan(allEast, allNorth))
  local away, height = kTownDistance * math.cos(tilt), me:Controller():Position().y
  local function isSeen(x, z)
    local kShoulder, eye = 0.3, Vector3(own.x - x * away, height + kTownDistance * math.sin(tilt), own.z - z * away)
    for side = -kShoulder, kShoulder, kShoulder / 2 do
      local part = Vector3(own.x + z * side, height, own.z - x * side)
      if SightLines.Instance:FreeShare(part, eye) < 1 then return false end
    end
    return true
  end
  local function isFree(turn)
    local x, z = math.sin(math.rad(turn)), math.cos(math.rad(turn))  -- the way that the camera looks
    if not isSeen(x, z) then return false end
    if WalkGround.Instance and not WalkGround.Instance:IsFree(Vector3(own.x - x * away, 0, own.z - z * away)) then
      return false
    end
    for _, mark in ipairs(marks) do
      local place = mark:Position()
      local east, north = place.x - own.x + x * away, place.z - own.z + z * away
      local depth, side = east * x + north * z, math.abs(east * z - north * x)
      local isOwn = place.x == own.x and place.z == own.z
      if not isOwn and depth > 0 and side < depth and math.sqrt(east ^ 2 + north ^ 2) < kElbowRoom then return false end
    end
    return true
  end
  for turn = 0, kWidestTurn, kTurn do
    for _, way in ipairs { ahead - turn, ahead + turn } do
      if isFree(way) then return Vector3(kTownTilt, way, 0) end
    end
  end
  return Vector3(kTownTilt, ahead, 0)
end

-- Hides players who pass so close to the camera that they would fill the picture.
local function keepViewFree(room, me)
  local kClose = 1.4
  while true do
    local eye, stands = CameraControl.Instance.node:Position(), me.node:Position()
    local function fromEye(place) return math.sqrt((place.x - eye.x) ^ 2 + (place.z - eye.z) ^ 2) end
    local close = math.min(kClose, fromEye(stands) / 2)
    for index = 0, RoomSlots.avatars - 1 do
      local role = room:RoleAt(index)
      if role and role ~= me then
        local isClose = not role.seat and not role.ridesAlong and fromEye(role.node:Position()) < close
        if isClose ~= (role.isOutOfView or false) then
          role.isOutOfView = isClose
          role:Hide(isClose)
        end
      end
    end
    wait()
  end
end

-- Returns by how much the view is wider while somebody watches: watchers stand beyond the sides of a narrow screen.
local function wideningFor(room, size)
  local kNarrow, kWide = 4 / 3, 16 / 9
  return room:GetWatchPlayerCount() > 0 and math.max(1, kWide / math.max(kNarrow, size.x / size.y)) or 1
end

-- Widens the view on a narrow screen, where the first dancer would stand under the stick and could not be tapped.
function RoomView.KeepStickFree(room)
  local kStick, kElbow = 164, 0.13  -- units at the left edge; share of half the screen's height
  local camera = CameraControl.Instance:MainCamera()
  local own, size, farthest = camera.fieldOfView, InterfaceRoot.Size(), 0
  for index = 1, RoomSlots.dancers do
    local left = 0.5 - camera:WorldToViewport(room.Scene.positions[index]:Position()).x
    farthest = math.max(farthest, 2 * left * size.x / size.y + kElbow)
  end
  Game.Instance:StartRoutine(function()
    local kPerSecond, widening = 8, wideningFor(room, size)
    while CameraControl.Instance and room.isStaged and room.phase == 'waiting' and Room.CurrentRoom() == room do
      size = InterfaceRoot.Size()
      local free = (size.x - 2 * kStick) / size.y
      widening = widening + (wideningFor(room, size) - widening) * math.min(1, kPerSecond * Time.Frame())
      -- Set each frame: starting or stopping to watch resets the scene's view.
      local half = math.tan(math.rad(own / 2)) * math.max(1, farthest / free) * widening
      camera.fieldOfView = 2 * math.deg(math.atan(half))
      wait()
    end
  end)
end

-- The camera follows the player's avatar while it may walk; watchers pan the camera themselves.
function RoomView.FollowPlayer(room)
  local me = room:PlayerInSofa(RoleManager.Instance:UID()) and room:GetMyRole()
  if not me or me.isFollowed or RoomKinds.Of(room).voice then return end
  me.isFollowed = true
  local stood = me:GetPosition()
  me:SetPosition(RoomAvatars.OwnPlace(room))  -- the scene's view is made for that place
  CameraControl.Instance:Lock(me:Controller())
  me:SetPosition(stood)
  if not RoomKinds.IsSocial(room) then return end
  CameraControl.Instance:ViewFrom(townView(room, me), kTownDistance)
  me:Run(function() keepViewFree(room, me) end, 'view')
end
