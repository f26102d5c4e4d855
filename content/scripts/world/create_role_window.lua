-- The window in which a new player makes an avatar.

CreateRoleWindow = class(WindowScript)

local kTabs = { Hair = RolePart.Hair, Clothes = RolePart.Coat, Legs = RolePart.Pant, Shoes = RolePart.Shoes,
                Face = RolePart.Face, About = false }
local kFirstYear = 1970
local kHairColours = { 0, 1, 2, 3, 4, 5, 6, 7, 8 }
local kClothColours = { 0, 1, 2, 3, 5, 6, 7, 11, 13 }
local kNames = { 'Mo', 'Lu', 'Ki', 'Sa', 'Ra', 'Ti', 'Ne', 'Jo', 'Pi', 'Ma' }
local kNamesRefused = { [Qm.ret_error_code.ERROR_ITEM_CHANGE_NICK_INVALID] = true,
                        [Qm.ret_error_code.ERROR_ITEM_CHANGE_NICK_ALREADY] = true }
local kEnds = { 'la', 'ro', 'na', 'ki', 'mi', 'to', 'bel', 'ko', 'lin', 'ra' }

local function draw(node, code)
  local thing = Wardrobe.Find(code)
  local image = node:Part('Image', 'Icon')
  if thing[4] == 'face' then
    image:SetTexture(Common.ResourceLoader.Load('models/figure/faces/' .. thing[1] .. '/neutral.png', 'Texture'))
    image:SetMask(nil)
  else
    ItemPicture.Show(image, ItemDataManager.Instance:GetItem(code))
  end
end

