-- Makes avatars walk, sit, and use the things in a scene.

local STAND, WALK, RUN, FLY, RIDE = 'daiji001', 'walk', 'run', 'flying', 'ride'
local HOVER, TREAD, SWIM = 'fly', 'youyong_01', 'youyong_02'
local kRunFrom = 1.2  -- units a second; slower avatars walk

function Swims(role) return role.seat and role.seat.spot == Qm.SOCIAL_ROOM_POS.POS_SWIM end

local function restingClip(role)
  if Swims(role) then return TREAD end
  if role.mMount or role.player and role.player.driversn ~= 0 then return RIDE end
  return role.mRoleData and role.mRoleData:isFlying() and HOVER or STAND
end

-- Returns the clip for moving. Figures differ in size between scenes; larger ones take larger steps.
local function clipFor(role)
  if Swims(role) then return SWIM end
  if role:MountID() ~= 0 then return RIDE end
  if role.mRoleData and role.mRoleData:isFlying() then return FLY end
  return role:Controller().mSpeed >= kRunFrom * role.node:Parent().localScale.y and RUN or WALK
end

local kStride = { [WALK] = 0.59, [RUN] = 1.83 }  -- units a second that the clips were made for

-- Plays a clip, unless the avatar is held.
local function play(role, clip)
  if role:frozen() then return end
  if clip == STAND then clip = restingClip(role) end
  if role:IsPlayingAnim(clip) then return end
  local stride = kStride[clip]
  role:PlayAnimation(clip, 0.2, 0, stride and role:Controller().mSpeed / (stride * role.node:Parent().localScale.y) or 1, false)
end

function ComeToRest(role) play(role, STAND) end

-- Plays the clip for standing or moving, whichever the avatar does.
function GoOnFoot(role)
  local walks = role.isMoving or role:Controller().mMoving
  play(role, walks and clipFor(role) or STAND)
end

-- Clips that change with new clothes or a ride. Gestures, dances and seats keep theirs.
local isUsual = { [''] = true, [STAND] = true, [WALK] = true, [RUN] = true, [FLY] = true, [RIDE] = true, [HOVER] = true }
function MoveAsDressed(role)
  if not role.seat and isUsual[role:Controller().mCurrentMotion] then GoOnFoot(role) end
end

-- Routes

function RoleController:AddRouteNode(point)
  self:Enqueue(point)
  if self.mMoving then return end
  local role = self.node:GetComponent 'Role'
  if role then play(role, clipFor(role)) end
  self:StartRoutine 'MoveOnTime'
end

function RoleController:EndMoving()
  local role = self.node:GetComponent 'Role'
  if role then play(role, STAND) end
  self.hasArrived = true
  self:StopMove()  -- runs what waits for the end of the walk
  self.hasArrived = false
end

-- Walking with the stick, which gives the time and the direction

function Role:BeginMoving()
  self.isMoving = true
  self:Controller():StopMove()
  play(self, clipFor(self))
  self:Controller():BeginMoving(self:Controller().mSpeed)
end

function Role:EndMoving()
  self.isMoving = false
  self:Controller():StopRoutine 'MoveForward'
  self:Controller():StopMove()
  GoOnFoot(self)
end

function Role:SetAngle(angle)
  local camera = CameraControl.Instance and CameraControl.Instance:MainCamera()
  self.node:SetAngles(Vector3(0, (camera and camera.node:Angles().y or 0) + angle, 0))
end

function RoleController:BeginMoving(speed)
  self:StopRoutine 'MoveForward'
  self:StartRoutine('MoveForward', speed)
end

-- Moves an avatar one step. It slides along a wall or the pool's rim when met at an angle.
local function stepTo(role, x, z)
  local place, ground = role.node:Position(), WalkGround.Instance
  local next = Vector3(place.x + x, place.y, place.z + z)
  if Swims(role) then
    next = Scenery.KeepInPool(next)
  elseif ground then
    next = ground:Slide(place, next)
  end
  role.node:SetPosition(next)
end

function RoleController:MoveForward(speed)
  return function()
    local role = self.node:GetComponent 'Role'
    while role.isMoving do
      if not role:frozen() then
        local way, step = self.node:Forward(), speed * Time.Frame() * (role:Hurries() and 2 or 1)
        stepTo(role, way.x * step, way.z * step)
      end
      self:CheckRangeZ()
      wait()
    end
  end
end

local kHair = 1e-5  -- shorter ways turn no avatar

