-- Dresses avatars. Their looks are always computed from the record, and only differences to the shown looks are
-- changed, so that an interruption leaves no avatar half dressed.

local kRows = 16  -- colours of the palette
local kBody = { 'head', 'scalp', 'trunk', 'chest', 'arms', 'forearms', 'hands', 'legs', 'calves', 'feet' }
local One, Hair, Coat, Pant, Shoes, Face = RolePart.One, RolePart.Hair, RolePart.Coat, RolePart.Pant, RolePart.Shoes, RolePart.Face
local Skin = IndependentPart.Skin + 10

-- Sets the item at a place. Outfits and separate clothes replace each other; `FittingRoom` undoes that after a trial.
function PutInPlace(parts, place, code)
  parts[place + 1] = code
  if code == 0 then return end
  if place == One then parts[Coat + 1], parts[Pant + 1] = 0, 0 end
  if place == Coat or place == Pant then parts[One + 1] = 0 end
end

local function load(path, kind) return Common.ResourceLoader.Load(path, kind) end

-- Returns `code` if it is a wearable for that place, else nil: records of others may have any codes.
local function valid(code, place)
  if not code or code == 0 then return end
  local thing = Wardrobe.Find(code)
  if thing and (RolePart[thing[3]] or IndependentPart[thing[3]] and IndependentPart[thing[3]] + 10) == place then return code end
end

-- Returns each place's visible piece: worn, or else default. Outfits hide coat and trousers.
local function look(data)
  local worn, default, shown = data.Avatar, data.DefaultAvatar, {}
  for place = 0, 60 do
    shown[place] = valid(worn[place + 1], place)
    if not shown[place] and place ~= One then shown[place] = valid(default[place + 1], place) end
  end
  local outfit = shown[One]
  if not outfit and not shown[Coat] and not shown[Pant] then outfit = valid(default[One + 1], One) end
  if outfit then shown[One], shown[Coat], shown[Pant] = outfit, nil, nil end
  local needed = outfit and { Hair, Shoes } or { Hair, Coat, Pant, Shoes }
  local common  -- replaces missing clothes
  for _, place in ipairs(needed) do
    if not shown[place] then
      common = common or RoleManager.Instance:GetDefaultItems(data.Gender)
      shown[place] = valid(common[place + 1], place)
    end
  end
  return shown
end

local function nameOf(place)
  for name, value in pairs(RolePart) do if value == place and place < 10 and name ~= 'All' then return name end end
  for name, value in pairs(IndependentPart) do if value + 10 == place and name ~= 'All' then return name end end
end
local siteNames = {}
for place = 0, 60 do siteNames[place] = nameOf(place) end

local function paint(node, row)
  local mesh = node:GetComponent 'SkinnedMesh'
  if mesh then mesh.textureOffset = Vector2(0, row / kRows) end
end

-- The bones around which glitter twinkles, by place; for other places, the chest.
local kGlitterAt = { [Hair] = 'Bip01 Head', [Pant] = 'Bip01 Pelvis', [Shoes] = 'parent', [IndependentPart.Head + 10] = 'Bip01 Head',
                     [IndependentPart.Glass + 10] = 'Bip01 Head', [IndependentPart.HandTake + 10] = 'Shouchi_R' }

-- Adds glitter as a part at the place of the clothes, so that it hides and goes with them.
local function sprinkle(role, place, glitter)
  local effect = ItemDataManager.Instance:GetItem(glitter).EffectItem
  if effect == 0 then return end
  role:AddPart(siteNames[place], Helper.LoadEffect(effect, role:GetPartParentTransform(kGlitterAt[place] or 'Bip01 Spine1')))
end

local function putOn(role, place, code)
  local thing, row = Wardrobe.Find(code)
  local part = PrefabManager.Load('models/figure/parts/' .. thing[1], role.node)
  if not part then return end
  for i = 0, part:ChildCount() - 1 do paint(part:Child(i), row) end
  role:ModifyBones(siteNames[place], part)
end

-- Hides the regions of the body, and the layers of parts, that clothes cover.
local function cover(role, shown)
  local covered = {}
  for _, code in pairs(shown) do
    for _, name in ipairs(Wardrobe.Find(code).covers or {}) do covered[name] = true end
  end
  local body = role:Body()
  for _, region in ipairs(kBody) do
    local node = body:Find(region)
    if node then node:SetActive(not covered[region]) end
  end
  for place, code in pairs(shown) do
    local layers = Wardrobe.Find(code).layers
    for _, part in ipairs(layers and role:PartsAt(siteNames[place]) or {}) do
      for _, layer in ipairs(layers) do
        local node = part:Find(layer)
        if node then node:SetActive(not covered[layer]) end
      end
    end
  end
end

local function standOn(role, shoes)
  local height = (shoes and Wardrobe.Find(shoes).raises or 0) * role.node.localScale.y
  if height == role.mShoesHeight then return end
  local floor = role:GetPosition()
  role.mShoesHeight = height
  role:Controller():SetShoesHeight(height)
  if not role.player or role.player.pos == Qm.SOCIAL_ROOM_POS.POS_NONE then role:SetPosition(floor) end
