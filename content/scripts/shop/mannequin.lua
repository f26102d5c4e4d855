-- The double of the player that tries things on, on the piece `figure`. It has a record of its own.

Mannequin = class()

local kPreviewLayer = 9
local kStands, kRides = Vector3(0, -0.9, 3.2), Vector3(0, -1.15, 5.1)  -- its place before its camera
local kFaces, kRidesPast = 170, 150

function Mannequin.New(window)
  local self, me = setmetatable({ window = window }, Mannequin), RoleManager.Instance:Self()
  if me and (me.isMoving or me:Controller().mMoving) and not me.isBoundFor then People.Halt() end
  self.camera = AvatarCameras.Instance:AddCamera(window.Root:Parent():GetComponent 'Camera',
    window:GetChild 'Figure/TopLeft', window:GetChild 'Figure/BottomRight')
  self.camera.node:AddComponent 'BehindDialogs'
  self.role = PrefabManager.Load('Double', 'Avatar/Role', self.camera.node):AddComponent 'Role'
  window:ListenerOf('Figure'):SetDrag(function(_, delta)
    local node = self.role.node
    node:SetLocalAngles(Vector3(0, node:LocalAngles().y - delta.x / 2, 0))
  end)
  RoleManager.Instance:SetExtra(self.role)
  return self
end

function Mannequin:End()
  RoleManager.Instance:SetExtra(nil)
  AvatarCameras.Instance:DelCamera(self.camera)
end

-- As the player is, on foot; of the other gender in its common clothes.
function Mannequin:Dress(gender)
  local own = RoleManager.Instance:SelfData()
  local data = gender == own.Gender and RoleData.CreateFormData(own) or
    RoleData.CreateFormGender(gender, RoleManager.Instance:GetDefaultItems(gender))
  data.PetInfo, data.BabyInfo = nil, nil
  data:SetMountID(0)
  self.role:SetData(data, true, false)
  self.isSeated = nil
  self:Place()
end

-- After each change: a ride or a throne needs more room.
function Mannequin:Place()
  local role = self.role
  role.node:SetLayerOfTree(kPreviewLayer)
  local isSeated = role:MountID() ~= 0 or role:BaozuoID() ~= 0
  if isSeated == self.isSeated then return end
  self.isSeated = isSeated
  role.node:SetLocalPosition(isSeated and kRides or kStands)
  role.node:SetLocalAngles(Vector3(0, isSeated and kRidesPast or kFaces, 0))
  if not isSeated then role:PlayAnimation('daiji001', 0, 0, 1, false) end
  self.window:GetChild('Figure/Pedestal'):SetActive(not isSeated)
end
