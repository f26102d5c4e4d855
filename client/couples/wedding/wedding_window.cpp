/*
 * Runs a couple's wedding rehearsal: a waiting panel with member list and buttons, then a ceremony
 * of spoken lines, avatar clips and camera shots. OnOpen reads the two ids and looks up the nodes
 * that the other methods use, so it must come first. StartWedding places the avatars and resets
 * m_WeddingStep. OnNPCTalkFinish then advances that counter line by line, while OnTemp only reads
 * it to choose the matching action. OnClose gives back the music and camera that StartWedding took
 * over.
 */
#include "client/couples/wedding/wedding_window.hpp"

#include "client/core/path_manager.hpp"
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/world/scene/camera_control.hpp"
#include "client/world/scene/scene_controller.hpp"
#include "client/world/scene/scene_manager.hpp"
#include "client/world/sound/sound_controller.hpp"

CLASS(WeddingWindow, UIWindow);
FIELDS(WeddingWindow, m_Waiting, m_BottonRight, m_Board, m_Controller, m_MemberInfo, m_Wedding, m_NPC, mGrid,
       m_MaleID, m_FemaleID, m_LabelText, m_WeddingStep, m_Male, m_Female);

namespace {

constexpr int kWelcome = 241, kSpeaker = 242, kVow = 243, kRings = 244, kMarried = 245, kLeave = 269;
constexpr float kCrossFade = 0.2f;

// True for either partner. Guests get false, which keeps OnMemberSwitch from showing them the
// controller.
bool IsOwnWedding(const WeddingWindow& window) {
  const auto me = static_cast<unsigned>(RoleManager::Instance().UID());
  return me == window.m_MaleID || me == window.m_FemaleID;
}

// Returns the player's name; for an unknown player, the partner's.
std::string NameOf(unsigned id) {
  auto known = RoleManager::Instance().GetRoleData(static_cast<int>(id));
  return known ? known->Name : LoversTreeMgr::Ins().couplename();
}

}  // namespace

void WeddingWindow::OnOpen(Args pars) {
  SCRIPTED(WeddingWindow, OnOpen, pars);
  m_MaleID = pars.Get<unsigned>(0);
  m_FemaleID = pars.Get<unsigned>(1);
  m_Waiting = GetChild("Panel/Waiting");
  m_BottonRight = GetChild("Panel/Waiting/BottonRight");
  m_Board = GetChild("Panel/Waiting/TopLeft/Information/Board");
  m_Controller = GetChild("Panel/Waiting/Left/Controller");
  mGrid = GetChildComponent<Grid>("Panel/Waiting/TopLeft/Information/Board/RoomMember/DragablePanel/Grid");
  m_MemberInfo =
      PrefabManager::Load(PathManager::Instance().GetUIPrefabPath("Element/RoomMemberInfo"), m_Board.get());
  m_MemberInfo->SetActive(false);
  m_Wedding = GetChild("Panel/Wedding");
  m_NPC = GetChild("Panel/Wedding/NPC");
  m_LabelText = GetChildComponent<Label>("Panel/Wedding/NPC/Label");
  OnTap("Panel/Waiting/TopLeft/Return", {this, &WeddingWindow::OnReturn});
  OnTap("Panel/Waiting/TopLeft/Information/Button", {this, &WeddingWindow::OnMemberSwitch});
  OnTap("Panel/Waiting/BottonRight/Background/Buttons/Begin", {this, &WeddingWindow::OnWeddingStart});
  OnTap("Panel/Waiting/BottonRight/Background/Buttons/Invite", {this, &WeddingWindow::OnInvite});
  TopUI::Instance().Show({TopName::Riches});
  // Comes last, since UpdateUI reads m_Board and may reposition mGrid, both looked up above.
  UpdateUI();
}

void WeddingWindow::OnClose() {
  SCRIPTED(WeddingWindow, OnClose);
  stage.RestoreMusicAndCamera();
  UIWindow::OnClose();
}

void WeddingWindow::UpdateUI() {
  SCRIPTED(WeddingWindow, UpdateUI);
  // A closed board is skipped; OnMemberSwitch refreshes the list when it opens the board.
  if (Root && m_Board->IsActive()) UpdateMemberList();
}

// Scripts fill the list.
void WeddingWindow::UpdateMemberList() {
  SCRIPTED(WeddingWindow, UpdateMemberList);
  mGrid->Reposition();
}

void WeddingWindow::ShowController() {
  SCRIPTED(WeddingWindow, ShowController);
  if (!m_Board->IsActive()) m_Controller->SetActive(true);
}

void WeddingWindow::OnMemberSwitch(Node* button) {
  SCRIPTED(WeddingWindow, OnMemberSwitch, button);
  // The flag is read again after the flip: an opened board refreshes its list, a closed one gives
  // the controller back to the couple.
  m_Board->SetActive(!m_Board->Active());
  if (m_Board->Active())
    UpdateMemberList();
  else if (IsOwnWedding(*this))
    m_Controller->SetActive(true);
}

