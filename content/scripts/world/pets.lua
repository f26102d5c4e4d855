-- The pet beside an avatar. Its model is fetched when it is first seen. It keeps its place, and runs when its owner does.

Pets = {}

local kBeside = Vector3(-0.5, 0, -0.3)

function Pets.KeepUp(role, isMoving)
  if not role.mPet then return end
  local animator, state = role.mPet.node:GetComponent 'Animator', isMoving and 'run' or 'daiji01'
  if animator:State() ~= state then animator:CrossFade(state, 0.2, 0, 1) end
end

function Role:ChangePet(code)
  self.wantedPet = code
  if self:PetID() == code then return end
  if self.mPet then destroy(self.mPet.node) end
  self.mPet = nil
  local item = code ~= 0 and ItemDataManager.Instance:GetItem(code)
  if not item or item.Type ~= Qm.BIGTYPE.BIGTYPE_AVPET then return end
  local model = 'Optional_1/Avatar/' .. item.Avatar
  OptionalFiles.Fetch(self.node, model .. '.prefab', function(isHere)
    if not isHere or self.wantedPet ~= code or self.mPet then return end
    local node = PrefabManager.Load(model, self.node)
    node:SetLayerOfTree(self.node.layer)
    node:SetLocalPosition(kBeside)
    self.mPet = node:AddComponent 'Companion'
    self.mPet.m_ID = code
  end)
end
