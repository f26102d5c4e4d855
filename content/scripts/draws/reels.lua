-- The reels: their prizes and prices, and the request and animation of a spin.

require 'Lua.core.global_config'
require 'Lua.draws.prizes'

GlobalConfig.Add { REELS_GOLD = 300, REELS_DIAMONDS = 10 }  -- price of a spin
GlobalConfig.Tune { REELS_FREE = 1 }                        -- free spins a day on each tab

local kManySpins, kClocksDiffer = 5, 2  -- spins; seconds by which the clocks may differ
local kTabs = {
  { cost = 'REELS_GOLD', icon = 'coin', free = 'GoldTurns' },
  { cost = 'REELS_DIAMONDS', icon = 'gem', free = 'GemTurns' },
}

local function reelsOf(self) return { self.One, self.Two, self.Three } end

local function showPrices(self, free)
  local tab = kTabs[self.TabType]
  VipManager.Ins[tab.free] = free
  self.CostOnce = Helper.GetGlobalConfig(tab.cost)
  self.CostMore = self.CostOnce * math.max(kManySpins - free, 0)
  self.CostLabOnce.text = free > 0 and '' or tostring(self.CostOnce)
  self.SprOnce.node:SetActive(free == 0)
  self:GetChild 'Mask/Background/Cost/Free':SetActive(free > 0)
  self.CostLabMore.text = tostring(self.CostMore)
  self.SprOnce:SetSprite(tab.icon)
  self.SprMore:SetSprite(tab.icon)
  self.LeftFreeTime.text = Text('reels_free', free)
end

local function askInfo(self) AskServer('CS_PacketLotteryInfoReq', { reels = self.TabType }) end

local function onInfo(self, info)
  if info.reels ~= self.TabType or self.m_bIsTurning then return end
  self.Ids = info.lotteryid
  for _, reel in ipairs(reelsOf(self)) do reel:SetIdList(info.lotteryid, 0) end
  showPrices(self, info.freelottery)
end

local function onAnswer(self, answer)
  self.m_bIsTurning = Helper.CheckServerErrorCode(answer.res) and #self.Ids > 0
  if not self.m_bIsTurning then return askInfo(self) end  -- the prices may have changed
  local won = answer.lotteryid[1]
  self.RewardDic = won and { [won] = answer.lotterycnt[1] } or {}
  self.RewardIdArr, self.RewardNumArr, self.IsBagFull = answer.lotteryid, answer.lotterycnt, answer.bagfull
  self.rewardIds = won and { won, won, won } or {}
  self:AddVirtualReward()
  showPrices(self, answer.freelottery)
  self:BeginTurn()
  self.turning, self.untold = reelsOf(self), Prizes.Of(answer)
end

-- Makes up for the lost answer of a spin with the prizes in the server's log. Nil if it lists none.
local function lostAnswer(self, info)
  local things, counts, isBagFull = {}, {}, false
  for _, win in ipairs(info.lotterylog) do
    if win.usersn == RoleManager.Instance:SelfData().ID and win.sec >= self.spunAt and #things < self.LotCount then
      things[#things + 1], counts[#counts + 1] = win.itemcode, win.itemcnt
      isBagFull = isBagFull or not BagDataManager.Instance:CheckHasItem(win.itemcode)
    end
  end
  if #things > 0 then
    return { res = 0, lotteryid = things, lotterycnt = counts, bagfull = isBagFull, freelottery = info.freelottery }
  end
  self.m_bIsTurning = false
  TopUI.Instance:ShowTip(Text 'lottery_in_bag', 2, nil)
end

function LuckyDrawWindow:OnInit()
  self.turning, self.ears = {}, Ears()
  self.ears:Listen('CS_PacketLotteryInfoRes', function(info)
    local tell = self.tellWhatIsWon
    if tell and info.reels == self.TabType then
      self.tellWhatIsWon = nil
      local answer = lostAnswer(self, info)
      if answer then tell(answer) end
    end
    onInfo(self, info)
  end)
  self.spin = AwaitedAnswer('CS_PacketLotteryRes', function(answer) onAnswer(self, answer) end, {
    ears = self.ears,
    findOut = function(tell)
      self.tellWhatIsWon = tell
      askInfo(self)
    end })
  self.ears:Listen(MsgHandle.MH_Reconnect, MsgAction.MA_Refresh, function() askInfo(self) end)
  self.dot = self:GetChild 'Mask/Background/Lottery/Dot'
  self:OnTap('Mask/Background/Lottery', function()
    if not self.m_bIsTurning then Qm.UIManager.OpenWindow('LotteryWindow', {}) end
  end)
end

function LuckyDrawWindow:RewardCallback()
  self.untold = nil
  body(LuckyDrawWindow, 'RewardCallback')(self)
end

function LuckyDrawWindow:OnClose()
  if self.untold then self.untold:Tell() end
  self.untold = nil
end

function LuckyDrawWindow:OnDestroy() self.ears:Stop() end

function LuckyDrawWindow:InitData(tab)
  body(LuckyDrawWindow, 'InitData')(self, tab)
  AskWhileOpen.Once(self.Root, function() askInfo(self) end)
  self:StartUpdate()
end

function LuckyDrawWindow:RequestSpin(spins)
  self.LotCount, self.spunAt = spins, Client.Instance:ServerTime() - kClocksDiffer
  local free = VipManager.Ins[kTabs[self.TabType].free]
  local request = { reels = self.TabType, batch = spins > 1, price = self.CostOnce * math.max(spins - free, 0) }
  if self.spin:Ask('CS_PacketLotteryReq', request) then self.m_bIsTurning = true end
end

for _, name in ipairs { 'OnDragBar', 'OnClickOK', 'OnClickClose' } do
  local tapped = body(LuckyDrawWindow, name)
  LuckyDrawWindow[name] = function(self)
    if self.spin:IsOnItsWay() then return self.spin:Ask 'CS_PacketLotteryReq' end  -- tells the player to wait
    tapped(self)
  end
end

function LuckyDrawWindow:OnUpdate(seconds)
  for i = #self.turning, 1, -1 do
    if not self.turning[i]:Update(seconds) then table.remove(self.turning, i) end
  end
  self.dot:SetActive(RedDotManager.Instance:IsRedDot(Qm.REDPOINT.REDPOINT_LOTTERY))
  -- Undoes a tap on the other tab during a spin.
  local chosen = self.TabType == 1 and self.GoldLucky or self.GemLucky
  if not chosen.value then chosen:SetValue(true) end
  return false
end
