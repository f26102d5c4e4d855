-- The personal page's first tab. On their own page, players can change birthday, city and motto.

require 'Lua.social.profile'

local kSomeBirthday = { year = 2000, month = 1, day = 1 }

local refused = {}  -- by player: the refused motto, shown in the field for editing

local function write(self, path, text) self:Part('Label', path).text = tostring(text) end

local function draw(self)
  local data, isOwn = self.data, Profile.IsOwn(self.data.ID)
  RoleData.GetHeadIcon(data.ID, self:Part('Image', 'Face/Icon'), data.HeadIcon, data.HeadIconUrl, data.HeadIconMd5)
  write(self, 'Name', data.Name)
  write(self, 'Number', Text('page_number', data.ID))
  write(self, 'Level', Text('page_level', data.Level))
  local levels = DataManager.Instance._levelExpDatas:GetUnits()
  local full = math.max(1, levels[math.max(1, math.min(data.Level, #levels))].exp)
  self:Part('ProgressBar', 'Exp'):SetValue(data.Exp / full)
  write(self, 'Points', Profile.Grouped(data.Exp) .. ' / ' .. Profile.Grouped(full))
  write(self, 'Fans', Profile.Grouped(data.mFansNum))
  write(self, 'Follows', Profile.Grouped(data.mGodNum))
  write(self, 'Popularity/Value', Profile.Amount('Popularity', data.PopularLevel, data.Popularity))
  write(self, 'Charm/Value', Profile.Amount('Charm', data.CharmLevel, data.Charm))
  write(self, 'Riches/Value', Profile.Amount('Riches', data.ConsumeLevel, data.ConsumeExp))

  local sign, picture = Profile.StarSign(data.Constell)
  write(self, 'Birthday/Value', Profile.Birthday(data.Birth))
  write(self, 'StarSign/Value', sign)
  self:Part('Sprite', 'StarSign/Zodiac'):SetSprite(picture)
  write(self, 'City/Value', Profile.City(data.Address))
  write(self, 'Partner/Value', Profile.Partner(data.ID, data.couple) or Text 'page_single')
  write(self, 'Motto/Label', Profile.Motto(data.Sign))
  local motto = self:Part('InputField', 'OwnMotto')
  if not self.isWritten then motto:SetValue(isOwn and (refused[data.ID] or data.Sign) or '') end
  self.m_Root:Find 'Motto':SetActive(not isOwn)
  for _, path in ipairs { 'Rename', 'Face/Change', 'Birthday/Change', 'City/Change', 'OwnMotto' } do self.m_Root:Find(path):SetActive(isOwn) end
end

local openPage
local own = OwnChanges('CS_PacketModifyUserReq', function(me)
  return { icon = me.HeadIcon, birthday = me.Birth, constellation = me.Constell, location = me.Address, sign = me.Sign }
end, function()
  if openPage and openPage.isOpen then draw(openPage) end
end, function(player, field, value, isTaken)
  if field == 'Sign' then refused[player] = not isTaken and value or nil end
end)

local function pickBirthday(self)
  local date = Profile.Date(self.data.Birth) or kSomeBirthday
  Qm.UIManager.OpenWindow('SelectBrithdayWindow', {
    function(picked)
      local birthday = Profile.BirthdayOf(picked.year, picked.month, picked.day)
      if self.isOpen then own:Make { Birth = birthday, Constell = Profile.SignOf(picked.day, picked.month) } end
    end,
    CalendarDate { year = date.year, month = date.month, day = date.day } })
end

local function pickCity(self)
  Qm.UIManager.OpenWindow('SelectCityWindow', {
    function(city) if city and self.isOpen then own:Make { Address = city } end end, self.data.Address })
end

local function keepMotto(self)
  self.isWritten = nil
  if not Profile.IsOwn(self.data.ID) then return end
  local motto = Helper.ValidateText(self:Part('InputField', 'OwnMotto'):Value(), false)
  local before = refused[self.data.ID] or self.data.Sign
  refused[self.data.ID] = nil
  if motto ~= before then own:Make { Sign = motto } end
end

local function tieUp(self)
  self.ears = Ears()
  self:OnTap('Rename', NameCard.Use)
  self:OnTap('Birthday/Change', function() pickBirthday(self) end)
  self:OnTap('City/Change', function() pickCity(self) end)
  self:OnTap('Charm', function() Qm.UIManager.OpenWindow('CharmTipsWindow', {}) end)
  local motto = self:Part('InputField', 'OwnMotto')
  motto:AddSubmit(function() keepMotto(self) end)
  motto:AddChange(function() self.isWritten = motto:HasFocus() end)  -- true while the player edits the motto
  motto.label.markup = false
  local function redraw() if self.isOpen then draw(self) end end
  self.ears:Listen(MsgHandle.MH_SOCIAL, MsgAction.MA_Fans, redraw)
  self.ears:Listen(MsgHandle.MH_RoleInfo, MsgAction.MA_Refresh, redraw)
  self.ears:Listen(MsgHandle.MH_Person, MsgAction.MA_PersonIcon, redraw)
  self.ears:Listen('CS_PacketCoupleInfoRes', redraw)
  for answer, fans in pairs { CS_PacketFriendAddRes = 1, CS_PacketFriendDelRes = -1 } do
    self.ears:Listen(answer, function(message)
      if message.res ~= 0 or message.usersn ~= self.data.ID then return end
      self.data.mFansNum = math.max(0, self.data.mFansNum + fans)
      redraw()
    end)
  end
end

function PersonalDetail:ShowInfo(data)
  if not self.ears then tieUp(self) end
  self.data = data
  if Profile.IsOwn(data.ID) then
    SocialSystemMgr.Ins:SendFriendListReq()  -- for the numbers of fans and of players followed
    LoversTreeMgr.Ins:SendCoupleInfoReq()    -- the partner may have a new name
  end
  draw(self)
end

function PersonalDetail:HideInfo() self:Close() end
function PersonalDetail:OnSelectToggle() self:Open() end

function PersonalDetail:OnOpen()
  self.isOpen, openPage = true, self
  self.m_Root:Find 'HeadMenu':SetActive(false)
  draw(self)
end

function PersonalDetail:OnClose()
  if self.isOpen then keepMotto(self) end
  self.isOpen = false
end

function PersonalDetail:Destroy()
  self.ears:Stop()
  self.ears = nil
end

-- The wheel that chooses a city

function SelectCityWindow:OnInit()
  self:OnTap('Mask/Background/Button_OK', function(go) self:OnClickOK(go) end)
  self:OnTap('Mask/Background/Button_Cancel', function(go) self:OnClickCancel(go) end)
  self.m_City = RollBorad()
  self.m_City:Init(self:GetChild 'Mask/Background/City', function(city) self:OnSelectCity(city) end)
end

function SelectCityWindow:OnOpen(pars)
  local cities, own = Profile.Choices 'server_cities', pars[2] or ''
  local isListed = own == ''
  for _, city in ipairs(cities) do isListed = isListed or city == own end
  if not isListed then table.insert(cities, 1, own) end  -- a city that the player has typed
  self.m_SelectCityCallBack, self.m_SelectCity = pars[1], own ~= '' and own or cities[1]
  self.m_City:SetStrList(cities, self.m_SelectCity)
  self:StartUpdate()
end

function SelectCityWindow:OnDestroy() destroy(self.m_City) end
