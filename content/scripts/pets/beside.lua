-- The pet that follows an avatar. Its model is downloaded when first shown.

local kBeside = Vector3(-0.5, 0, -0.3)

local function recordOf(role, code)
  local record = role.mRoleData and role.mRoleData.PetInfo
  return record and record.itemcode == code and record or nil
end

local function keepCurrent(role)
  local pet = role.mPet
  if not pet then return end
  pet.petInfo = recordOf(role, pet.m_ID)
  if not pet.m_IsRun then pet:BeginIdle() end  -- the pet may have eaten, or got hungry
end

function Role:ChangePet(code)
  if type(code) ~= 'number' then code = code and code.itemcode or 0 end  -- `code` may be the pet's record
  self.wantedPet = code
  if self:PetID() == code then return keepCurrent(self) end
  if self.mPet then destroy(self.mPet.node) end
  self.mPet = nil
  local item = code ~= 0 and ItemDataManager.Instance:GetItem(code)
  if not item or item.Type ~= Qm.BIGTYPE.BIGTYPE_AVPET then return end
  OptionalFiles.Fetch(self.node, Pet.PathOf(item.Avatar), function(isHere)
    if not isHere or self.wantedPet ~= code or self.mPet then return end
    local pet = Pet.Load(item.Avatar, code, self.node)
    pet.m_Owner, pet.m_Pos, pet.petInfo = self, kBeside, recordOf(self, code)
    pet.node:SetParent(self.node:Parent(), true)
    pet.node:SetActive(self.node.active)
    self.mPet = pet
  end)
end

function PetManager:ShowOwnPet()
  local room = Room.CurrentRoom()
  local avatar = room and room:GetMyRole() or RoleManager.Instance:Self()
  if not avatar or not avatar.mRoleData then return end
  avatar.mRoleData.PetInfo = self.currentPet
  if avatar.seat or Room.IsGaming() then return keepCurrent(avatar) end
  avatar:ChangePet(self.currentPet and self.currentPet.itemcode or 0)
end
