-- The VIP levels and their gifts, for client and server, and what the client keeps of the player's payments.

require 'Lua.core.global_config'
require 'Lua.items.things'
require 'Lua.core.result_codes'
require 'Lua.core.texts'
require 'Lua.texts.pay_en'

-- In requests, `firstPay` and `daily` replace a VIP level: these gifts have none. `total` is what the player has paid.
Vips = { firstPay = 0, daily = -1, total = 0 }

local kGiftIsYours = 9181
local kGold, kHearts, kRose, kCake, kForEver = 700001, 700005, 25001, 25008, -1
local kWooden, kSilver, kGolden, kDoublePoints = 27101, 27102, 27103, 100000
local kCoral = 1  -- a row of the palette
local kScooter, kFlyingDrum, kThrone, wear = 23001, 23002, 23101, Wardrobe.CodeOf

-- By VIP level: the total of payments from which it begins, in tenths of the price unit, and its gift.
local levels = {
  { 60, { wear 'star_glasses', 7 }, { kWooden, 1 }, { kRose, 10 }, { kGold, 1000 } },
  { 300, { wear 'headphones', 30 }, { kWooden, 2 }, { kDoublePoints, 3 }, { kGold, 2000 } },
  { 1000, { wear 'cape', 30 }, { kSilver, 1 }, { kCake, 2 }, { kGold, 4000 } },
  { 2000, { wear 'butterfly_wings', 30 }, { kSilver, 2 }, { kDoublePoints, 5 }, { kGold, 6000 } },
  { 5000, { kScooter, kForEver }, { kSilver, 3 }, { kCake, 5 }, { kGold, 10000 } },
  { 10000, { wear 'top_hat', kForEver }, { kGolden, 1 }, { kDoublePoints, 10 }, { kGold, 15000 } },
  { 20000, { wear 'stage_suit', kForEver }, { kGolden, 2 }, { kCake, 10 }, { kGold, 20000 } },
  { 30000, { wear 'crown', kForEver }, { kGolden, 3 }, { kDoublePoints, 20 }, { kGold, 30000 } },
  { 50000, { kFlyingDrum, kForEver }, { kGolden, 5 }, { kCake, 20 }, { kGold, 50000 } },
  { 100000, { kThrone, kForEver }, { kGolden, 10 }, { kDoublePoints, 50 }, { kGold, 99999 } },
}
local firstPay = { { kGold, 5000 }, { kHearts, 10 }, { kRose, 20 }, { kSilver, 1 }, { wear('feather_wings', kCoral), 30 } }

local kFirstGift, kFirstPresent = 28300, 28320
local values = { VIP_LEVELS = #levels, MONTH1_PER_DAY_DIAMOND = 30, MONTH2_PER_DAY_DIAMOND = 80 }

local function box(code, name, quality, things)
  local codes, counts = {}, {}
  for i, thing in ipairs(things) do codes[i], counts[i] = thing[1], thing[2] end
  Goods.Add { ID = code, Type = Qm.BIGTYPE.BIGTYPE_BOX, Name = Text(name), Avatar = 'present_coral', Quality = quality,
              Tip = Text 'pay_gift_tip', SubItems = codes, SubItemNums = counts }
  return code
end

local function goldOfPresent(level) return 200 * level end

values.VIP_GIFT_0 = box(kFirstGift, 'first_pay_title', 3, firstPay)
for level, row in ipairs(levels) do
  values['VIP_EXP_' .. level] = row[1]
  values['VIP_GIFT_' .. level] = box(kFirstGift + level, 'vip_gift', 4, { table.unpack(row, 2) })
  values['VIP_PRESENT_' .. level] =
    box(kFirstPresent + level, 'vip_present', 2, { { kGold, goldOfPresent(level) }, { kHearts, 1 + level }, { kRose, 1 + level } })
end
GlobalConfig.AddTold(values)

function VipManager:GetNextVipLvExp(level) return GlobalConfig.values['VIP_EXP_' .. level] or 0 end
function Helper.GetVipWelfareReward(vipLv) return values['VIP_PRESENT_' .. vipLv] or 0, 1 end

local function fillManagers()
  local vip = VipManager.Ins
  for level, row in ipairs(levels) do
    vip:AddVipExp(VipExp { m_iExp = row[1], m_iVipGrade = level })
    vip:AddVipReward(VipReward { rewardId = kFirstGift + level, rewardNum = 1 })
    vip:AddVipDesc(VipDesc { m_strVipTitle = Text('vip_level', level),
                             m_strVipDesc = Text('vip_privilege_list', goldOfPresent(level), 1 + level) })
  end
  for _, thing in ipairs(firstPay) do PayManager.Ins:AddFirstPayReward(FirstPayReward { m_iId = thing[1], m_iNum = thing[2] }) end
end

function VipManager:ReqeustVipReward()
  AskServerOnce('CS_PacketVipOnceRewardGetReq', { viplevel = Vips.daily })
end

function VipWelfare:OnGotReward() VipManager.Ins:ReqeustVipReward() end

function Vips.IsFirstGiftDue() return Vips.total > 0 and not VipManager.Ins:HasGotCurVipLvReward(Vips.firstPay) end

local function takeInfo(answer)
  local vip = VipManager.Ins
  Vips.total, vip.RewardGotStatus, vip.HasGotVipDailyReward = answer.recharge, {}, false
  for _, level in ipairs(answer.gotvipreward) do
    if level == Vips.daily then vip.HasGotVipDailyReward = true else vip:SetVipRewardStatus(level) end
  end
end

local function takeGift(answer)
  if answer.viplevel ~= Vips.daily then
    if answer.res == 0 then VipManager.Ins:SetVipRewardStatus(answer.viplevel) end
    return
  end
  if answer.res ~= 0 and VipManager.Ins.HasGotVipDailyReward then return end  -- a second tap
  if not Helper.CheckServerErrorCode(answer.res) then return end
  VipManager.Ins.HasGotVipDailyReward = true
  local window = Qm.UIManager.GetWindow 'VipWelfare'
  if window and window:IsOpen() then Qm.UIManager.ReturnOpenWindow() end
  Hint(kGiftIsYours)
end

function Vips.Begin()
  fillManagers()
  local ears = Ears()
  ears:Listen('CS_PacketRechargeInfoRes', takeInfo)
  ears:Listen('CS_PacketVipOnceRewardGetRes', takeGift)
end