void WeddingWindow::OnReturn(Node* button) {
  SCRIPTED(WeddingWindow, OnReturn, button);
  Box::Ask("wedding_open", kLeave, {this, &WeddingWindow::LeaveCallBack}, {"leave"});
}

void WeddingWindow::LeaveCallBack(bool yes) { SCRIPTED(WeddingWindow, LeaveCallBack, yes); }
void WeddingWindow::OnWeddingStart(Node* button) { SCRIPTED(WeddingWindow, OnWeddingStart, button); }
void WeddingWindow::OnInvite(Node* button) { SCRIPTED(WeddingWindow, OnInvite, button); }
void WeddingWindow::invitePlayers(std::vector<int> players) {
  SCRIPTED(WeddingWindow, invitePlayers, players);
}

// The steps of the rehearsal

void WeddingWindow::StartWedding() {
  SCRIPTED(WeddingWindow, StartWedding);
  if (!Root) return;
  SoundController::Instance->MusicAudioAccompany()->Play();
  SoundController::Instance->StopBackground();
  // Puts an avatar at the origin with the wedding motions. Returns null if the player has no
  // avatar here, and Play then skips that partner.
  auto take = [](unsigned id) {
    Role* role = RoleManager::Instance().GetRole(static_cast<int>(id));
    if (!role) return role;
    role->SetPosition(Vector3(0));
    role->node->SetLocalAngles(Vector3(0));
    role->Controller()->SetAnimatorController(
        Assets::Load<AnimationController>("Motion/Role/Common/wedding.controller"));
    return role;
  };
  m_Male = take(m_MaleID);
  m_Female = take(m_FemaleID);
  // Follows the change of controller, so that the first pose is played with the wedding motions.
  Play(0);
  stage.PlayCameraShots("Motion/Role/Common/wedding_cam.controller");
  GetChild("Panel/Waiting/Left/Information")->SetActive(false);
  m_Controller->SetActive(false);
  m_Waiting->SetActive(false);
  m_Wedding->SetActive(true);
  // The welcome below is shown directly and not counted, so the first OnNPCTalkFinish still finds
  // step 0.
  m_WeddingStep = 0;
  ShowLine(kWelcome, m_MaleID, m_FemaleID);
}

void WeddingWindow::Play(int clip) {
  // The clip number gets two digits, and the prefix picks the partner: clip 3 is m_jiehun_daiji03
  // for m_Male and w_jiehun_daiji03 for m_Female.
  const auto name = Format("_jiehun_daiji{0:00}", clip);
  if (m_Male) m_Male->PlayAnimation("m" + name, kCrossFade, 0, 1, false);
  if (m_Female) m_Female->PlayAnimation("w" + name, kCrossFade, 0, 1, false);
}

void WeddingWindow::ShowLine(int text, unsigned first, unsigned second) {
  m_LabelText->SetText(Format(Helper::GetLanguage(text), NameOf(first), NameOf(second)));
}

void WeddingWindow::OnNPCTalkFinish(int unread) {
  SCRIPTED(WeddingWindow, OnNPCTalkFinish, unread);
  auto say = [this](int text) { m_LabelText->SetText(Helper::GetLanguage(text)); };
  // The switch takes the old value and leaves the next one for OnTemp. The call that finds 4 shows
  // its line and leaves 5, so OnTemp then runs its case 5. Past 6 no case matches, and nothing
  // more is shown.
  switch (m_WeddingStep++) {
    case 0:
      m_NPC->SetActive(true);
      return say(kSpeaker);
    case 1:
      // The same id goes in twice, so both places in the text get the name of the partner who is
      // speaking.
      return ShowLine(kVow, m_MaleID, m_MaleID);
    case 2:
      return ShowLine(kVow, m_FemaleID, m_FemaleID);
    case 3:
      return say(kRings);
    case 4:
      return say(kMarried);  // brief: the rings follow
    case 5:
      // OnTemp hid the speaker for the action at step 5; the next line needs it back.
      m_NPC->SetActive(true);
      return ShowLine(kMarried, m_MaleID, m_FemaleID);
    case 6:
      m_Waiting->SetActive(true);
      // The buttons Begin and Invite sit under this node, so the waiting panel returns without
      // them.
      m_BottonRight->SetActive(false);
      m_Wedding->SetActive(false);
  }
}

void WeddingWindow::OnTemp(int unread) {
  SCRIPTED(WeddingWindow, OnTemp, unread);
  switch (m_WeddingStep) {
    case 0:
      // The speaker makes way for the action; case 0 of OnNPCTalkFinish brings it back.
      m_NPC->SetActive(false);
      Play(1);
      CameraControl::Instance->Animator()->Play("wedding_cam");
      break;
    case 5:
      m_NPC->SetActive(false);
      Play(3);
      break;
    case 6:
      m_NPC->SetActive(false);
      Play(4);
      const auto scene = SceneManager::Instance().CurrentController();
      // A missing scene controller or a scene without this node just goes without fireworks.
      if (Node* fireworks = scene ? scene->node->Find("wutai_010/yanhuo") : nullptr)
        fireworks->SetActive(true);
  }
}
