// The match's buttons, players who come and go, and leaving a match.
#include "client/chat/horns/super_horn.hpp"
#include "client/core/helper.hpp"
#include "client/core/texts.hpp"
#include "client/game/rhythm/dance_controller.hpp"
#include "client/game/rhythm/dance_game.hpp"
#include "client/model/guide/guide_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/model/tutorial/dance_movie_mgr.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/overlay/trotting_horse_lamp.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/avatar/dance_animator.hpp"
#include "client/world/scene/avatar_cameras.hpp"
#include "client/world/scene/camera_control.hpp"
#include "client/world/scene/scene_controller.hpp"
#include "client/world/scene/scene_manager.hpp"
#include "client/world/sound/sound_controller.hpp"

using Qm::UIManager;

namespace {

constexpr int kHasLeft = 4117;
constexpr float kTipSeconds = 2;
// Seconds for which the expression buttons stay disabled after a press.
constexpr double kExpressionRest = 2;

void ShowScenery(bool visible) {
  // Does nothing while there is no current scene controller.
  if (const auto scene = SceneManager::Instance().CurrentController()) scene->SetSceneVisible(visible);
}

void ShowWatcherCount(Label& label) {
  if (auto& room = Room::CurrentRoom()) label.SetText(std::to_string(room->GetWatchPlayerCount()));
}

}  // namespace

// The four expression buttons are read with at(), so a list with fewer entries throws here instead
// of failing at a later click.
void DanceGame::ConnectControls() {
  m_Back->SetClick({this, &DanceGame::OnBack});
  _replayBack->SetClick({this, &DanceGame::OnBack});
  m_HideScene->SetChange({this, &DanceGame::OnSwitchHideScene});
  m_FixCamera->SetChange({this, &DanceGame::OnSwitchFixCamera});
  m_btnExpresssions.at(0)->SetClick({this, &DanceGame::OnBtnExpressions1});
  m_btnExpresssions.at(1)->SetClick({this, &DanceGame::OnBtnExpressions2});
  m_btnExpresssions.at(2)->SetClick({this, &DanceGame::OnBtnExpressions3});
  m_btnExpresssions.at(3)->SetClick({this, &DanceGame::OnBtnExpressions4});
}

// Players

void DanceGame::ListenToRoom() {
  SCRIPTED(DanceGame, ListenToRoom);
  // Drops earlier registrations first, so that calling this again doesn't make a handler run twice
  // for one message.
  StopListening();
  Listen(MH_Room, MA_LeaveRoom, {this, &DanceGame::OnRoleLeaveRoom});
  Listen(MH_Room, MA_EnterRoom, {this, &DanceGame::OnRoleEnterRoom});
  Listen(MH_RESET, MA_RESET, {this, &DanceGame::AppReset});
}

void DanceGame::OnRoleLeaveRoom(Args pars) {
  SCRIPTED(DanceGame, OnRoleLeaveRoom, pars);
  // The first argument is the id of whoever left. Someone who isn't among the dancers, such as a
  // watcher, changes only the count below. A dancer's entry stays in m_RoleDatas and is just
  // flagged as offline, and the tip appears only once the match has started.
  if (const auto dancer = m_RoleDatas.find(pars.Get<int>(0)); dancer != m_RoleDatas.end()) {
    m_RoleOffline[dancer->first] = true;
    if (m_IsStart)
      TopUI::Instance().ShowTip(dancer->second->Name + Helper::GetLanguage(kHasLeft), kTipSeconds);
  }
  ShowWatcherCount(*m_labWatchCount);
}

// Besides updating the watcher count, this decides which of the two back buttons is visible:
// _replayBack in a playback, m_Back in a live match.
void DanceGame::OnRoleEnterRoom(Args pars) {
  SCRIPTED(DanceGame, OnRoleEnterRoom, pars);
  if (m_IsTestGame) return;
  const bool playback = GameRecordManager::Instance().IsReplay();
  m_ArrowGrid->node->Parent()->SetActive(!playback);
  if (playback) {
    // A playback that belongs to a lesson, or one shown during a forced guide, offers no way back,
    // so the learner has to see it through.
    const bool taught = (DanceMovieMgr::Instance().IsGuide && DanceMovieMgr::Instance().IsPlaying) ||
                        GuideManager::Instance().IsForceGuiding();
    m_labWatchCount->node->SetActive(false);
    _replayBack->node->SetActive(!taught);
    return;
  }
  ShowWatcherCount(*m_labWatchCount);
  m_Back->node->SetActive(!Dances() || m_isGuide);  // for dancers only in lessons, which may wait for ever
  // Follows the visibility change above, so that the layout is made with the button's new state.
  m_ArrowGrid->Reposition();
  _replayBack->node->SetActive(false);
}

