-- A wedding, from the server's word that it begins: who plays which part, the count-down, and what the garden adds to the
-- ceremony's plan.

local manager, staff = LoversTreeMgr, Qm.WEDDING_STAFF
local kParts = {
  CachePastorData = staff.STAFF_MC, CacheBestMan1Data = staff.STAFF_BESTMAN, CacheBestMan2Data = staff.STAFF_BESTMAN2,
  CacheBestGirl1Data = staff.STAFF_BRIDESMAID, CacheBestGirl2Data = staff.STAFF_BRIDESMAID2,
}

local function put(data, model)
  local part = Wardrobe.Find(Wardrobe.CodeOf(model))[3]
  data.Avatar[(RolePart[part] or IndependentPart[part] + 10) + 1] = Wardrobe.CodeOf(model)
end

-- Whoever has come in an outfit for two has chosen it for this day.
function manager:GetWeddingVeil(info)
  local copy = body(manager, 'GetWeddingVeil')(self, info)
  if not copy then return end
  local outfit = copy.Avatar[RolePart.One + 1]
  if outfit ~= 0 and ItemDataManager.Instance:GetItem(outfit).LoverCoat ~= 0 then return copy end
  if copy.Gender == Gender.Boy then
    put(copy, 'tailcoat')
  else
    put(copy, 'gown')
    put(copy, 'veil')
  end
  return copy
end

-- As they look now.
local function recordOf(slot)
  local known = RoleManager.Instance:GetRoleData(slot.baseinfo.usersn)
  if known then return RoleData.CreateFormData(known) end
  local data = RoleData()
  data:UpdateSlotUserInfo(slot)
  return data
end

-- Tells whether the couple is there.
local function cast(room)
  local couple = manager.Instance
  for index = 0, 1 do
    local slot = RoomSlots.At(room, index)
    if not slot then return false end
    couple:CacheWeddingVeil(index, couple:GetWeddingVeil(recordOf(slot)))
  end
  for cache, part in pairs(kParts) do
    local player
    for _, slot in ipairs(room.Players) do
      if slot.slotstate == Qm.SLOT_STATE.STATE_EXIST and slot.staff == part then player = recordOf(slot) end
    end
    couple[cache](couple, player)
  end
  return true
end

-- Who is still on his way into the garden finds the couple there afterwards.
function Room:OnStartWeddingRes(stream)
  if not Helper.CheckServerErrorCode(Messages.Read('CS_PacketCoupleStartWeddingRes', stream).res) then return end
  if not self.isStaged or self.iswedding or not cast(self) then return end
  self.iswedding = true
  Qm.UIManager.OpenWindow('WeddingBeginAnim', {})
end

-- Each row of the plan has its shot, and the kiss has fireworks.
local function fireworks(shown)
  local scene = SceneManager.Instance:CurrentController()
  local sky = scene and scene.node:Find 'wutai_010/yanhuo'
  if sky then sky:SetActive(shown) end
end

function WeddingMarchWindow:MaleAnim(ended)
  local step = self._maleanim[1]
  body(WeddingMarchWindow, 'MaleAnim')(self, ended)
  if not step then return end
  self.row = (self.row or 0) + 1
  local camera, shot = CameraControl.Instance:Animator(), ('wedding_%02d'):format(self.row)
  if camera:HasState(shot) then camera:Play(shot, 0) end
  if step.content:find 'kiss' then fireworks(true) end
end

function WeddingMarchWindow:WeddingFinish(clean)
  fireworks(false)
  body(WeddingMarchWindow, 'WeddingFinish')(self, clean)
end
