-- Rides, thrones, and who sits on them.

local kRide, kSit = 'ride', 'sit'
local kLean = 0.13  -- units to the side, so that the driver does not hide passengers from the front

local function below(node, name)
  if node.name == name then return node end
  for i = 0, node:ChildCount() - 1 do
    local found = below(node:Child(i), name)
    if found then return found end
  end
end

-- Returns where a rider of `mount` sits, relative to the avatar that owns the mount.
local function seatOf(mount, number)
  local mark = below(mount.node, number == 0 and 'seat' or 'seat_' .. number)
  return mark and mount.m_Owner.node:ToLocal(mark:Position())
end

-- Moves an avatar onto its throne, or back to the ground, unless it is on a ride.
local function settle(role)
  if role.mMount then return end
  role:Body():SetLocalPosition(role.mBaozuo and seatOf(role.mBaozuo, 0) or Vector3(0, 0, 0))
  if role.mBaozuo then role:Controller():PlayAnimation(kSit, 0.2, 0, 1, false) else GoOnFoot(role) end
end

function Role:ChangeMount(code, showeffect)
  if self:frozen() then code = 0 end  -- a held avatar mounts when it is let go
  if self:MountID() == code then return end
  local item = code ~= 0 and ItemDataManager.Instance:GetItem(code)
  if self.mMount then
    destroy(self.mMount.node)
    self.mMount = nil
    self:Body():SetLocalPosition(Vector3(0, 0, 0))
  end
  if item and item.Type == Qm.BIGTYPE.BIGTYPE_QICHONG and item.SubType == 911 then self.mMount = Mount.CreateMount(self, code) end
  if self.mMount then
    self:Body():SetLocalPosition(seatOf(self.mMount, 0) or Vector3(0, 0, 0))
    self.mMount:PlayAnimation('idle', false, 0, 1)
    self:Controller():PlayAnimation(kRide, 0.2, 0, 1, false)
    if showeffect then self:StartRoutine('ShowMountEffect') end
    self:TakePassenger(true)  -- passengers who got on before the ride was known
  elseif self.mBaozuo or self:IsPlayingAnim(kRide) then
    settle(self)
  end
end

function Role:ChangeBaozuo(code)
  if self:BaozuoID() == code then return end
  if self.mBaozuo then destroy(self.mBaozuo.node) end
  self.mBaozuo = code ~= 0 and Mount.CreateBaozuo(self, code) or nil
  settle(self)
end

-- Moves the passengers along with this avatar.
function Role:TakePassenger(beginanim)
  local data = self.mRoleData
  if not self.mMount or not data or #data.mPassengers == 0 then return end
  for i, id in ipairs(data.mPassengers) do
    local passenger = RoleManager.Instance:GetRole(id)
    local seat = i <= self.mMount:MaxPassenger() and seatOf(self.mMount, i)
    if passenger and seat then
      passenger.node:SetPosition(self.node:ToWorld(Vector3(seat.x + (i % 2 == 1 and kLean or -kLean), seat.y, seat.z)))
      passenger.node:SetAngles(self.node:Angles())
      if beginanim then passenger:PlayAnimation(kRide, 0.2, 0, 1, false) end
    end
  end
end

-- A ride was chosen in the list: [whether one rides, the ride]. A seated player mounts on standing up.
Ears():Listen(MsgHandle.MH_YanHuaZuoJi, MsgAction.MA_YanHuaZuoJi, function(pars)
  local me, ride = RoleManager.Instance:Self(), pars[2]
  if not me then return end
  me.mRoleData:SetMountID(ride)
  if not me.seat then me:ChangeMount(ride, true) end
end)