-- Removes emoji: the font has none.
local function withoutPictures(text)
  local kept = {}
  for _, code in utf8.codes(text) do
    local isPicture = code > 0xffff or code >= 0x2600 and code <= 0x28ff or code >= 0xfe00 and code <= 0xfe0f
    if not isPicture and code ~= 0x200d then kept[#kept + 1] = utf8.char(code) end
  end
  return table.concat(kept)
end

function CreateRoleWindow:OnInit()
  for _, path in ipairs { 'Name', 'AboutMe/Place' } do
    local field = self:Part('InputField', 'Right/Page/' .. path)
    field:SetChange(function() field:SetValue(withoutPictures(field:Value())) end)
  end
  self:Part('InputField', 'Right/Page/Name'):AddChange(function() self:AskForName(false) end)
  self.things = Choices.New(self.window:GetChild 'Right/Page/Choice', self.window:GetChild 'Right/Page/Things/View/Grid', draw,
    function(code) return self:Wears(code) end, function(code) self:Choose(code) end)
  self.colours = Choices.New(self.window:GetChild 'Right/Page/Swatch', self.window:GetChild 'Right/Page/Colours',
    function(node, colour) node:Part('Sprite', 'Colour').color = Choices.Colour(colour.hex) end,
    function(colour) return colour.isOn() end, function(colour) colour.choose() self:Refresh() end)
  for tab in pairs(kTabs) do
    self:Part('Toggle', 'Right/Page/' .. tab):SetChange(function()
      if self:Part('Toggle', 'Right/Page/' .. tab).value then self:Open(tab) end
    end)
  end
  self:On('Right/Page/Girl', function() self:Become(Gender.Girl) end)
  self:On('Right/Page/Boy', function() self:Become(Gender.Boy) end)
  self:On('Right/Page/Dice', function()
    self:Part('InputField', 'Right/Page/Name'):SetValue(kNames[math.random(#kNames)] .. kEnds[math.random(#kEnds)])
  end)
  self:On('Right/Page/Again', function() self:Surprise() end)
  self:On('Right/Page/Done', function() self:Finish() end)
  self:On('TopLeft/Back', function() GameNetHandler.Instance:ReturnLoginUI() end)
  self:Listen('CS_PacketCreateCharRes', function(answer)
    self.askedAt, self.isMade = nil, answer.res == 0
    if kNamesRefused[answer.res] then self:Write 'Name' end
  end)
  self:Listen(MsgHandle.MH_RESET, MsgAction.MA_RESET, function() self.role = nil end)  -- signing out destroys it
  self:On('BottomLeft/TurnLeft', function() self:Turn(45) end)
  self:On('BottomLeft/TurnRight', function() self:Turn(-45) end)
  self.window:ListenerOf('Figure'):SetDrag(function(_, delta) self:Turn(-delta.x * InterfaceRoot.PixelSize() / 2) end)
end

function CreateRoleWindow:OnOpen()
  self.askedAt, self.isMade = nil, false
  TopUI.Instance:HideAll()
  self:AskForName(false)
  self:Part('Toggle', 'Right/Page/Hair'):SetValue(true)
  SceneManager.Instance:ChangeScene('make_avatar', function() self:Enter() end, 1)
end

function CreateRoleWindow:Enter()
  self.place = SceneManager.Instance:CurrentController().positions[1]
  self.looks = {}  -- by gender
  self:Become(Gender.Girl)
  self:Open 'Hair'
  self.window:StartUpdate()
end

function CreateRoleWindow:OnClose()
  if self.role then destroy(self.role.node) end
  self.role, self.data, self.place = nil, nil, nil
end

-- The avatar

local function newLook(gender)
  local data = RoleData()
  data.Gender, data.Name = gender, 'New'
  for i, code in ipairs(RoleManager.Instance:GetDefaultItems(gender)) do data.Avatar[i] = code end
  return data
end

function CreateRoleWindow:Become(gender)
  if not self.place or self.data and self.data.Gender == gender then return end
  self.looks[gender] = self.looks[gender] or newLook(gender)
  self.data = self.looks[gender]
  self.data:SetDefaultColor(self.skin or Skins.first + 1)
  if not self.role then
    self.role = PrefabManager.Load('New', 'Avatar/Role', RoleManager.Instance:RoleRoot()):AddComponent 'Role'
    self.angle = 0
  end
  self.role:SetData(self.data, false, false)
  self.role:SetPosition(self.place:Position())
  self.role:PlayAnimation('daiji001', 0, 0, 1, false)
  self.window:GetChild('Right/Page/Girl/On'):SetActive(gender == Gender.Girl)
  self.window:GetChild('Right/Page/Boy/On'):SetActive(gender == Gender.Boy)
  if self.tab then self:Open(self.tab) end
end

function CreateRoleWindow:Turn(degrees) self.angle = (self.angle or 0) + degrees end

function CreateRoleWindow:OnUpdate(seconds)
  if not self.role then return true end
  self.shown = (self.shown or 0) + ((self.angle or 0) - (self.shown or 0)) * math.min(1, seconds * 8)
  self.role.node:SetAngles(Vector3(0, self.shown, 0))
  return false
end

-- Clothes and colours

local function siteOf(code) return ItemDataManager.Instance:GetItem(code).Site end

local function sameThing(a, b)
  local first, second = Wardrobe.Find(a), Wardrobe.Find(b)
  return first and first == second
end

function CreateRoleWindow:Wears(code)
  local worn = self.data.Avatar[siteOf(code) + 1]
  return worn == code or worn ~= 0 and siteOf(code) ~= RolePart.Face and sameThing(worn, code) or false
end

function CreateRoleWindow:Choose(code)
  self.data.Avatar[siteOf(code) + 1] = code
  self.role:ChangePart(siteOf(code), code)
  self.role:PlayAnimation(math.random(2) == 1 and 'cheer' or 'wave', 0.2, 0, 1, false)
  TimerManager.Instance:AddTimer(1.6, function()
    if self.role then self.role:PlayAnimation('daiji001', 0.3, 0, 1, false) end
  end, {})
  self:Refresh()
end

-- Returns the colours to choose from for the item that the avatar wears from the open tab, or for the skin.
function CreateRoleWindow:Colours()
  local list = {}
  if self.tab == 'Face' then
    for i = 1, Skins.count do
      local code = Skins.first + i - 1
      list[i] = { hex = Swatches.skin[i], isOn = function() return self.data:DefaultColor() == code end,
                  choose = function() self.skin = code self.data:SetDefaultColor(code) self.role:ChangeColor(code) end }
    end
    return list
  end
  local hair = self.tab == 'Hair'
  local worn = self.data.Avatar[kTabs[self.tab] + 1]
  local thing = Wardrobe.Find(worn)
  if not thing then return list end
  for i, row in ipairs(hair and thing[4] == 'hair' and kHairColours or kClothColours) do
    local code = Wardrobe.CodeOf(thing[1], row)
    list[i] = { hex = Swatches[thing[4]][row + 1], isOn = function() return self.data.Avatar[siteOf(code) + 1] == code end,
                choose = function() self:Choose(code) end }
  end
  return list
end

function CreateRoleWindow:Open(tab)
  self.tab = tab
  if not self.data then return end
  local aboutMe = tab == 'About'
  for path, shown in pairs { Things = not aboutMe, Colours = not aboutMe, AboutMe = aboutMe } do
    self.window:GetChild('Right/Page/' .. path):SetActive(shown)
  end
  if aboutMe then return end
  local codes = {}
  for _, site in ipairs(RoleManager.Instance:GetInitialItems(self.data.Gender)) do
    if site.site == kTabs[tab] then
      for _, item in ipairs(site.items) do codes[#codes + 1] = item.Models[1] end
    end
  end
  self.things:Show(codes)
  self.colours:Show(self:Colours())
end

function CreateRoleWindow:Refresh()
  self.things:Mark()
  self.colours:Show(self:Colours())
end

function CreateRoleWindow:Surprise()
  if not self.data then return end
  for _, site in ipairs(RoleManager.Instance:GetInitialItems(self.data.Gender)) do
    local code = site.items[math.random(#site.items)].Models[1]
    local thing = Wardrobe.Find(code)
    if Swatches[thing[4]] then code = Wardrobe.CodeOf(thing[1], math.random(0, 8)) end
    self.data.Avatar[site.site + 1] = code
  end
  self.skin = Skins.first + math.random(0, Skins.count - 1)
  self.data:SetDefaultColor(self.skin)
  self.role:SetData(self.data, false, false)
  self:Open(self.tab)
end

-- Finishing the avatar

-- Returns seconds since 1970 and the star sign: 0 if the fields are empty, nil for an invalid or future date.
function CreateRoleWindow:Birthday()
  local function text(name) return self:Part('InputField', 'Right/Page/AboutMe/' .. name):Value() end
  if text 'Day' .. text 'Month' .. text 'Year' == '' then return 0, 0 end
  local function number(name) return math.tointeger(tonumber(text(name)) or 0) or 0 end
  local day, month, year = number 'Day', number 'Month', number 'Year'
  if year < kFirstYear then return end
  local seconds = Profile.BirthdayOf(year, month, day)
  local date = Profile.Date(seconds)
  if not date or date.day ~= day or date.month ~= month or seconds > Client.Instance:ServerTime() then return end
  return seconds, Profile.SignOf(day, month)
end

-- Focuses the field that needs a correction.
function CreateRoleWindow:Write(path) self:Part('InputField', 'Right/Page/' .. path):SetFocus(true) end

function CreateRoleWindow:AskForName(on) self.window:GetChild('Right/Page/NeedsName'):SetActive(on) end

function CreateRoleWindow:Finish()
  if not self.data then return end
  local function text(path) return self:Part('InputField', 'Right/Page/' .. path):Value() end
  local name = text('Name'):match '^%s*(.-)%s*$'
  if name == '' then
    self:AskForName(true)
    return self:Write 'Name'
  end
  local birthday, sign = self:Birthday()
  if not birthday then
    self:Part('Toggle', 'Right/Page/About'):SetValue(true)
    self:Write 'AboutMe/Day'
    return TopUI.Instance:ShowTip(Text 'avatar_no_birthday', 0.8, nil)
  end
  -- A second request would be refused.
  if self.isMade or self.askedAt and Answers.MayStillCome(self.askedAt) then return end
  self.askedAt = Time.Real()
  GameNetHandler.Instance:CreateRoleReq(name, self.data.Gender, self.data:DefaultColor(), self.data.Avatar, birthday, sign,
    text 'AboutMe/Place', text 'AboutMe/Invitation')
end