// Expressions and switches

void DanceGame::OnBtnExpressions1() {
  SCRIPTED(DanceGame, OnBtnExpressions1);
  OnBtnExpression(1);
}
void DanceGame::OnBtnExpressions2() {
  SCRIPTED(DanceGame, OnBtnExpressions2);
  OnBtnExpression(2);
}
void DanceGame::OnBtnExpressions3() {
  SCRIPTED(DanceGame, OnBtnExpressions3);
  OnBtnExpression(3);
}
void DanceGame::OnBtnExpressions4() {
  SCRIPTED(DanceGame, OnBtnExpressions4);
  OnBtnExpression(4);
}

// Sends the expression and shows it locally in the same step, under the player's own id. Watchers
// and playbacks send nothing, yet their buttons rest as well.
void DanceGame::OnBtnExpression(int expression) {
  SCRIPTED(DanceGame, OnBtnExpression, expression);
  if (IsLive() && Room::CurrentRoom() && Dances()) {
    Room::SendGameExpression(expression);
    OnExpression(RoleManager::Instance().UID(), expression);
  }
  for (auto& button : m_btnExpresssions) button->SetIsEnabled(false);
  // Removes a pending call first, so the rest is counted from the latest press and an older timer
  // can't end it early.
  CancelCalls("EnableExpression");
  CallLater("EnableExpression", kExpressionRest);
}

void DanceGame::EnableExpression() {
  SCRIPTED(DanceGame, EnableExpression);
  for (auto& button : m_btnExpresssions) button->SetIsEnabled(true);
}

void DanceGame::OnSwitchHideScene() {
  SCRIPTED(DanceGame, OnSwitchHideScene);
  // During show time the switch leaves the scenery alone. A switch that is on means hidden, hence
  // the negation.
  if (!inShowTime) ShowScenery(!m_HideScene->Value());
}

void DanceGame::OnSwitchFixCamera() {
  SCRIPTED(DanceGame, OnSwitchFixCamera);
  // Before the start the camera can't be fixed, so the switch goes back to off. It is set silently
  // because this handler is itself the switch's change callback.
  if (!m_IsStart) return m_FixCamera->SetSilently(false);
  CameraControl& camera = *CameraControl::Instance;
  if (m_FixCamera->Value())
    camera.FixCamera();
  else
    IsAlone() ? camera.CancelFixCamera() : camera.CancelFixCameraTeam();
}

void DanceGame::OnGuidePause(bool pause) {
  SCRIPTED(DanceGame, OnGuidePause, pause);
  // A role may have no dancer to pause, so each lookup is checked.
  for (auto& [id, role] : m_Roles)
    if (const auto dancer = DancerOf(id)) dancer->PauseDance(pause);
}

// Leaving

void DanceGame::RemoveNotesPanel() {
  // Also called from AppReset and OnDestroy, when the layer may no longer exist.
  if (ThreeDUI::Instance) ThreeDUI::Instance->Remove3DUI(UINames::DanceNotesPanel);
}

// Stops the match before leaving: nothing may count down, start, be missed or be sent.
void DanceGame::StopMatch() {
  // This is also the mark that the player is leaving: OnBack and LeaveCallBack return at once when
  // the game is disabled, so a second click can't leave twice.
  SetEnabled(false);
  CancelCalls();
  UIManager::CloseWindow("DanceGame1v1FightBegin");  // else its end would start the match
  if (m_Controller) {
    // The controller keeps delayed calls of its own, which the CancelCalls above doesn't reach.
    m_Controller->CancelCalls();
    m_Controller->StopMove();
    m_Controller->node->SetActive(false);
  }
  GameRecordManager::Instance().SetRecorder(nullptr);
  SoundController::Instance->StopSong();
  RemoveNotesPanel();
}

// True if the player is the master and dances alone. Otherwise, leaving the round also leaves the room.
bool DanceGame::MayStayInRoom() const {
  return mRoom->GetDancePlayerNum() == 1 && mRoom->RoomInfo->mastersn == RoleManager::Instance().UID();
}

