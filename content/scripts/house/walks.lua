-- Walking about the house, and to its chairs and the bed. The partner sees the same ways.

HouseWalks = {}

local kNowhere, kAhead = Vector3(0, 0, 0), Vector3(0, 0, 1)
local kStanding = Qm.SOCIAL_ROOM_POS.POS_NONE

local function place(point) return Qm.PositionInfo { x = point.x, y = point.y, z = point.z } end

local function tell(goal, direction, isLast, corners)
  local points, directions = {}, {}
  for i, corner in ipairs(corners or {}) do points[i], directions[i] = place(corner), place(kNowhere) end
  AskServer('CS_PacketBabyWalkReq', { posx = goal.x, posy = goal.y, posz = goal.z, dirx = direction.x, dirz = direction.z,
    finalstep = isLast, tick = Client.Instance:ServerTime(), pos = points, dir = directions })
end

local function walk(me, goal, arrived)
  local corners = WalkGround.Instance:FindWay(me:GetPosition(), goal)
  local facing = WalkAlong(me, goal, arrived)
  if #corners > 0 then tell(corners[#corners], facing, true, corners) end
end

local afterGettingUp  -- runs once the player has got up from a seat

local function fromWhereHeIs(me, step)
  if me.isMoving or me:frozen() or CoupleHouse.iswaitingenterposres then return end
  if me.player.pos == kStanding then return step() end
  afterGettingUp = step
  CoupleHouse.SendCoupleHouseEnterPos(kStanding, 0, kNowhere, kAhead)
end

function HouseWalks.To(point)
  local me = CoupleHouse.CurrentHouse:GetRole(RoleManager.Instance:UID())
  if me then fromWhereHeIs(me, function() walk(me, point) end) end
end

function HouseWalks.ToSeat(me, pos, point, goal)
  if me.player.pos == pos and (me.player.point == point or pos == Qm.SOCIAL_ROOM_POS.POS_HOUSE_BED) then return end
  fromWhereHeIs(me, function()
    walk(me, goal, function() CoupleHouse.SendCoupleHouseEnterPos(pos, point, goal, kAhead) end)
  end)
end

function CoupleHouse:OnCoupleHouseEnterPos(stream)
  body(CoupleHouse, 'OnCoupleHouseEnterPos')(self, stream)
  local answer = Messages.Read('CS_PacketHouseEnterPosRes', stream)
  if answer.usersn ~= RoleManager.Instance:UID() then return end
  local step = afterGettingUp
  afterGettingUp = nil
  if step and answer.res == 0 then step() end
end

-- Resyncs after a reconnect: the last step, or a seat taken or left, may have been lost.
function HouseWalks.Settle(house)
  CoupleHouse.iswaitingenterposres, afterGettingUp = false, nil
  for _, slot in ipairs(house.m_RoleList) do
    local role, isMe = house:GetRole(slot.baseinfo.usersn), slot.baseinfo.usersn == RoleManager.Instance:UID()
    local seat, there = role and role.seat, Vector3(slot.posx, slot.posy, slot.posz)
    if not role then  -- the scene is still loading
    elseif slot.pos ~= kStanding then
      local isThere = seat and seat.spot == slot.pos and seat.point == slot.point
      if not isThere then role:UseObject(slot.pos, slot.point, kNowhere, kAhead) end
    else
      if seat then role:StandUp(isMe and BesideSeat(role) or there, kNowhere) end
      if not isMe then
        WalkAlong(role, there, function() role:SetDirection(Vector3(slot.dirx, 0, slot.dirz)) end)
      else  -- the player's walk was reported on the lost connection
        WhenArrived(role:Controller(), function() tell(role:GetPosition(), role.node:Forward(), true) end)
      end
    end
  end
  Raise(MsgHandle.MH_Baby, MsgAction.MA_Refresh)
end

-- An inhabitant's walk comes with the goal only, so this client finds the way.
function CoupleHouse:OnWalkRes(stream)
  local walk = Messages.Read('CS_PacketBabyWalkRes', stream)
  local role = walk.usersn ~= RoleManager.Instance:UID() and self:GetRole(walk.usersn)
  if not role or not walk.finalstep or #walk.pos > 0 or walk.dirx ~= 0 or walk.dirz ~= 0 then
    return body(CoupleHouse, 'OnWalkRes')(self, stream)
  end
  WalkAlong(role, Vector3(walk.posx, walk.posy, walk.posz))
end

function CoupleHouse:UpdateRole()
  body(CoupleHouse, 'UpdateRole')(self)
  local me = self:GetRole(RoleManager.Instance:UID())
  if not me or me.tellsSteps then return end
  me.tellsSteps = true
  me:Run(function()
    ReportSteps(me, function(isLast) tell(me:GetPosition(), me.node:Forward(), isLast) end)
  end, 'walks')
end

-- The closed eyes of players who sleep in the bed.
local kAsleep = Expression { Face = 'asleep', Textures = { 'blink' } }

function CoupleHouse:UpdateBedPlayers()
  body(CoupleHouse, 'UpdateBedPlayers')(self)
  for _, slot in ipairs(self.m_RoleList) do
    local role, sleeps = self:GetRole(slot.baseinfo.usersn), slot.pos == Qm.SOCIAL_ROOM_POS.POS_HOUSE_BED
    if role then role:CheckExpression(sleeps and kAsleep or ExpressionManager.Instance:GetExpression 'blink') end
  end
end