-- Walks to `goal` around what stands in the scene; `arrived` runs there. Returns the final direction.
function WalkAlong(role, goal, arrived)
  local controller, ground = role:Controller(), WalkGround.Instance
  if role.seat then role:StandUp(BesideSeat(role), Vector3(0, 0, 0)) end
  role.isMoving = false  -- ends walking with the stick
  controller:StopMove()
  local start = role:GetPosition()
  local corners = ground and ground:FindWay(start, goal) or { goal }
  for i = 1, #corners do role:MoveTo(corners[i], Vector3(0, 0, 0), i == #corners) end
  if arrived then WhenArrived(controller, arrived) end
  local last, before = corners[#corners] or goal, corners[#corners - 1] or start
  local way = Vector3(last.x - before.x, 0, last.z - before.z)
  return way.x ^ 2 + way.z ^ 2 > kHair ^ 2 and way or role.node:Forward()
end

-- Calls `act` when the walk ends: at once if the avatar stands, never if the walk is interrupted.
function WhenArrived(controller, act)
  if not controller.mMoving then return act() end
  controller:AddMoveFinishAction(function()
    controller.targetObj = nil
    if controller.hasArrived then act() end
    return 0
  end)
end

function RoleController:MoveToObject(speed, go, pos, point, p, d)
  local role = self.node:GetComponent 'Role'
  self.mSpeed = speed
  WalkToSeat(role, pos, go, p, function() role:UseObject(pos, point, p, Vector3(0, 0, 0)) end)
  if not self.mMoving then return end
  self.targetObj, self.targetPos, self.targetpoint, self.targepos, self.enddistance = go, pos, point, p, d
end

-- Furniture

local spots = Qm.SOCIAL_ROOM_POS
local uses = {
  [spots.POS_DOLL] = function(role, go, point) role:UseDoll(go, point) end,
  [spots.POS_HORSE] = function(role, go) role:UseHorse(go) end,
  [spots.POS_CHAIR] = function(role, go) role:UseChair(go) end,
  [spots.POS_SWING] = function(role, go) role:UseSwing(go) role:PlayAnimation('qiuqian_01', 0, 0, 1, false) end,
  [spots.POS_DECK] = function(role, go) role:UseTangyi(go) end,
  [spots.POS_SWIM] = function(role, go) role:UseSwimmingPool(go:Position(), go:Forward()) end,
  [spots.POS_CLAWTOY] = function(role) role:UseWawaji() end,
  [spots.POS_HOUSE_BED] = function(role, go) role:UseHouseBed(go) end,
  [spots.POS_HOUSE_CHAIR] = function(role, go, point) role:UseHouseChair(go, point) end,
}

-- Returns the current scene's seat of a kind and number.
function FindSeat(pos, point)
  for _, seat in ipairs(Seats) do
    if seat.spot == pos and seat.point == point then return seat end
  end
end

-- Returns the place on the carousel at `angle` from `horse`, and its distance from the middle.
local function onCarousel(horse, angle)
  local kRing, kFloor = 1.23, 0.07  -- shares of the horse's distance from the middle
  local middle, seat = horse:Parent():Parent():Position(), horse:Position()
  local x, z, cos, sin = seat.x - middle.x, seat.z - middle.z, math.cos(angle), math.sin(angle)
  local radius = math.sqrt(x ^ 2 + z ^ 2)
  return Vector3(middle.x + (x * cos - z * sin) * kRing, middle.y + radius * kFloor, middle.z + (x * sin + z * cos) * kRing),
         radius * kRing
end

local function angleTo(place, horse)
  local middle, seat = horse:Parent():Parent():Position(), horse:Position()
  local angle = math.atan(place.z - middle.z, place.x - middle.x) - math.atan(seat.z - middle.z, seat.x - middle.x)
  return (angle + math.pi) % (2 * math.pi) - math.pi
end

-- Walks one frame's step around the carousel to `horse`. The carousel may turn, and carries the avatar.
local function goRound(role, horse, angle)
  return RouteNode { Callfun = function()
    local controller, here = role:Controller(), role:GetPosition()
    angle = angle or angleTo(here, horse)
    local place, radius = onCarousel(horse, angle)
    local step = controller.mSpeed * Time.Frame() / radius
    role:SetDirection(Vector3(place.x - here.x, 0, place.z - here.z))
    role:SetPosition(place)
    if angle == 0 then role:MoveTo(place, Vector3(0, 0, 0), true)
    else controller:Enqueue(goRound(role, horse, angle > 0 and math.max(angle - step, 0) or math.min(angle + step, 0))) end
    return 0
  end }
end

-- A player who turns back walks off the carousel, or is put down at once if he uses the stick or is at its edge.
local function stepDown(role)
  local controller, place, beside = role:Controller(), role:GetPosition(), BesideSeat(role)
  if controller.hasArrived then return 0 end
  if role.isMoving or beside.x == place.x and beside.z == place.z then
    role:SetPosition(beside)
  else
    role:MoveTo(beside, Vector3(0, 0, 0), true)
    controller:AddMoveFinishAction(function() return stepDown(role) end)
  end
  return 0
end

-- Returns the place before a bench, to sit down and get up, even if the ground behind it is nearer.
local function frontOf(chair) return chair:ToWorld(Vector3(0, -0.3, 0)) end

-- Walks to a seat. An avatar steps onto the carousel at the nearest side, and goes on there to its horse.
function WalkToSeat(role, spot, seat, place, arrived)
  local controller = role:Controller()
  if spot == spots.POS_CHAIR then place = frontOf(seat) end
  if spot == spots.POS_HORSE then place = onCarousel(seat, angleTo(role:GetPosition(), seat)) end
  WalkAlong(role, place)
  if spot == spots.POS_HORSE then
    role:MoveTo(place, Vector3(0, 0, 0), true)
    controller:AddRouteNode(goRound(role, seat))
    controller:AddMoveFinishAction(function() return stepDown(role) end)
  end
  WhenArrived(controller, arrived)
end

-- Heights at which figures rest above a spot's origin, by kind of spot; in the pool, that of the water.
local kRestHeights = {
  [spots.POS_CHAIR] = 0.3, [spots.POS_HORSE] = 0.36, [spots.POS_SWING] = 0.61, [spots.POS_DECK] = 0.08,
  [spots.POS_SWIM] = 0.7,
}

-- Lowers a figure that is larger than its spot is made for, until it rests on the spot.
local function settle(role, pos)
  local excess = math.max(0, RoleManager.Instance:RoleRoot().localScale.y - 1)
  local place = role.node:Position()
  role.node:SetPosition(Vector3(place.x, place.y - (kRestHeights[pos] or 0) * excess, place.z))
end

function Role:UseObject(pos, point, p, d)
  local seat, use = FindSeat(pos, point), uses[pos]
  if not seat or not use then return end
  use(self, seat.node, point)
  settle(self, pos)
  self.seat = { spot = pos, point = point }
end

-- Returns where an avatar stands after getting off: a horse has turned meanwhile, and a swimmer is elsewhere.
function BesideSeat(role)
  local place, ground = role:GetPosition(), WalkGround.Instance
  if role.seat and role.seat.spot == spots.POS_CHAIR then place = frontOf(role.node:Parent()) end
  return ground and ground:Nearest(place) or place
end

function Role:UseWawaji()
  self:Controller():StopMove()
  self:PlayAnimation('clap', 0.2, 0, 1, false)
end

function Role:StandUp(position, direction)
  self.seat = nil
  self.node:SetParent(RoleManager.Instance:RoleRoot(), true)
  self.node:SetAngles(Vector3(0, self.node:Angles().y, 0))
  self:UpdateData(self.mRoleData)  -- brings back pet, baby and ride
  self:SetPosition(position)
  self:SetDirection(direction)
  play(self, STAND)
end

function Role:MoveAndTryToUseObj(go, pos, point, targetpos, d)
  if CoupleHouse.CurrentHouse then return HouseWalks.ToSeat(self, pos, point, targetpos) end
  self:Controller():MoveToObject(self:Controller().mSpeed, go, pos, point, targetpos, d)
end

-- Social actions

local actions = { 'wave', 'clap', 'bow', 'cheer', 'sing', 'dance_02_bounce', 'dance_05_point', 'dance_08_spin', 'dance_10_show' }

local endings = { wave = true, bow = true }  -- the other actions go on until the player walks

-- Plays a social action. A message may come while the avatar is still walking: then waits for the end.
function Role:TakeAction(action)
  local controller = self:Controller()
  if controller.mMoving then return WhenArrived(controller, function() self:TakeAction(action) end) end
  local clip = actions[action] or STAND
  self:StopRoutine 'gesture'
  if self:frozen() or not endings[clip] then return play(self, clip) end
  self:PlayAnimation(clip, 0.2, 0, 1, false)
  self:Run(function()
    wait(self:Controller():Animator():NextLength())
    if self:IsPlayingAnim(clip) then ComeToRest(self) end  -- on the ground or in the air
  end, 'gesture')
end

-- Ends a wave or a bow for good, when something else happens.
function EndGesture(role)
  if endings[role:Controller().mCurrentMotion] then ComeToRest(role) end
end

-- Resumes the action of an avatar that comes into view. A wave or a bow is over by then.
function GoOnWithAction(role, action)
  if not endings[actions[action]] then role:TakeAction(action) end
end

-- By kind of spot: the usual pose, and a brief one on request.
local poses = {
  [spots.POS_CHAIR] = { 'zuo_01', 'zuo_02' }, [spots.POS_DECK] = { 'tang_01', 'tang_02' },
  [spots.POS_HORSE] = { 'muma_01', 'muma_02' }, [spots.POS_SWIM] = { TREAD, 'youyong_04' },
}
local kPoseSeconds = 4

function Role:TakeActionOnPos(action)
  local seat = self.seat
  local pose = seat and poses[seat.spot]
  if not pose or self.isMoving or self:IsPlayingAnim(pose[2]) then return false end
  play(self, pose[2])
  if Swims(self) then self:StartRoutine 'ShowWaterEffect' end
  self:Run(function()
    wait(kPoseSeconds)
    if self.seat == seat and self:IsPlayingAnim(pose[2]) then play(self, pose[1]) end
  end, 'pose')
  return true
end
