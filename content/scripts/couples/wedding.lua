-- The start of a wedding: who plays which part, the count-down, and the effects that the garden adds to the ceremony's
-- plan.

WeddingGarden = {}

local manager, staff = LoversTreeMgr, Qm.WEDDING_STAFF
local kParts = {
  CachePastorData = staff.STAFF_MC, CacheBestMan1Data = staff.STAFF_BESTMAN, CacheBestMan2Data = staff.STAFF_BESTMAN2,
  CacheBestGirl1Data = staff.STAFF_BRIDESMAID, CacheBestGirl2Data = staff.STAFF_BRIDESMAID2,
}
local kMint, kMoss = 14, 8  -- palette rows for the clothes of bridesmaids and best men

-- Dresses a player for a part in the wedding, unless already in a couple's outfit.
local function dress(data, part)
  local worn, helps = data.Avatar[RolePart.One + 1], part ~= staff.STAFF_NONE
  if worn ~= 0 and ItemDataManager.Instance:GetItem(worn).LoverCoat ~= 0 then return end
  local outfit
  if part == staff.STAFF_MC then
    outfit = Wardrobe.CodeOf 'robe'
  elseif data.Gender == Gender.Boy then
    outfit = Wardrobe.CodeOf('tailcoat', helps and kMoss or nil)
  else
    outfit = Wardrobe.CodeOf('gown', helps and kMint or nil)
    if not helps then data.Avatar[IndependentPart.Head + 10 + 1] = Wardrobe.CodeOf 'veil' end
  end
  PutInPlace(data.Avatar, RolePart.One, outfit)
end

function manager:GetWeddingVeil(info)
  local copy = body(manager, 'GetWeddingVeil')(self, info)
  if copy then dress(copy, staff.STAFF_NONE) end
  return copy
end

-- Returns a copy of a player's record, with the current looks.
local function recordOf(slot)
  local known = RoleManager.Instance:GetRoleData(slot.baseinfo.usersn)
  return known and RoleData.CreateFormData(known) or RoleData.GetRoleData(slot)
end

-- Chooses and dresses the ceremony's avatars. False if one of the couple is missing.
local function cast(room)
  local couple = manager.Instance
  for index = 0, 1 do
    local slot = RoomSlots.At(room, index)
    if not slot then return false end
    couple:CacheWeddingVeil(index, couple:GetWeddingVeil(recordOf(slot)))
  end
  for cache, part in pairs(kParts) do
    local helper
    for _, slot in ipairs(room.Players) do
      if slot.slotstate == Qm.SLOT_STATE.STATE_EXIST and slot.staff == part then helper = recordOf(slot) end
    end
    if helper then dress(helper, part) end
    couple[cache](couple, helper)
  end
  return true
end

local kCount, kWorthSeeing = 5, 10  -- seconds: count-down; minimum of the ceremony left to join it
local missed = 0  -- seconds of the ceremony that the player has missed

local function begin(room, since)
  if not room.isStaged or room.iswedding or not cast(room) then return end
  room.iswedding, missed = true, math.max(since - kCount, 0)
  Winnings.PutAside()
  if since < kCount then return Qm.UIManager.OpenWindow('WeddingBeginAnim', {}) end
  Qm.UIManager.CloseAllWindow()
  Qm.UIManager.OpenWindow('WeddingMarchWindow', {})
end

function Room:OnStartWeddingRes(stream)
  if self.iswedding then return end  -- both of the couple have pressed the button
  if not Helper.CheckServerErrorCode(Messages.Read('CS_PacketCoupleStartWeddingRes', stream).res) then return end
  manager.Instance:SendCoupleInfoReq()  -- the couple is married from now on
  begin(self, 0)
end

function WeddingGarden.Length()  -- seconds that a ceremony takes
  local seconds = kCount
  for _, row in ipairs(LocalConfigFile('WeddingPlanning.csv'):GetCfg()) do seconds = seconds + row.time1 end
  return seconds
end

