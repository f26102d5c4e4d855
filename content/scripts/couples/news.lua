-- Handles the server's messages about couples: love letters, proposals and weddings.

local results = Qm.ret_error_code
local kLetterOnItsWay = 2499

local function tellWindows(...) Raise(MsgHandle.MH_LoversTree, MsgAction.MA_CoupleChange, ...) end

local function ask(kind, news) NoticeMsgMgr.Ins:add(NoticeClassName[kind], news) end

local function looks(couple)
  return table.concat({ couple.couplestatus, couple.ringcode, table.concat(couple.maleitemcode, ' '),
    table.concat(couple.femaleitemcode, ' ') }, '|')
end

function LoversTreeMgr:OnCoupleInfoRes(stream)
  local couple, own = Messages.Read('CS_PacketCoupleInfoRes', stream).coupleinfo, RoleManager.Instance:SelfData()
  if not couple or not own or couple.coupleid ~= own.CoupleID then return end
  local before = self.coupleInfo
  self.coupleInfo = couple
  tellWindows()
  -- Notifies the windows if the couple's ring, clothes or status have changed.
  if before and looks(before) ~= looks(couple) then tellWindows(UITag.Modify) end
  -- Also asks about a proposal that came while the player was offline, or that was not answered before.
  local isNews = not before or before.appmarriagesn ~= couple.appmarriagesn
  local waits = isNews and couple.appmarriagesn ~= 0 and couple.appmarriagesn == self:couplesn()
  if waits and not self.windowisOpen then ask('CS_PacketCoupleMarriageRes', Messages.New 'CS_PacketCoupleMarriageRes') end
end

-- A proposal that is only known from the couple's record has no text: a short notice tells of it.
function LoversTreeMgr:ShowProposal(proposal)
  if proposal.res == results.ERROR_COUPLE_MARRIAGE_NOTICE then return body(LoversTreeMgr, 'ShowProposal')(self, proposal) end
  Qm.UIManager.OpenWindow('ProposedTipWindow', {})
end

-- True while the list of letters is open: a new letter appears there, and no window opens under the finger.
local function readsLetters() return Qm.UIManager.GetWindow 'MyRecvLoveLetter' ~= nil end

-- Drops the letter that was about to be shown, since the list has it, too.
function MyRecvLoveLetter:OnOpen(pars)
  LoversTreeMgr.Ins.currentConfess = nil
  NoticeMsgMgr.Ins:Forget(NoticeClassName.CS_PacketCoupleConfessionRes)
  body(MyRecvLoveLetter, 'OnOpen')(self, pars)
end

function LoversTreeMgr:onConfessionRes(stream)
  local answer = Messages.Read('CS_PacketCoupleConfessionRes', stream)
  if answer.res == results.ERROR_COUPLE_CONFESSION_NOTICE then
    if readsLetters() then return self:SendCoupleConfessListReq() end
    ask('CS_PacketCoupleConfessionRes', answer)
  elseif Helper.CheckServerErrorCode(answer.res) then
    Hint(kLetterOnItsWay)
  end
end

-- Windows note the player's own proposal in the couple's record at once. If it is refused, requests the record
-- again; otherwise notes it again, since an older record may have overwritten it.
function LoversTreeMgr:onCoupleMarriageRes(stream)
  local answer, couple = Messages.Read('CS_PacketCoupleMarriageRes', stream), self.coupleInfo
  local isNews = answer.res == results.ERROR_COUPLE_MARRIAGE_NOTICE
  if not isNews and not Helper.CheckServerErrorCode(answer.res) then return self:SendCoupleInfoReq() end
  if couple then
    couple.appmarriagesn = isNews and self:couplesn() or RoleManager.Instance:UID()
    couple.ringcode = answer.itemcode
  end
  if isNews then ask('CS_PacketCoupleMarriageRes', answer) else tellWindows() end
end

function LoversTreeMgr:onCoupleModifyRes(stream)
  local answer, couple = Messages.Read('CS_PacketCoupleModifyRes', stream), self.coupleInfo
  if Helper.CheckServerErrorCode(answer.res) and couple then
    couple.name, couple.notice, couple.ringcode = answer.name, answer.notice, answer.ring
  end
  tellWindows(UITag.Modify)
end

function LoversTreeMgr:OnCoupleCreateRoomRes(stream)
  local news = Messages.Read('CS_PacketCoupleCreateRoomRes', stream)
  if not news.isopen then return NoticeMsgMgr.Ins:Forget(NoticeClassName.CS_PacketCoupleCreateRoomRes) end
  self:SendCoupleInfoReq()  -- the garden is paid for both, whether the partner comes now or later
  self.garden = news.roomno
  ask('CS_PacketCoupleCreateRoomRes', news)
end

