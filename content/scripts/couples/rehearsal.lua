-- The rehearsal of a wedding in the garden. Only the player who starts it sees it, and the partner may be absent.

require 'Lua.couples.wedding'

-- The steps of the ceremony: the seconds before each, and the window's method.
local kSteps = {
  { 5, 'OnTemp' }, { 9, 'OnNPCTalkFinish' }, { 5, 'OnNPCTalkFinish' }, { 5, 'OnNPCTalkFinish' }, { 5, 'OnNPCTalkFinish' },
  { 5, 'OnNPCTalkFinish' }, { 0, 'OnTemp' }, { 6, 'OnNPCTalkFinish' }, { 5, 'OnTemp' }, { 6, 'OnNPCTalkFinish' },
}
local kMusic = 'Sound/2024.mp3'

function WeddingGarden.Rehearse()
  local own, place = RoleManager.Instance:UID(), Room.CurrentRoom():SelfSlot()
  local partner = LoversTreeMgr.Instance:couplesn()
  Qm.UIManager.OpenWindow('WeddingWindow', place == 0 and { own, partner } or { partner, own })
end

function WeddingWindow:OnOpen(pars)
  body(WeddingWindow, 'OnOpen')(self, pars)
  self.m_Controller:GetComponent 'Stick'.mRole = Room.CurrentRoom():GetMyRole()
end

function WeddingWindow:UpdateMemberList()
  local room, present = Room.CurrentRoom(), {}
  for index = 0, #room.Players - 1 do table.insert(present, RoomSlots.At(room, index)) end
  FillRows(self.m_MemberInfo, present, function(entry, slot) entry:Part('Label', 'Name').text = slot.baseinfo.nick end,
    self.mGrid.node)
  body(WeddingWindow, 'UpdateMemberList')(self)
end

function WeddingWindow:OnWeddingStart()
  SoundController.Instance:MusicAudioAccompany().clip = Common.ResourceLoader.Load(kMusic, 'AudioClip')
  self:StartWedding()
  TopUI.Instance:HideAll()
  self.Root:GetComponent('Panel'):StartRoutine(function()
    for _, step in ipairs(kSteps) do
      if step[1] > 0 then wait(step[1]) end
      self[step[2]](self, 0)
    end
    TopUI.Instance:Show { TopName.Riches }
  end)
end

function WeddingWindow:OnInvite() Qm.UIManager.OpenWindow('RoomInviteWindow', {}) end
function WeddingWindow:invitePlayers(players) GameNetHandler.Instance:InviteReq(players) end
function WeddingWindow:LeaveCallBack(yes) if yes then Qm.UIManager.ReturnOpenWindow() end end

-- Replaces the couple's avatars, which the rehearsal has moved and given other clips.
function WeddingWindow:OnClose()
  WeddingGarden.ShowFireworks(false)
  body(WeddingWindow, 'OnClose')(self)
  local room = Room.CurrentRoom()
  if not room or not room.isStaged or not self.m_Male and not self.m_Female then return end
  for index = 0, 1 do room:TryRemoveRole(index) end
  room:UpdateRoles()
end
