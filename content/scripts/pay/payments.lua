-- Tells the player how a payment proceeds, and sends the platform's reports around the sign-in.

Payments = {}

local function tip(text) TopUI.Instance:ShowTip(Text(text), 1.5, nil) end

local kPaid, kCancelled = '0', '2'

function rechargehelper:RechargeCallBack(reply)
  body(rechargehelper, 'RechargeCallBack')(self, reply)
  tip(reply.res == kPaid and 'pay_on_its_way' or reply.res == kCancelled and 'pay_cancelled' or 'pay_failed')
end

-- The total of payments in the last answer. If it has grown, a payment has been credited.
local lastTotal

local function watchTotal(answer)
  local before = lastTotal
  lastTotal = answer.recharge
  if not before or lastTotal <= before then return end
  tip 'pay_arrived'
  local shop = Qm.UIManager.GetWindow 'RechargeWindow'
  if before == 0 and shop and shop:IsOpen() then Qm.UIManager.OpenWindow('FirstPaySurprise', {}) end
end

local function isServerListed() return ClientConfigs.Instance.serverList[Settings.GetInt('SERVERID', 0)] ~= nil end

local function report()
  if not RoleManager.Instance:SelfData() then return end
  if not AliCollection.onlinerole then
    AliCollection.createRole()
    ExcuNativeInterface.ExcuNative(ReportData.EnterServer(), nil)
  end
  if lastTotal then return end
  AskServer 'CS_PacketRechargeInfoReq'
  if not isServerListed() then GameNetHandler.Instance:GsListReq() end  -- guests skip the server list, but orders need it
end

function Payments.Begin()
  AliCollection.appActivation()
  AliCollection.appStartup()
  Vips.Begin()
  SevenBatMgr.Instance:AppReset {}  -- from now on, matches credits to the paid orders
  local ears = Ears()
  ears:Listen('CS_PacketRechargeInfoRes', watchTotal)
  ears:Listen('CS_PacketLoginLoginRes', function(answer) if answer.res == 0 then AliCollection.firstOpenLogin() end end)
  ears:Listen('CS_PacketUserinfoSelfRes', report)
  ears:Listen(MsgHandle.MH_RoleInfo, MsgAction.MA_Refresh, function()
    if isServerListed() then AliCollection.levelUpTo() end
  end)
  ears:Listen(MsgHandle.MH_RESET, MsgAction.MA_RESET, function()
    lastTotal, Vips.total, AliCollection.prelv = nil, 0, -1
  end)
end