-- Invites the player to the wedding. If the player left during the ceremony, the couple is already married.
function LoversTreeMgr:InviteToWedding()
  local couple, room = self.coupleInfo, Room.CurrentRoom()
  if room and room.RoomInfo.roomno == self.garden then return end
  local isMarried = couple and couple.couplestatus == Qm.COUPLE_STATUS.COUPLE_STATUS_MARRIAGE
  if not isMarried then return body(LoversTreeMgr, 'InviteToWedding')(self) end
  local notices, call = NoticeMsgMgr.Ins, NoticeClassName.CS_PacketCoupleCreateRoomRes
  Box.Ask(Text 'wedding_open', Text 'wedding_goes_on', function()
    notices:Accepted(call)
    RoomFlow.ComeBack(self.garden)
  end, function() notices:Answered(call) end)
end

function LoversTreeMgr:GetRandCoupleName()
  local names = Profile.Choices 'couple_names'
  return names[math.random(#names)]
end

local kRefusal = Qm.NOTE_TYPE.NOTE_TYPE_COUPLE_REFUSE
local function ownNick() return RoleManager.Instance:SelfData().Name end

function LoversTreeMgr:refusedMailTitle() return EmailManager.Ins:GetTitleByTypeAndSenderNickName(kRefusal, ownNick()) end

function LoversTreeMgr:refusedMailContent()
  return (EmailManager.Ins:GetContentByType(kRefusal):gsub('{0}', ownNick))
end

-- A love letter comes as a rose. After so many seconds, or at a tap, it becomes an envelope, which opens likewise.
local kUnfolds = 2.5
local kPlainRose, kPlainLetter, kFineRose, kFineLetter = 170, 171, 172, 173

local function play(effect)
  local node = TopUI.Instance.node:Find 'Rose/Effect'
  local rose = node:GetComponent 'EffectTarget' or node:AddComponent 'EffectTarget'
  rose:setEffectId(effect)
  rose:ShowEffect(kUnfolds)
end

local steps, isEnvelope = 0, false
local function nextStep(self, name)  -- calls method `name` after kUnfolds; a later call cancels this
  steps = steps + 1
  local step = steps
  Game.Instance:StartRoutine(function()
    wait(kUnfolds)
    if step == steps then self[name](self, {}) end
  end)
end

function LoversTreeMgr:BringRose(letter)
  self:SendCoupleConfessListReq()
  if RoleManager.Instance:SelfData().CoupleID ~= 0 then return end  -- the player has a partner by now
  self.currentConfess = letter
  isEnvelope = false
  TopUI.Instance:setRoseCollider(true)
  play(letter.type == 0 and kPlainRose or kFineRose)
  nextStep(self, 'cbEff2')
end

function LoversTreeMgr:onTopRoseClicked()
  if isEnvelope then return self:cbEffOver {} end
  self:cbEff2 {}
  Game.Instance:StartRoutine(function()
    wait()  -- so that the same tap does not open the envelope, too
    TopUI.Instance:setRoseCollider(self.currentConfess ~= nil)
  end)
end

function LoversTreeMgr:cbEff2()
  local letter = self.currentConfess
  if not letter then return TopUI.Instance:setRoseCollider(false) end  -- the list has shown it
  isEnvelope = true
  play(letter.type == 0 and kPlainLetter or kFineLetter)
  nextStep(self, 'cbEffOver')
end

local function waitsForAnswer(self, writer)
  if RoleManager.Instance:SelfData().CoupleID ~= 0 then return false end
  for _, waiting in ipairs(self:coufessInfo()) do
    if waiting.usersn == writer then return true end
  end
end

function LoversTreeMgr:cbEffOver()
  TopUI.Instance:setRoseCollider(false)
  local letter = self.currentConfess
  self.currentConfess = nil
  if not letter then return end
  local notices = NoticeMsgMgr.Ins
  if readsLetters() or not waitsForAnswer(self, letter.sourcesn) then
    return notices:Answered(NoticeClassName.CS_PacketCoupleConfessionRes)
  end
  if not notices:MayAsk() then return end  -- the letter's rose will come again
  Qm.UIManager.OpenWindow('RecvConfessionWindow', { letter.sourcesn, letter.sourcenick, letter.content, letter.type })
end

-- The letter whose sender's page the player looks at: it opens again afterwards.
local lookedUp

function RecvConfessionWindow:OnOpen(pars)
  body(RecvConfessionWindow, 'OnOpen')(self, pars)
  self.letter = pars
end

function LetterWindow:OnInfoClick()
  lookedUp = self.letter
  body(LetterWindow, 'OnInfoClick')(self)
end

function PersonalWindow:OnReturn(button)
  local letter = lookedUp
  if not letter or letter[1] ~= self.m_Data.ID then return body(PersonalWindow, 'OnReturn')(self, button) end
  lookedUp = nil
  body(PersonalWindow, 'OnReturn')(self, button)
  if NoticeMsgMgr.Ins:MayAsk() and waitsForAnswer(LoversTreeMgr.Ins, letter[1]) then
    Qm.UIManager.OpenWindow('RecvConfessionWindow', letter)
  end
end
