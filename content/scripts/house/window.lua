-- Shows the chosen baby's state in the house's window.

local kFull, kMostBabies = BabyManager.kFull or 100, 2
local kPale = 0.35
local kSigns = { [false] = 'sign_female', [true] = 'sign_male' }

-- Makes the button of a baby pale while it is away, or not adopted yet.
local function showWhoIsThere(button, gender)
  local isThere = false
  for _, info in ipairs(BabyManager.Instance:MyBabyInfo()) do
    isThere = isThere or (info.gender == gender and CoupleHouse.CurrentHouse:GetBaby(info.id) ~= nil)
  end
  button:GetComponent 'Sprite':SetAlpha(isThere and 1 or kPale)
end

function CoupleHouseWindow:UpdateBabyInfo()
  local house = CoupleHouse.CurrentHouse
  local baby = house and house:CurrentBabyData()
  self.BottomRight:SetActive(true)
  self.topRight1:SetActive(true)
  self.adoptBtn:SetActive(#BabyManager.Instance:MyBabyInfo() < kMostBabies)
  self.topRight:SetActive(baby ~= nil and self.hidestate > 0)  -- both babies may be out with the partner
  if not baby then return end
  local isBoy = baby.gender == Qm.GENDER.GENDER_MALE
  self.babySelect:SetActive(true)
  showWhoIsThere(self.btnMale, Qm.GENDER.GENDER_MALE)
  showWhoIsThere(self.btnFemale, Qm.GENDER.GENDER_FEMALE)
  self.spriteMaleSelect:SetActive(isBoy)
  self.spriteFemaleSelect:SetActive(not isBoy)
  for name, value in pairs { Feed = baby.feed, Happy = baby.happy, Activity = baby.activity } do
    self['barBaby' .. name]:SetValue(value / kFull)
    self['labelBaby' .. name].text = value .. '/' .. kFull
    self['gender' .. name]:SetSprite(kSigns[isBoy])
  end
  local isMine = baby.usersn == RoleManager.Instance:UID()
  self.btnBabyOut:SetActive(not isMine)
  self.btnCancelOut:SetActive(isMine)
end

local askAboutWalk = body(CoupleHouseWindow, 'OnOutClicked')

-- Asks whether to take the baby out, unless the server would refuse it.
function CoupleHouseWindow:OnOutClicked()
  local baby = CoupleHouse.CurrentHouse and CoupleHouse.CurrentHouse:CurrentBabyData()
  local results = Qm.ret_error_code
  if baby and IsBabyOnTask(baby.id) then return Helper.CheckServerErrorCode(results.ERROR_BABY_TASK_TAKE_BABY_NOTAVAIL) end
  local isWithPartner = baby and baby.usersn ~= 0 and baby.usersn ~= RoleManager.Instance:UID()
  if isWithPartner then return Helper.CheckServerErrorCode(results.ERROR_BABY_OUT_BYCOUPLE) end
  askAboutWalk(self)
end

-- Takes a picture of the room without windows. `pump` shows it, and then opens this window again.
function CoupleHouseWindow:OnTakePhoto()
  self.Root:SetActive(false)
  TopUI.Instance:HideAll()
  local pump = GameUpdater.Instance
  pump:StartRoutine(pump:ScreenSnapshot 'test.jpg')
end
