-- The list of events, and the scripts' part in the first seven days and the jigsaw.

require 'Lua.tasks.tasks'

Events = {}
WonderfulActivities = class(WindowScript)
ActivityNewWindow = class(WonderfulActivities)  -- the claw machine opens the list by this name

local isJigsawDone, pieceWaits = false, false

local function isFinished(progress)
  for piece = 1, 12 do
    local task = DataManager.Instance._pinTuTaskInfo:GetUnit(piece, progress.taskid)
    if task then return progress.process >= task.values1 end
  end
  return false
end

local function noteJigsaw(answer)
  isJigsawDone, pieceWaits = #answer.completeid > 0 and #answer.taskprocess == 0, false
  if answer.todaycnt >= GlobalConfig.values.PIC_DAILY_CNT then return end
  for _, progress in ipairs(answer.taskprocess) do pieceWaits = pieceWaits or isFinished(progress) end
end

-- Each event opens its `window`, or calls `open`.
local kEvents = {
  { window = 'SevenBatWindow', icon = 'menu_growth', name = 'seven_title', about = 'event_seven',
    hasReward = function() return SevenBatMgr.Instance:HasReward() end,
    isOn = function() return not SevenBatMgr.Instance:IsTimeOut() end },
  { window = 'PinTuWindow', icon = 'menu_jigsaw', name = 'jigsaw_title', about = 'event_jigsaw',
    hasReward = function() return pieceWaits end,
    isOn = function() return not isJigsawDone end },
  { window = 'DailySign', icon = 'menu_check_in', name = 'sign_title', about = 'event_sign' },
  { open = function() Holiday.Take() end, icon = 'menu_present', name = 'holiday_title',
    hasReward = function() return Holiday.IsReady() end, isOn = function() return Holiday.IsOn() end },
  { window = 'WaWaJiWindow', icon = 'menu_claw', name = 'place_claw_corner', about = 'event_claw',
    hasReward = function() return ClawRewards.Wait() end },
  { window = 'LotteryWindow', icon = 'menu_lucky', name = 'event_lottery_name', about = 'event_lottery' },
  { window = 'WishPoolWindow', icon = 'menu_wish', name = 'event_wishes_name', about = 'event_wishes' },
  { open = function(window) GiftCode.Open(window) end, icon = 'menu_letter', name = 'code_title', about = 'event_code' },
}

local function isOn(event) return not event.isOn or event.isOn() end
local function hasReward(event) return event.hasReward ~= nil and event.hasReward() end

function Events.Ask()
  AskServer 'CS_PacketSevenDayInfoReq'
  AskServer('CS_PacketPicTaskInfoReq', {}, function(answer)
    if answer then noteJigsaw(answer) end
  end)
  Holiday.Ask()
  ClawRewards.Ask()
end

function Events.HaveReward()
  for _, event in ipairs(kEvents) do
    if isOn(event) and hasReward(event) then return true end
  end
  return false
end

-- Updates a card's dot and text, which change over time.
local function refresh(card, event)
  card:Part('Label', 'About').text = event.about and Text(event.about) or Holiday.About()
  card:Find 'Dot':SetActive(hasReward(event))
end

local function draw(card, event)
  card:Part('Sprite', 'Icon'):SetSprite(event.icon)
  card:Part('Label', 'Name').text = Text(event.name)
  refresh(card, event)
end

function WonderfulActivities:OnInit()
  self.cards = Choices.New(self.window:GetChild 'Page/Event', self.window:GetChild 'Page/Events/View/Grid', draw,
    function() return false end, function(event)
      if event.open then event.open(self) else Qm.UIManager.OpenWindow(event.window, {}) end
    end)
  GiftCode.Begin(self)
  self:On('TopLeft/Back', function() Qm.UIManager.ReturnOpenWindow() end)
  self:Listen('CS_PacketSevenDayInfoRes', function(answer)
    SevenBatMgr.Instance:JudgeReward(answer)
    self:Show(true)
  end)
  self:Listen('CS_PacketPicTaskInfoRes', function(answer)
    noteJigsaw(answer)
    self:Show(true)
  end)
end

function WonderfulActivities:OnOpen()
  self.isOpen = true
  TopUI.Instance:HideAll()
  TopUI.Instance:Show { TopName.Riches, TopName.Tip }
  self.window:GetChild('Code'):SetActive(false)
  self:Show()
  self:AskEachDay(Events.Ask)
  self.window:StartUpdate()
end

function WonderfulActivities:OnClose() self.isOpen = false end

function WonderfulActivities:OnUpdate()
  for i, event in ipairs(self.cards.entries) do refresh(self.cards.cells[i], event) end
  return not self.window:IsOpen()
end

function WonderfulActivities:Show(staysScrolled)
  local running = {}
  for _, event in ipairs(kEvents) do
    if isOn(event) then running[#running + 1] = event end
  end
  self.cards:Show(running, staysScrolled)
end

function SevenBatWindow:setLastRewardCell(slot, root)
  local reward = self:getRewardNum(self:FinalTask())[slot + 1]
  Tasks.ShowThing(root, reward.itemid, reward.itemnum)
  root:GetComponent 'Button':SetClick(function() ItemCell.ShowTip(reward.itemid) end)
end

local function showTip(window, caption, code)
  window.labRewardName.text = Text(caption)
  window.labRewardDesc.text = ItemCell.ThingOf(code).Name
  ItemCell.Show(window:GetChild 'ItemTip/Tip/Sprite/Thing', code, 1)
  window:OnTap('ItemTip/Tip/Sprite/Thing', function() ItemCell.ShowTip(code) end)
  window.itemTipGo:SetActive(true)
end

function PinTuWindow:PreviewPointReward(giftId) showTip(self, 'jigsaw_prize', giftId) end

function PinTuWindow:OnGetPintuRewardRes(stream)
  local answer = Messages.Read('CS_PacketQuestGetRes', stream)
  self:RequestPintuInfo()
  local task = Helper.CheckServerErrorCode(answer.res) and self:GetPinTuInfoByTaskid(answer.questid)
  if not task then return end
  self.curLightInfo = task
  local isWhole = #self.completeIds + 1 == #self.maskIconArr
  showTip(self, isWhole and 'jigsaw_whole' or 'jigsaw_lit', isWhole and self.rewardId or task.giftid)
end
