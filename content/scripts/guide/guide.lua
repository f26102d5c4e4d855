-- When the units of the table NoviceGuide begin, and what the guide's windows leave to the scripts.

local kLookSeconds = 0.5
-- Special operations; the client knows 1 to 3.
local kWalks, kSweep, kPay = { [10] = 'dance_hall', [11] = 'karaoke' }, 12, 13
local kBeforeTheDoor, kGold = 3, 700001

GlobalConfig.Tune { FIRST_SHOW_GOLD = 500 }

-- A unit begins where its control is to be seen, or what `contentEx1` names in its place, and not while `contentEx2` lies
-- over it. With a choice these are its buttons' words.
local conditionsHold = body(GuideManager, 'GetActiveGuide')
function GuideManager:GetActiveGuide(step)
  local isChoice = step.type == GuideType.GT_Choose
  local place = not isChoice and step.contentEx1 ~= '' and step.contentEx1 or step.target
  if not isChoice and GuideManager.IsShown(step.contentEx2) then return false end
  return conditionsHold(self, step) and (place == '' or GuideManager.IsShown(place))
end

-- The guide waits for these.
local kGoFirst = { 'TopUI/Loading/Picture', 'PopupMenuWindow', 'RoleLevelUpWindow', 'HeartGiftWindow', 'CommonRewardWindow' }

local function isFree()
  if Helper.isTraceing or NoticeMsgMgr.IsAsked() then return false end  -- led elsewhere, or asked something
  if DanceMovieMgr.Instance.IsPlaying and not GuideManager.IsShown 'DanceResultWindow' then return false end
  for _, path in ipairs(kGoFirst) do
    if GuideManager.IsShown(path) then return false end
  end
  return true
end

-- Units that only hint at a window: dropped once the player has found it herself.
local kHintsTo = { [20] = 'ShopWindow', [22] = 'DanceSettingWindow', [23] = 'Email' }

local function dropNeedlessHint(guide)
  for i, unit in ipairs(guide.unfinishOptionGuides) do
    local window = kHintsTo[unit] and Qm.UIManager.GetWindow(kHintsTo[unit])
    if window and window:IsOpen() then
      guide.unfinishOptionGuides:Remove(i)
      guide.finishGuides:Add(unit)
      return guide:UpdateGuideReq(unit)
    end
  end
end

local looks = false

local function look()
  local guide = GuideManager.Instance
  dropNeedlessHint(guide)
  looks = #guide.unfinishForceGuides + #guide.unfinishOptionGuides > 0
  if not looks then return end
  TimerManager.Instance:AddTimer(kLookSeconds, look, {})
  if not guide:IsGuiding() and isFree() then Raise(MsgHandle.MH_Guide, MsgAction.MA_GuideActive) end
end

local sortUnits = body(GuideManager, 'onGuideInfoRes')
function GuideManager:onGuideInfoRes(stream)
  sortUnits(self, stream)
  if not looks then look() end
end

-- Points at clothes in the bag that she does not wear already.
local kNewClothes, kCells = 303, 'BagWindow/Right/Page/Things/View/Grid/Choice'
local show = body(GuideManager, 'ShowGuideUI')
function GuideManager:ShowGuideUI()
  local step = self.curentGuide
  if step and step.id == kNewClothes then step.target = kCells .. BagWindow.CellToTry() end
  show(self)
end

-- Whether a round was a first show, danced or sung to its end, only the server knows.
local kFirstShow = 16
Ears():Listen('CS_PacketGameEndRes', function()
  local guide = GuideManager.Instance
  for _, unit in ipairs(guide.finishGuides) do
    if unit == kFirstShow then return end
  end
  if guide.openGuide then guide:GetGuideInfoReq() end
end)

-- She goes to the sign, which must be in view: she may have turned to another part of the town.
Ears():Listen(MsgHandle.MH_Guide, MsgAction.MA_GuideSpecialOperation, function(pars)
  if pars[1] == kSweep then return Overlook.Instance:StartRoutine 'Sweep' end
  if pars[1] == kPay then
    return Qm.UIManager.OpenWindow('CommonRewardWindow', { { kGold }, { GlobalConfig.values.FIRST_SHOW_GOLD } })
  end
  local sign = kWalks[pars[1]] and Signs.MarkOf(kWalks[pars[1]])
  if not sign then return end
  if not GuideManager.IsShown('sign_' .. kWalks[pars[1]] .. '/Board') then Overlook.EnterWorld() end
  local at = sign:Position()
  WalkToPoint(Vector3(at.x, 0, at.z - kBeforeTheDoor))
end)

function GuideStartWindow:setContent()
  self.contentLab.text = self.guide.content
  self.leftLab.text = self.guide.contentEx1
  self.rightLab.text = self.guide.contentEx2
end

-- Without a microphone the way to the first song would lead nowhere, so the question stays.
local sing = body(GuideStartWindow, 'onBtnSingClicked')
function GuideStartWindow:onBtnSingClicked()
  RecordPermission.Instance:Auth(function()
    if GuideManager.IsShown 'GuideStartWindow' then sing(self) end
  end)
end
