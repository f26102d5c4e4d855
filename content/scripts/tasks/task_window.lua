-- Tasks of the day and of growth, prizes for the day's points, gifts for time online; the way to achievements.

require 'Lua.tasks.tasks'

TaskWindow = class(AskingWindow)

local kTimeOnline = 1  -- id of this activity in requests
local kTabs = {
  Daily = { info = 'CS_PacketQuestInfoRes', take = 'CS_PacketQuestGetReq', key = 'questid' },
  Prizes = { info = 'CS_PacketQuestInfoRes', take = 'CS_PacketPointRewardGetReq', key = 'point', icon = 'menu_present' },
  Growth = { info = 'CS_PacketGrowTaskInfoRes', take = 'CS_PacketGrowTaskGetReq', key = 'taskid' },
  Online = { info = 'CS_PacketActivityInfoRes', take = 'CS_PacketActivityGetReq', key = 'getid', icon = 'menu_check_in' },
}

function TaskWindow:OnInit()
  self.standings, self.tab = {}, 'Daily'
  self.rows = Choices.New(self.window:GetChild 'Page/Task', self.window:GetChild 'Page/List/View/Grid',
    function(row, standing) self:Draw(row, standing) end, function() return false end, function() end)
  self:On('TopLeft/Back', function() Qm.UIManager.ReturnOpenWindow() end)
  self:On('Tabs/Achievements', function() Qm.UIManager.OpenWindow('BadgeFactoryWindow', {}) end)
  for name, tab in pairs(kTabs) do
    self:On('Tabs/' .. name, function()
      self.tab = name
      self:Show(false)
    end)
    self:Listen(tab.info, function(answer) self:Hear(name, Tasks[name](answer, self.hasPlan)) end)
    self:Listen((tab.take:gsub('Req$', 'Res')), function(answer) self:Taken(answer) end)
  end
  self:Listen('CS_PacketIntroPushRes', function() self:Ask() end)
  self:Listen('CS_PacketActivityInfoRes', function(answer) self.hasPlan = answer.buygrow end)
  self:Listen('CS_PacketBuyGrowRes', function(answer)
    self:Ask()
    if Helper.CheckServerErrorCode(answer.res) then Hint 'task_plan_yours' end
  end)
end

function TaskWindow:OnOpen()
  TopUI.Instance:HideAll()
  TopUI.Instance:Show { TopName.Riches, TopName.Tip }
  self:Part('Toggle', 'Tabs/' .. self.tab):SetValue(true)
  self:KeepAsking()
end

function TaskWindow:OnUpdate()
  if AskingWindow.OnUpdate(self) then return true end
  self.window:GetChild('Tabs/Achievements/Dot'):SetActive(RedDotManager.Instance:IsRedDot(Qm.REDPOINT.REDPOINT_ACH))
end

function TaskWindow:Ask()
  self.taking = nil
  AskServer('CS_PacketActivityInfoReq', {}) -- first: the answer tells whether the player has the growth plan
  TaskManager.Instance:RequestQuestInfoList()
  TaskManager.Instance:RequestGrowthTaskInfo()
end

local function rank(standing) return Tasks.CanTake(standing) and 1 or standing.isTaken and 3 or 2 end

function TaskWindow:Hear(name, standings)
  if name == 'Growth' then
    self.offer = not self.hasPlan and Tasks.Offer()
    if self.offer then standings[#standings + 1] = { task = self.offer, done = 0 } end
  end
  table.sort(standings, function(a, b)
    if rank(a) ~= rank(b) then return rank(a) < rank(b) end
    return a.task.id < b.task.id
  end)
  local isKnown = self.standings[name] ~= nil
  self.standings[name] = standings
  self.window:GetChild('Tabs/' .. name .. '/Dot'):SetActive(Tasks.CanTake(standings[1]))
  if name == self.tab then self:Show(isKnown) end
end

function TaskWindow:Show(staysScrolled) self.rows:Show(self.standings[self.tab] or {}, staysScrolled) end

function TaskWindow:Draw(row, standing)
  local task, deed, canTake = standing.task, Deeds[standing.task.deed], Tasks.CanTake(standing)
  row:Part('Sprite', 'icon'):SetSprite(deed and deed[1] or kTabs[self.tab].icon)
  row:Part('Label', 'LabelTitle').text = Text(task.text, task.goal)
  local isOffer = task == self.offer
  row:Find 'Offer':SetActive(isOffer)
  row:Find 'Bar':SetActive(not isOffer)
  if isOffer then
    PriceTag.Show(row:Find 'Offer/Buy/Price', CostType.Diamond, GlobalConfig.values.FUNDS_COST)
    row:Part('Button', 'Offer/Buy'):SetClick(function() self:BuyPlan() end)
  end
  row:Part('Label', 'LabelPrg').text = isOffer and '' or standing.done .. '/' .. task.goal
  row:Part('ProgressBar', 'Bar'):SetValue(standing.done / task.goal)
  row:Part('Label', 'Points').text = task.points > 0 and Text('task_worth', task.points) or ''
  Tasks.ShowThing(row:Find 'Thing', task.item, task.count)
  row:Find 'SpriteFinish':SetActive(standing.isTaken)
  row:Find 'ButtonRecv':SetActive(canTake or not deed and not standing.isTaken)
  row:Find 'ButtonGo':SetActive(deed ~= nil and standing.done < task.goal and not isOffer)
  row:Part('Button', 'ButtonRecv'):SetIsEnabled(canTake)
  row:Part('Button', 'Thing'):SetClick(function() ItemCell.ShowTip(task.item) end)
  row:Part('Button', 'ButtonRecv'):SetClick(function() self:Take(task) end)
  row:Part('Button', 'ButtonGo'):SetClick(function() Helper.OpenTraceWindowById(task.deed, function() end) end)
end

function TaskWindow:BuyPlan()
  local values, own = GlobalConfig.values, RoleManager.Instance:SelfData()
  if own.VIPLevel < values.FUNDS_VIP then return Hint('task_plan_vip', values.FUNDS_VIP) end
  if own.Diamond < values.FUNDS_COST then return Riches.OfferTopUp() end
  Box.Ask(Text 'task_plan', Text('task_plan_ask', values.FUNDS_COST, self.offer.count, self.offer.goal),
    function() AskServerOnce 'CS_PacketBuyGrowReq' end)
end

function TaskWindow:Take(task)
  if self.taking then return end
  local tab = kTabs[self.tab]
  if AskServerOnce(tab.take, { [tab.key] = task.id, id = self.tab == 'Online' and kTimeOnline or nil }) then
    self.taking, self.taken = true, task
  end
end

function TaskWindow:Taken(answer)
  self:Ask()
  if Helper.CheckServerErrorCode(answer.res) and self.taken then Tasks.Celebrate(self.taken.item, self.taken.count) end
end
