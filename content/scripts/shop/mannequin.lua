-- The double of the player that tries things on, in the bag and in shops. It has a record of its own, and stands in a window's
-- "Figure".

Mannequin = class()

local kPreviewLayer = 9
local kFaces = 170
-- Places before the camera, standing and seated, and the angle by which a seated avatar looks past it.
local kInShops = { stands = Vector3(0, -0.9, 3.2), rides = Vector3(0, -1.15, 5.1), ridesPast = 150 }

function Mannequin.New(window, places)
  local self = setmetatable({ window = window, places = places or kInShops }, Mannequin)
  local me = RoleManager.Instance:Self()
  if me and (me.isMoving or me:Controller().mMoving) and not me.isBoundFor then People.Halt() end
  self.camera = AvatarCameras.Instance:AddCamera(window.Root:Parent():GetComponent 'Camera',
    window:GetChild 'Figure/TopLeft', window:GetChild 'Figure/BottomRight')
  self.role = PrefabManager.Load('Double', 'Avatar/Role', self.camera.node):AddComponent 'Role'
  window:ListenerOf('Figure'):SetDrag(function(_, delta)
    local node = self.role.node
    node:SetLocalAngles(Vector3(0, node:LocalAngles().y - delta.x * InterfaceRoot.PixelSize() / 2, 0))
  end)
  return self
end

function Mannequin:End() AvatarCameras.Instance:DelCamera(self.camera) end

-- Dresses it like the player without a ride, or in the other gender's default clothes, for `FittingRoom`.
function Mannequin:Dress(gender)
  RoleManager.Instance:SetExtra(self.role)
  local own = RoleManager.Instance:SelfData()
  local data = gender == own.Gender and RoleData.CreateFormData(own) or
    RoleData.CreateFormGender(gender, RoleManager.Instance:GetDefaultItems(gender))
  data:SetMountID(0)
  self.isSeated = nil
  self:Wear(data, false)
end

function Mannequin:Wear(data, showsThrone)
  data.PetInfo, data.BabyInfo = nil, nil
  self.role:SetData(data, true, showsThrone)
  self:Place()
end

-- Call it after each change: avatars on a ride or a throne need more room.
function Mannequin:Place()
  local role = self.role
  role.node:SetLayerOfTree(kPreviewLayer)
  local isSeated = role:MountID() ~= 0 or role:BaozuoID() ~= 0
  if isSeated == self.isSeated then return end
  self.isSeated = isSeated
  role.node:SetLocalPosition(isSeated and self.places.rides or self.places.stands)
  role.node:SetLocalAngles(Vector3(0, isSeated and self.places.ridesPast or kFaces, 0))
  if not isSeated then role:PlayAnimation('daiji001', 0, 0, 1, false) end
  self.window:GetChild('Figure/Pedestal'):SetActive(not isSeated)
end
