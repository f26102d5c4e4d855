-- What happens between two players, as the client hears it.

local results = Qm.ret_error_code
local kLetterOnItsWay = 2499

local function tellWindows(...) Raise(MsgHandle.MH_LoversTree, MsgAction.MA_CoupleChange, ...) end

-- At once, or when the round is over.
local function show(self, step, kind, news)
  if self:CanBeAsked() then self[step](self, news) else NoticeMsgMgr.Ins:add(NoticeClassName[kind], news) end
end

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
  -- They wear other things, the ring among them, and may do more, since it was last told.
  if before and looks(before) ~= looks(couple) then tellWindows(UITag.Modify) end
  -- The question may have come before the player left, or while his line was down.
  local isNews = not before or before.appmarriagesn ~= couple.appmarriagesn
  local waits = isNews and couple.appmarriagesn ~= 0 and couple.appmarriagesn == self:couplesn()
  if waits and self:UserIsFree() and not self.windowisOpen then Qm.UIManager.OpenWindow('ProposedTipWindow', {}) end
end

-- Then a new one appears among the others: the same buttons for somebody else's letter must not come up under the finger.
local function readsLetters() return Qm.UIManager.GetWindow 'MyRecvLoveLetter' ~= nil end

function LoversTreeMgr:onConfessionRes(stream)
  local answer = Messages.Read('CS_PacketCoupleConfessionRes', stream)
  if answer.res == results.ERROR_COUPLE_CONFESSION_NOTICE then
    if readsLetters() then return self:SendCoupleConfessListReq() end
    show(self, 'BringRose', 'CS_PacketCoupleConfessionRes', answer)
  elseif Helper.CheckServerErrorCode(answer.res) then
    Hint(kLetterOnItsWay)
  end
end

-- A refused proposal has left marks in the record.
function LoversTreeMgr:onCoupleMarriageRes(stream)
  local answer, couple = Messages.Read('CS_PacketCoupleMarriageRes', stream), self.coupleInfo
  if answer.res == results.ERROR_COUPLE_MARRIAGE_NOTICE then
    if couple then couple.appmarriagesn, couple.ringcode = self:couplesn(), answer.itemcode end
    show(self, 'ShowProposal', 'CS_PacketCoupleMarriageRes', answer)
  elseif not Helper.CheckServerErrorCode(answer.res) then
    self:SendCoupleInfoReq()
  end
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
  if not news.isopen then return end
  self:SendCoupleInfoReq()  -- the garden is paid for both, whether he comes now or later
  show(self, 'InviteToWedding', 'CS_PacketCoupleCreateRoomRes', news)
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

-- Those that waited are shown when the player is free again, one after the other; an invitation to a room waits until he has
-- left his own.
local function nextOf(notices)
  for _, kind in ipairs(notices:NoticeMsgDic()) do
    if kind ~= NoticeClassName.CS_PacketInviteRes then return kind end
  end
end

local waits = false
function NoticeMsgMgr:add(kind, notice)
  body(NoticeMsgMgr, 'add')(self, kind, notice)
  if waits or kind == NoticeClassName.CS_PacketInviteRes then return end
  waits = true
  Game.Instance:StartRoutine(function()
    repeat
      wait(1)
      if LoversTreeMgr.Ins:CanBeAsked() and nextOf(self) then self:ExcuteMsg(nextOf(self)) end
    until not nextOf(self)
    waits = false
  end)
end

-- A rose comes with a love letter: it becomes an envelope by itself, or sooner under a finger, and that opens likewise.
local kUnfolds = 2.5
local kPlainRose, kPlainLetter, kFineRose, kFineLetter = 170, 171, 172, 173

local function play(effect)
  local node = TopUI.Instance.node:Find 'Rose/Effect'
  local rose = node:GetComponent 'EffectTarget' or node:AddComponent 'EffectTarget'
  rose:setEffectId(effect)
  rose:ShowEffect(kUnfolds)
end

local steps, isEnvelope = 0, false
local function nextStep(self, name)  -- of several, only the last is taken
  steps = steps + 1
  local step = steps
  Game.Instance:StartRoutine(function()
    wait(kUnfolds)
    if step == steps then self[name](self, {}) end
  end)
end

function LoversTreeMgr:BringRose(letter)
  self:SendCoupleConfessListReq()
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
    wait()  -- a rose takes one tap; its envelope takes the next
    TopUI.Instance:setRoseCollider(self.currentConfess ~= nil)
  end)
end

function LoversTreeMgr:cbEff2()
  local letter = self.currentConfess
  if not letter then return end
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
  if not letter or readsLetters() or not waitsForAnswer(self, letter.sourcesn) then return end
  if not self:CanBeAsked() then return NoticeMsgMgr.Ins:add(NoticeClassName.CS_PacketCoupleConfessionRes, letter) end
  Qm.UIManager.OpenWindow('RecvConfessionWindow', { letter.sourcesn, letter.sourcenick, letter.content, letter.type })
end

-- Whoever looks first who it is, comes back from that page to the letter.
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
  local letter, couples = lookedUp, LoversTreeMgr.Ins
  if not letter or letter[1] ~= self.m_Data.ID then return body(PersonalWindow, 'OnReturn')(self, button) end
  lookedUp = nil
  body(PersonalWindow, 'OnReturn')(self, button)
  if couples:CanBeAsked() and waitsForAnswer(couples, letter[1]) then
    Qm.UIManager.OpenWindow('RecvConfessionWindow', letter)
  end
end
