-- Decides which players on the square have an avatar: the nearest. The others are only kept track of.
--
-- Per player it keeps `x` and `z` (where they are bound for), `goal`, `seat`, `action`, `walk` and `role`.

Crowd = { kMostShown = 30, kRunSpeed = 3.2 }  -- avatars; units a second, on a square some twenty units wide

-- Against flicker at the border, an avatar gives way only to a clearly nearer player, and not at once.
local kClearlyNearer, kShortestStay = 3, 4
local kLookEvery = 0.1     -- seconds; one avatar is built at a time
local kFarthestView = 30  -- units, for a camera that looks along the ground
local kFriendsNearer = 8  -- units by which friends count as nearer than strangers

local shown, watching = 0, nil

-- Returns where a player without an avatar is, on a straight way to the goal, and true during the walk.
local function whereabouts(person)
  local walk = person.walk
  local left = walk and (walk.ends - Time.Game()) / walk.seconds or 0
  if left <= 0 then return person.x, person.z end
  return person.x + (walk.x - person.x) * left, person.z + (walk.z - person.z) * left, true
end

local function setOut(person, x, z)
  local seconds = math.sqrt((person.x - x) ^ 2 + (person.z - z) ^ 2) / Crowd.kRunSpeed
  person.walk = seconds > 0 and { x = x, z = z, seconds = seconds, ends = Time.Game() + seconds } or nil
end

local function go(person)
  local role, seat = person.role, person.seat
  if not seat then return WalkAlong(role, person.goal) end
  role:MoveAndTryToUseObj(seat.node, seat.spot, seat.point, seat.node:Position(), 0)
end

local function show(person)
  local x, z, isOnTheWay = whereabouts(person)
  local role, seat = NewRole(person.data), person.seat
  person.role, person.shownAt, shown = role, Time.Game(), shown + 1
  role:ShowName(true, false)
  role:StandUp(WalkGround.Instance:Nearest(Vector3(x, 0, z)), Vector3(0, 0, -1))
  if isOnTheWay then return go(person) end
  if seat then role:UseObject(seat.spot, seat.point, person.goal, Vector3(0, 0, 0)) end
  if person.action then GoOnWithAction(role, person.action) end
end

function Crowd.Hide(person)
  if not person.role then return end
  RoleManager.Instance:DestroyRole(person.id)
  person.role, shown = nil, shown - 1
end

-- Sends a player to a place or seat. A player who is new here is there at once.
function Crowd.Send(person, goal, seat)
  if seat and person.seat == seat then return end
  local x, z
  if person.goal then x, z = whereabouts(person) end
  person.goal, person.x, person.z, person.seat, person.action = goal, goal.x, goal.z, seat, nil
  if x then setOut(person, x, z) end
  if person.role then go(person) elseif shown < Crowd.kMostShown then show(person) end
end

function Crowd.Act(person, action)
  person.action = action
  if person.role then person.role:TakeAction(action) end
end

-- Returns a function for a point's distance from the player's avatar or the view's middle, the shorter one.
local function measure()
  local camera, me = CameraControl.Instance:MainCamera().node, RoleManager.Instance:Self()
  local eye, way = camera:Position(), camera:Forward()
  local reach = way.y < 0 and math.min(-eye.y / way.y, kFarthestView) or kFarthestView
  local viewX, viewZ = eye.x + way.x * reach, eye.z + way.z * reach
  local own = me and me:GetPosition()
  local ownX, ownZ = own and own.x or viewX, own and own.z or viewZ
  return function(x, z)
    return math.sqrt(math.min((x - viewX) ^ 2 + (z - viewZ) ^ 2, (x - ownX) ^ 2 + (z - ownZ) ^ 2))
  end
end

local function lead(person) return UserNameBoard.Matters(person.data) and kFriendsNearer or 0 end

-- Shows the nearest hidden player, if need be in place of the farthest shown one.
local function exchange(people)
  local distance, comes, goes
  local nearest, farthest, settled = math.huge, -math.huge, Time.Game() - kShortestStay
  for _, person in pairs(people) do
    if person.goal and not person.role then
      distance = distance or measure()
      local lead = lead(person)
      local far = distance(person.x, person.z) - lead
      if far < nearest then far = math.max(far, distance(whereabouts(person)) - lead) end
      if far < nearest then comes, nearest = person, far end
    end
  end
  if not comes then return end
  if shown < Crowd.kMostShown then return show(comes) end
  for _, person in pairs(people) do
    if person.role and person.shownAt <= settled then
      local far = math.min(distance(person.x, person.z), distance(whereabouts(person))) - lead(person)
      if far > farthest then goes, farthest = person, far end
    end
  end
  if farthest < nearest + kClearlyNearer then return end
  Crowd.Hide(goes)
  show(comes)
end

function Crowd.Rest()
  if watching then Game.Instance:StopRoutine(watching) end
  watching = nil
end

function Crowd.Watch(people)
  Crowd.Rest()
  watching = Game.Instance:StartRoutine(function()
    while true do
      wait(kLookEvery)
      exchange(people)
    end
  end)
end