end

local function refresh(role)
  local data = role.mRoleData
  local shown, before = look(data), role.shown or {}
  local shoes = shown[Shoes]
  if Swims(role) then shown[Shoes] = nil end
  local glitter, glittered = {}, role.glitter or {}
  for place = 0, 60 do
    -- The client takes parts off too: a team's halo takes the ring's place.
    local isGone = shown[place] and #role:PartsAt(siteNames[place]) == 0
    glitter[place] = shown[place] and data.glitter and data.glitter[shown[place]]
    if place ~= Face and place ~= Skin and (shown[place] ~= before[place] or glitter[place] ~= glittered[place] or isGone) then
      if before[place] then role:RemovePart(siteNames[place]) end
      if shown[place] then putOn(role, place, shown[place]) end
      if glitter[place] then sprinkle(role, place, glitter[place]) end
    end
  end
  role.shown, role.glitter = shown, glitter
  if role.seat then role:HideWing() else role:ShowWing() end
  cover(role, shown)
  standOn(role, shoes)
  local eyes = Wardrobe.Find(shown[Face] or ItemDataManager.GetDefulatFace(data.Gender))
  if role.eyes ~= eyes[1] then
    role.eyes = eyes[1]
    role.mMouthOpen, role.mMouthClosed = role:GetSkinTexture('sing_open', 0), role:GetSkinTexture('sing_closed', 0)
    role:CheckExpression(ExpressionManager.Instance:GetExpression 'blink')
  end
end

-- The controllers with the clips of boys and girls. Scenes show both, so the first avatar loads both, behind the loading
-- screen, and they are kept.
local controllers = {}
local function controllerOf(kind)
  for _, each in ipairs { 'male', 'female' } do
    controllers[each] = controllers[each] or load('models/figure/' .. each .. '.controller', 'AnimationController')
  end
  return controllers[kind]
end

local function takeBody(role, gender)
  local kind = gender == Gender.Boy and 'male' or 'female'
  if role.kind == kind then return end
  role.kind = kind
  role.mGender = gender
  local body = role:Body()
  for _, region in ipairs { 'face', table.unpack(kBody) } do
    local node = body:Find(region)
    if node then node:GetComponent('SkinnedMesh').mesh = load('models/figure/body_' .. kind .. '/' .. region .. '.mesh', 'Mesh') end
  end
  role.mFace = body:Part('SkinnedMesh', 'face')
  role:Controller():SetAnimatorController(controllerOf(kind))
  role:DanceAnimator():SetGender(gender)
end

-- Builds or updates an avatar from its record, also while it is held on a seat. At the end, the avatar moves as its
-- clothes or its ride require.
function Role:SetData(data, ignoreGravity, showBaozuo)
  if not data then return end
  self.mRoleData = data
  takeBody(self, data.Gender)
  if ignoreGravity then self:Controller():IgnoreGravity(true) end
  refresh(self)
  self:ChangeColor(data:Color() ~= 0 and data:Color() or data:DefaultColor())
  local throne = showBaozuo and data:BaozuoID() or 0
  if not self.seat then  -- else pet, baby and ride come back on standing up
    self:ChangePet(data.PetInfo and data.PetInfo.itemcode or 0)
    ShowBabyBeside(self, data.BabyInfo)
    local hasSeat = throne ~= 0 or self.player and self.player.driversn ~= 0  -- the driver of a shared ride
    self:ChangeMount(hasSeat and 0 or data:MountID(), false)
  end
  self:ChangeBaozuo(throne)
  MoveAsDressed(self)
end

function Role:UpdateData(data)
  self:SetData(data, false, self:BaozuoID() ~= 0)
  local board = self:NameBoard()
  if not board then return end
  board:UpdateData()
  board:UpdateGuild()
end

function Role:ChangePart(place, code)
  if type(code) ~= 'number' then return body(Role, 'ChangePart')(self, place, code) end  -- `code`: a loaded part
  if type(place) ~= 'number' then place = place + 10 end  -- an IndependentPart
  local worn = self.mRoleData.Avatar
  if place == IndependentPart.Mount + 10 then return self:ChangeMount(code, true) end
  if place == IndependentPart.Baozuo + 10 then return self:ChangeBaozuo(code) end
  PutInPlace(worn, place, code)
  refresh(self)
  if place == Skin then self:ChangeColor(code) end
end

function Role:ChangeColor(code)
  local tone = code - Skins.first
  if tone < 0 or tone >= Skins.count then tone = 0 end
  self.mColor = tone
  for _, region in ipairs(kBody) do
    local node = self:Body():Find(region)
    if node then paint(node, tone) end
  end
end

function Role:GetSkinTexture(name, color)
  return load('models/figure/faces/' .. (self.eyes or Eyes[1]) .. '/' .. name .. '.png', 'Texture')
end

function Role:HideShoes()
  self:RemovePart 'Shoes'
  if self.shown then self.shown[Shoes] = nil end
  cover(self, self.shown or {})
end
