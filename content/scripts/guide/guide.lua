-- The newcomers' guide: when the units of the table NoviceGuide begin, and the scripts' part in its windows.

local kLookSeconds = 0.5
-- Values of a step's `specialOperation`: walks, a camera sweep, a reward. The client handles 1 to 3.
local kWalks, kSweep, kPay = { [10] = 'dance_hall', [11] = 'karaoke' }, 12, 13
local kBeforeTheDoor, kGold = 3, 700001

GlobalConfig.Tune { FIRST_SHOW_GOLD = 500 }

-- A step begins when its control is visible, or the one that `contentEx1` names instead, and `contentEx2` does not cover
-- it. For a choice, both are the labels of its buttons.
local conditionsHold = body(GuideManager, 'GetActiveGuide')
function GuideManager:GetActiveGuide(step)
  local isChoice = step.type == GuideType.GT_Choose
  local place = not isChoice and step.contentEx1 ~= '' and step.contentEx1 or step.target
  if not isChoice and GuideManager.IsShown(step.contentEx2) then return false end
  return conditionsHold(self, step) and (place == '' or GuideManager.IsShown(place))
end

-- Windows for which the guide waits until they close.
local kGoFirst = { 'TopUI/Loading/Picture', 'PopupMenuWindow', 'RoleLevelUpWindow', 'HeartGiftWindow', 'CommonRewardWindow' }

local function isFree()
  if Helper.isTraceing or NoticeMsgMgr.IsAsked() then return false end  -- the player is led or asked already
  if DanceMovieMgr.Instance.IsPlaying and not GuideManager.IsShown 'DanceResultWindow' then return false end
  for _, path in ipairs(kGoFirst) do
    if GuideManager.IsShown(path) then return false end
  end
  return true
end

-- Units that only hint at a window: dropped once the player has found it.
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

-- This step points at clothes in the bag that the player does not wear yet.
local kNewClothes, kCells = 303, 'BagWindow/Right/Page/Things/View/Grid/Choice'
local show = body(GuideManager, 'ShowGuideUI')
function GuideManager:ShowGuideUI()
  local step = self.curentGuide
  if step and step.id == kNewClothes then step.target = kCells .. BagWindow.CellToTry() end
  show(self)
end

-- The unit of the first show. Only the server knows whether a round counted, danced or sung to its end.
local kFirstShow = 16
Ears():Listen('CS_PacketGameEndRes', function()
  local guide = GuideManager.Instance
  for _, unit in ipairs(guide.finishGuides) do
    if unit == kFirstShow then return end
  end
  if guide.openGuide then guide:GetGuideInfoReq() end
end)

-- Carries out a step's `specialOperation`. Before a walk, brings the building's sign back into view.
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

-- Asks for the microphone first: without it, nobody can sing, and the question stays open.
local sing = body(GuideStartWindow, 'onBtnSingClicked')
function GuideStartWindow:onBtnSingClicked()
  RecordPermission.Instance:Auth(function()
    if GuideManager.IsShown 'GuideStartWindow' then sing(self) end
  end)
end
