-- The baby that follows an avatar, and babies' clothes. Their models are downloaded when first shown.

local kPlaces = { [1] = 'Hair', [2] = 'Face', [4] = 'Body', [8] = 'Wing' }
local kRows = 16  -- colourways
local kBare = { 'suit', 'arms', 'legs', 'feet' }
local kBlink = { 'neutral', 'half', 'blink', 'half' }

function Role:ChangeBaby(info)
  if self.mBaby then destroy(self.mBaby.node) end
  self.mBaby = nil
  self.wantedBaby = info
  if not info or CoupleHouse.CurrentHouse then return false end
  OptionalFiles.Fetch(self.node, Baby.PathOf(info.evol), function(isHere)
    if not isHere or self.wantedBaby ~= info or self.mBaby or CoupleHouse.CurrentHouse then return end
    local baby = Baby.CreateBaby(BabyData(info), self.node:Parent(), false)
    baby:ShowName(true, false)
    baby:Follow(self)
    self.mBaby = baby
    baby.node:SetActive(self.node.active)
  end)
  return true
end

-- Shows the baby `info` beside an avatar, nil for none. Keeps the model if only clothes or name have changed.
function ShowBabyBeside(role, info)
  local baby = role.mBaby
  if not info and not baby and not role.wantedBaby then return end
  if baby and info and baby.babyData.id == info.id and baby.babyData.evol == info.evol then
    baby:UpdateBaby(BabyData(info))
  else
    role:ChangeBaby(info)
  end
end

function ShowOwnBaby()
  local room, me = Room.CurrentRoom(), RoleManager.Instance:SelfData()
  local avatar = room and room:GetMyRole() or RoleManager.Instance:Self()
  if not me then return end
  me.BabyInfo = nil
  for _, baby in ipairs(BabyManager.Instance:MyBabyInfo()) do
    if baby.usersn == me.ID then me.BabyInfo = baby end
  end
  if not avatar or not avatar.mRoleData then return end
  avatar.mRoleData.BabyInfo = me.BabyInfo
  if not avatar.seat and not Room.IsGaming() then ShowBabyBeside(avatar, me.BabyInfo) end
end

-- Babies' clothes

-- Hides the body parts that clothes cover. Called once a garment is loaded and on, or taken off.
local function cover(baby, place, garment)
  baby.worn = baby.worn or {}
  baby.worn[place] = garment
  local covered = {}
  for _, garment in pairs(baby.worn) do
    for _, name in ipairs(garment.covers) do covered[name] = true end
  end
  for _, name in ipairs(kBare) do baby.mBody:Find(name):SetActive(not covered[name]) end
end

local function makeFace(baby, garment)
  baby.mFace = baby.mBody:Part('SkinnedMesh', 'face')
  local textures = {}
  for i, name in ipairs(kBlink) do textures[i] = (garment and garment.model or 'button') .. '/' .. name end
  baby:CheckExpression(Expression { Face = 'blink', Textures = textures })
end

function Baby:ChangePart(site, code)
  if type(code) ~= 'number' then return body(Baby, 'ChangePart')(self, site, code) end  -- `code`: a loaded part
  local place, garment = kPlaces[site], BabyWardrobe[code]
  if not place then return end
  self.babyData.mParts[site + 1] = code
  if place == 'Face' then return makeFace(self, garment) end
  if not garment then
    self:RemovePart(place)
    return cover(self, place, nil)
  end
  local stage = math.max(1, math.min(self.babyData.evol, #BabyStages))
  local path = ('Optional_3/models/babies/parts_%d/%s'):format(stage, garment.model)
  OptionalFiles.Fetch(self.node, path .. '.tmpl', function(isHere)
    if not isHere or self.babyData.mParts[site + 1] ~= code then return end
    local part = PrefabManager.Load(path, self.node)
    for i = 0, part:ChildCount() - 1 do
      part:Child(i):GetComponent('SkinnedMesh').textureOffset = Vector2(0, garment.row / kRows)
    end
    part:SetLayerOfTree(self.node.layer)
    self:RemovePart(place)
    self:ModifyBones(place, part)
    cover(self, place, garment)
  end)
end