// A live match only asks here, and LeaveCallBack does the leaving once the player agrees. Tests
// and playbacks end without a question.
void DanceGame::OnBack() {
  SCRIPTED(DanceGame, OnBack);
  if (!Enabled()) return;  // already leaving
  if (IsLive()) {
    // The first matching case wins, so the kind of room comes before the rest: a master alone in a
    // ladder room is still asked "leave_fight". Only watchers reach the last text.
    Box::Ask("leave_round",
             IsRoomKind(Qm::ROOMKIND::ROOMKIND_LADDER)        ? "leave_fight"
             : IsRoomKind(Qm::ROOMKIND::ROOMKIND_GUILDBATTLE) ? "leave_run"
             : MayStayInRoom()                                ? Box::Text(Texts::kWantToLeave)
             : Dances()                                       ? "leave_round_and_room"
                                                              : "leave_watched_round",
             {this, &DanceGame::LeaveCallBack}, {"leave"});
    return;
  }
  StopMatch();
  // Done for tests and playbacks alike, before either opens another window or scene.
  Room::SetCurrentRoom(nullptr);
  if (m_IsTestGame) {
    UIManager::ReturnOpenWindow();
    UIManager::OpenWindow("NotesTestSettingWindow");
    return;
  }
  // Must precede the scene change, whose callback reopens a window from the history. A waiting
  // room left in there could come back although its room is gone.
  ClearWaitRoomStack();
  SceneManager::Instance().ChangeScene("Community", MethodCallback1(&UIManager::ReturnOpenWindow), 1);
  SoundController::Instance->PlayBackground(1, true, 0);
  DanceMovieMgr::Instance().Stop();
}

void DanceGame::LeaveCallBack(bool b) {
  SCRIPTED(DanceGame, LeaveCallBack, b);
  // The match may have been stopped while the box was open, so being enabled is checked again
  // after the answer.
  if (!b || !Enabled()) return;
  mRoom->WaitingRoomAutoReady();
  StopMatch();
  // Evaluated anew instead of being remembered from OnBack, since dancers can come and go while
  // the box is open.
  if (MayStayInRoom()) {
    // Detaches this match from the room, which outlives it in this branch.
    mRoom->Game = nullptr;
    Room::GameEndReq(0);
    // The player may have hidden the scenery during the match, and the room that follows needs it.
    ShowScenery(true);
    Room::GetRoomSlotReq(true);
  } else {
    Room::LeaveRoomReq(nullptr);
  }
  // Both branches end here: own user data is requested again, and background sound replaces the
  // song that StopMatch ended.
  GameNetHandler::Instance().GetSelfUserInfoReq();
  SoundController::Instance->PlayBackground(1, true, 0);
}

void DanceGame::ClearWaitRoomStack() {
  SCRIPTED(DanceGame, ClearWaitRoomStack);
  for (auto* name : {"WeddingWaitingWindow", "DanceWaitingWindow", "SingWattingWindow"})
    UIManager::RemoveOpenHistroy(name);
}

void DanceGame::AppReset(Args args) {
  SCRIPTED(DanceGame, AppReset, args);
  RemoveNotesPanel();
}

// May run without StopMatch, for example when the scene is torn down, so it stops the song and
// removes the notes panel itself. Singletons are checked first because at exit they may be gone
// before this object.
void DanceGame::OnDestroy() {
  LuaBehaviour::OnDestroy();
  // The lamp and the horn outlive the match, so they are made visible again here.
  if (const auto lamp = TrottingHorseLamp::Ins()) lamp->SetHide(false);
  if (SuperHorn::ins) SuperHorn::ins->SetisHide(false);
  RemoveNotesPanel();
  for (auto* name : {"WatchVideoReviewWindow", "DanceMovieWindow", "DanceGuideWindow", "DanceGameInfoTip",
                     "DanceGame1v1RealTimeFight"}) {
    const auto window = UIManager::GetWindow(name);
    if (window && window->Root) UIManager::CloseWindow(name);  // at exit, the window may be destroyed already
  }
  if (SoundController::Instance) SoundController::Instance->StopSong();
  StopListening();
  for (auto& effect : stageEffects) Destroy(effect);
  OnMatchGone();
  m_Controller = nullptr;
}
