-- Fills the records of players from messages.

-- Sets the codes of clothes at the places that the catalogue gives them, and ignores other codes.
local function dress(parts, codes)
  for _, code in ipairs(codes) do
    local item = ItemDataManager.Instance:GetItem(code)
    if item.ID ~= 0 and item.Type == 0 and item.Site >= 0 and item.Site <= 60 then PutInPlace(parts, item.Site, code) end
  end
end

local function clear(parts) for i = 1, #parts do parts[i] = 0 end end

local function dressAs(self, defaults, worn)
  clear(self.Avatar)
  clear(self.DefaultAvatar)
  dress(self.DefaultAvatar, defaults)
  dress(self.Avatar, defaults)
  self.PersonalBoardID, self.glitter = 0, {}
  for _, info in ipairs(worn) do
    if info.inuse then
      if info.effectid ~= 0 then self.glitter[info.itemcode] = info.effectid end
      dress(self.Avatar, { info.itemcode })
      local item = ItemDataManager.Instance:GetItem(info.itemcode)
      if item.Type == Qm.BIGTYPE.BIGTYPE_QICHONG then self.Avatar[item.Site + 1] = info.itemcode end
      if item.SubType == Qm.SMALLTYPE.SMALLTYPE_INTERFACE then self.PersonalBoardID = info.itemcode end
    end
  end
end

local function takeBase(self, base)
  self.ID, self.Name, self.Gender = base.usersn, base.nick, base.gender
  self.Level, self.Exp, self.VIPLevel = base.level, base.exp, base.vip
  self.Gold, self.Diamond = base.gcash, base.mcash
  self.Birth, self.Constell, self.Address, self.Sign = base.birthday, base.costellation, base.location, base.sign
  self.CharmLevel, self.Charm = base.charmlevel, base.charmexp
  self.PopularLevel, self.Popularity = base.popularlevel, base.popularexp
  self.ConsumeLevel, self.ConsumeExp = base.consumelevel, base.consumeexp
  self.Tili, self.TiliNextSec, self.LotteryJiFen = base.tili, base.nexttili, base.lottery
  self.HeadIcon, self.HeadIconUrl, self.HeadIconMd5 = base.icon, base.headurl, base.headmd5
  self.BadgeIdLst = base.badgeid
  self.mbuildrolesec, self.mFansNum, self.mGodNum = base.buildsec, base.myfan_cnt, base.ifan_cnt
  self.mRoomTopCode, self.mRoomTopTime = base.roomtopcode, base.roomtopsec
  self.PetInfo, self.BabyInfo = base.petinfo, base.babyinfo
  self.PetID = base.petinfo and base.petinfo.itemcode or 0
  local couple = base.coupleinfo
  self.couple = couple
  self.CoupleID = couple and couple.coupleid or 0
  self.CoupleStatus = couple and couple.couplestatus or Qm.COUPLE_STATUS.COUPLE_STATUS_SINGLE
end

local function takeSkin(self, code) self:SetDefaultColor(code) end

function RoleData:UpdateUserInfo(pkt)
  takeBase(self, pkt.baseinfo)
  self.GuildInfo, self.PenInfo = pkt.guildinfo, pkt.peninfo
  dressAs(self, pkt.baseinfo.defaultavatar, pkt.iteminfo)
  takeSkin(self, pkt.baseinfo.defaultskin)
end

function RoleData:UpdateSlotUserInfo(pkt)
  takeBase(self, pkt.baseinfo)
  self.GuildInfo = pkt.guildinfo
  self.mTeamIdx, self.mFlyState = pkt.teamidx, pkt.flystate
  self.mDriver, self.mPassengers = pkt.driversn, pkt.passengersn
  dressAs(self, pkt.baseinfo.defaultavatar, pkt.iteminfo)
  takeSkin(self, pkt.baseinfo.defaultskin)
end

function RoleData:UpdateNpcInfo(npc)
  self.ID, self.Name, self.Gender, self.Level = npc.usersn, npc.nick, npc.gender, npc.level
  self.HeadIcon, self.HeadIconUrl, self.HeadIconMd5 = npc.icon, npc.headurl, npc.headmd5
  dressAs(self, npc.defaultavatar, {})
  dress(self.Avatar, npc.itemcode)
end

function RoleData:UpdateUserInfoDetail(pkt)
  self.ID = 0
  if not pkt.baseinfo then return end
  takeBase(self, pkt.baseinfo)
  self.GuildInfo = pkt.guildinfo
  dressAs(self, pkt.baseinfo.defaultavatar, pkt.iteminfo)
  takeSkin(self, pkt.baseinfo.defaultskin)
  self.GiftItemCode, self.GiftItemNum = pkt.itemcode, pkt.itemcnt