-- Players who enter late or reconnect see the rest of the ceremony with the others.
function WeddingGarden.JoinCeremony(room)
  for _, wedding in ipairs(manager.Instance.weddingRoomInfoList) do
    local host = room:IDSlot(wedding.creatersn)
    local since = Client.Instance:ServerTime() - wedding.startsec
    if (host == 0 or host == 1) and since < WeddingGarden.Length() - kWorthSeeing then return begin(room, since) end
  end
end

-- Continues a ceremony that waited for the couple: both clients had closed, and the second one is back.
function WeddingWaitingWindow:EnterRoomNoticeRes()
  if not self._isExit then WeddingGarden.JoinCeremony(Room.CurrentRoom()) end
end

function WeddingMarchWindow:InitCfg()
  body(WeddingMarchWindow, 'InitCfg')(self)
  for _, chain in ipairs { '_npctalk', '_maleanim', '_femaleanim', '_witnessanim', '_bestmananim', '_bestgirlanim' } do
    local steps, late = { table.unpack(self[chain]) }, missed
    while steps[1] and late >= steps[1].time do late = late - table.remove(steps, 1).time end
    if steps[1] then steps[1].time = steps[1].time - late end
    if chain == '_maleanim' then self.row = #self[chain] - #steps end
    self[chain] = steps
  end
  missed = 0
end

function WeddingMarchWindow:StartWedding()
  local room = Room.CurrentRoom()
  if room then WeddingRoom.EndWalks(room) end
  body(WeddingMarchWindow, 'StartWedding')(self)
end

-- If something else has closed the count-down early, the ceremony can still begin.
function WeddingBeginAnim:OnClose()
  body(WeddingBeginAnim, 'OnClose')(self)
  local room = Room.CurrentRoom()
  if room and not self._total._break then room.iswedding = false end
end

local kTipSeconds = 4

-- Shows the helpers' and the couple's presents after the wedding, or after a round that has begun since. Then
-- tells the couple of its house.
function manager:onWeddingStaffRewardRes(stream)
  local thanks, room = body(manager, 'onWeddingStaffRewardRes'), Room.CurrentRoom()
  local isHost = room and WeddingRoom.IsHost(room)
  Game.Instance:StartRoutine(function()
    while not self:UserIsFree() do wait(1) end
    thanks(self, stream)
    while Qm.UIManager.GetWindow 'CommonRewardWindow' do wait(0.1) end
    if isHost then TopUI.Instance:ShowTip(Text 'wedding_house', kTipSeconds, nil) end
  end)
end

function WeddingGarden.ShowFireworks(shown)
  local scene = SceneManager.Instance:CurrentController()
  local sky = scene and scene.node:Find 'wutai_010/yanhuo'
  if sky then sky:SetActive(shown) end
end

-- The clips of the kiss leave a gap, so each of the couple leans over: how far, and in how many seconds.
local kLeansOver, kLeansFor = 0.02, 1.5
local function leanOver(partner, way)
  if not partner then return end
  local at = partner.node:Position()
  Tween.Move(partner.node, Vector3(at.x + way * kLeansOver, at.y, at.z), kLeansFor, true)
end

-- Plays the camera's shot for the next row of the ceremony's plan, and shows fireworks at the kiss.
function WeddingMarchWindow:MaleAnim(ended)
  local step = self._maleanim[1]
  body(WeddingMarchWindow, 'MaleAnim')(self, ended)
  if not step then return end
  self.row = (self.row or 0) + 1
  local camera, shot = CameraControl.Instance:Animator(), ('wedding_%02d'):format(self.row)
  if camera:HasState(shot) then camera:Play(shot, 0) end
  if not step.content:find 'kiss' then return end
  WeddingGarden.ShowFireworks(true)
  leanOver(self._male, -1)
  leanOver(self._female, 1)
end

function WeddingMarchWindow:WeddingFinish(clean)
  WeddingGarden.ShowFireworks(false)
  body(WeddingMarchWindow, 'WeddingFinish')(self, clean)
end