end

function RoleData:UpdateUpdateInfo(pkt)
  self.Gold, self.Diamond = pkt.gcash, pkt.mcash
  self.Level, self.Exp, self.VIPLevel = pkt.level, pkt.exp, pkt.viplevel
  self.CharmLevel, self.Charm = pkt.charmlevel, pkt.charmexp
  self.PopularLevel, self.Popularity = pkt.popularlevel, pkt.popularexp
  self.ConsumeLevel, self.ConsumeExp = pkt.consumelevel, pkt.consumeexp
  self.Tili, self.TiliNextSec, self.LotteryJiFen = pkt.tili, pkt.tilinextsec, pkt.lottery
  self.RefuseOrderEmail, self.RefuseLover = not pkt.acceptbill, not pkt.acceptconfess
  self.PartyDanceCoin, self.CoupleLv = pkt.dcash, pkt.closelevel
  self.mRoomTopCode, self.mRoomTopTime = pkt.roomtopcode, pkt.roomtopsec
  if pkt.defaultskin ~= 0 then takeSkin(self, pkt.defaultskin) end
end

function RoleData:UpdateLevelInfo(addexp, newlevel)
  self.Exp, self.Level = self.Exp + addexp, newlevel
end

function RoleData:CurLoginDay()
  if self.mbuildrolesec == 0 then return 0 end
  return (Client.Instance:ServerTime() - self.mbuildrolesec) // 86400 + 1
end

-- Updates the player's own record from other answers.

local function hear(name, take)
  Ears():Listen(name, function(answer)
    local me = RoleManager.Instance:SelfData()
    if me then take(me, answer) end
  end)
end

function HearOfOwnRecord()
  hear('CS_PacketRechargeInfoRes', function(me, answer) me.HasFirstPay = answer.recharge > 0 end)
  hear('CS_PacketCoupleInfoRes', function(me, answer)  -- the partner may have a new name
    if me.couple and answer.coupleinfo and answer.coupleinfo.coupleid == me.couple.coupleid then me.couple = answer.coupleinfo end
  end)
  hear('CS_PacketHideInviteSettingRes', function(me, answer)
    me.RefuseMountInvite, me.RefuseMountRequire = not answer.accept_invite_hide, answer.need_invite_tohide
  end)
  -- Requests the player's record, since an item may have replaced others, or expired. Many changes at once need one
  -- request. Not for rides, which are up to date: the answer would bring back the old ride if the player chooses
  -- another meanwhile.
  local isAsking
  local function ask()
    if isAsking then return end
    isAsking = true
    GameNetHandler.Instance:GetSelfUserInfoReq()
  end
  hear('CS_PacketUserinfoSelfRes', function() isAsking = false end)
  hear('CS_PacketBadgeEquipRes', ask)
  hear('CS_PacketItemEquipRes', function(_, answer)
    local function isOn() return OwnThings.IsOn(ItemDataManager.Instance:GetItem(answer.itemcode)) end
    if answer.res ~= 0 or isOn() ~= answer.inuse then ask() end
  end)
end

-- Copies of records, for avatars in windows. Dressing them does not change the original, and they never fly.

local shown = { 'ID', 'Name', 'Gender', 'Level', 'VIPLevel', 'GuildInfo', 'CoupleID', 'CoupleStatus', 'PetInfo', 'PetID', 'BabyInfo',
                'HeadIcon', 'HeadIconUrl', 'HeadIconMd5', 'mTeamIdx', 'PersonalBoardID' }

local newFormData, newFormGender, newFormID =
  body(RoleData, 'CreateFormData'), body(RoleData, 'CreateFormGender'), body(RoleData, 'CreateFormID')

function RoleData.CreateFormData(data)
  local copy = newFormData(data)
  if not copy then return end
  for _, field in ipairs(shown) do copy[field] = data[field] end
  copy.glitter = data.glitter
  for _, list in ipairs { 'Avatar', 'DefaultAvatar', 'TempAvatar', 'BadgeIdLst' } do
    local own = {}
    for i, value in ipairs(data[list]) do own[i] = value end
    copy[list] = own
  end
  return copy
end

function RoleData.CreateFormGender(gender, avatar)
  local new = newFormGender(gender, avatar)
  new.Gender, new.Avatar = gender, avatar
  return new
end

function RoleData.CreateFormID(id, nickname)
  local new = newFormID(id, nickname)
  new.ID, new.Name = id, nickname
  return new
end
