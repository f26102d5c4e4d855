/*
 * Stages the entrance scene before a ladder fight, then lets the match go on. OnOpen moves the
 * match out of view, loads both fighters and starts Work, which times the scene: left fighter,
 * right fighter, then both together. Work ends in EndPoses and AllFinish, which restore the
 * avatars' controllers, bring the match back and open the score bar. If a fighter leaves,
 * OnRoleLeaveRoom stops the routines and quits instead. Left and right are side 0 and 1, which
 * also index the stage's position lists.
 */
#include "client/rooms/ladder/fight_opening.hpp"

#include "client/core/helper.hpp"
#include "client/game/rhythm/dance_controller.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/rooms/ladder/fight_parts.hpp"
#include "client/rooms/result/shown_round.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/scene/camera_control.hpp"
#include "client/world/scene/scene_controller.hpp"
#include "client/world/scene/scene_manager.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/objects/world.hpp"

using Qm::UIManager;

CLASS(DanceGame1v1FightBegin, UIWindow);
FIELDS(DanceGame1v1FightBegin, _mask, _panel, _fireEffect, _centerroot, _userheadlight, _leftrole, _rightrole,
       _leftanimctrl, _rightanimctrl, _leftdata, _rightdata, _motor, _game, _curroom);

namespace {

constexpr Vector3 kOutOfView{3069, 3069, 0};
constexpr int kHeadLight = 137, kDrums = 2072, kFanfare = 2073, kRivalHasLeft = 4221;
// Seconds, matching the camera's clip.
constexpr double kBeforeAll = 0.1, kEntrance = 2, kInTheLight = 1 + 2.0 / 15, kAfterTheLight = 1.0 / 6,
                 kFaceToFace = 3.3;

SceneController& Stage() {
  const auto stage = SceneManager::Instance().CurrentController();
  if (!stage) throw std::runtime_error("the fight has no stage");
  return *stage;
}

// Hides by scale rather than by deactivating the node, so that a clip can already pose an avatar
// nobody sees yet.
void SetRoleShown(Role& role, bool shown) {
  role.node->SetLocalScale(Vector3(shown ? 1 : 0));
  role.ShowName(shown, false);
}

// Sets the avatar's entrance clips. Returns its previous controller.
std::shared_ptr<AnimationController> PrepareEntrance(Role& role, const Qm::PacketSlotUserInfo& fighter) {
  const bool isMale = fighter.baseinfo->gender == Qm::GENDER::GENDER_MALE;
  auto before = role.Controller()->Animator()->GetController();
  role.Controller()->SetAnimatorController(Assets::Load<AnimationController>(
      isMale ? "Motion/Role/Common/man_pvp.controller" : "Motion/Role/Common/woman_pvp.controller"));
  role.ShowName(false, false);
  // Inactive until Present brings the fighter in. The pet removed below comes back in AllFinish,
  // from the role's data.
  role.node->SetActive(false);
  role.ChangePet(0);
  role.ChangeBaby(nullptr);
  return before;
}

}  // namespace

void DanceGame1v1FightBegin::OnInit() {
  SCRIPTED(DanceGame1v1FightBegin, OnInit);
  Listen(MH_Ladder, MA_LadderAnim, {this, &DanceGame1v1FightBegin::onAnimFinish});
  Listen(MH_Room, MA_LeaveRoom, {this, &DanceGame1v1FightBegin::OnRoleLeaveRoom});
}

void DanceGame1v1FightBegin::OnDestroy() {
  SCRIPTED(DanceGame1v1FightBegin, OnDestroy);
  StopListening();
  // Null if the opening was cancelled before InitRole loaded the light.
  if (_userheadlight) ::Destroy(_userheadlight);
}

void DanceGame1v1FightBegin::OnOpen(Args pars) {
  SCRIPTED(DanceGame1v1FightBegin, OnOpen, pars);
  UIWindow::OnOpen(pars);
  _motor = Root->Get<DanceGame1v1FightBeginAnimFinish>();
  _mask = GetChild("mask");
  _panel = GetChild("Panel");
  _fireEffect = GetChild("Panel/ring");
  _centerroot = GetChild("mask/center");
  _mask->SetActive(false);
  _panel->SetActive(false);
  _curroom = ShownRound::GetRoom();
  // Comes first because setContent may call OnRoleLeaveRoom, which needs _game to go back from a
  // replay.
  RunGuarded("pausing the match for the fight's opening", [&] { PauseGame(); });
  RunGuarded("the fighters' cards", [&] { setContent(); });
  // setContent has then already closed the window, so the avatars must stay as they are and Work
  // must not start.
  if (isCancelled) return;
  RunGuarded("the fighters' avatars", [&] { InitRole(); });
  if (_motor) _motor->Run(Work());
}

void DanceGame1v1FightBegin::PauseGame() {
  SCRIPTED(DanceGame1v1FightBegin, PauseGame);
  _game = World::FindComponent<DanceGame>();
  _game->node->SetLocalPosition(kOutOfView);
  LogInfo("PauseGame");
}

void DanceGame1v1FightBegin::setContent() {
  SCRIPTED(DanceGame1v1FightBegin, setContent);
  auto& ladder = LadderMgr::Instance();
  _leftdata = ladder.GetLeftSlotUserInfo();
  _rightdata = ladder.GetRightSlotUserInfo();
  if (!_leftdata || !_rightdata) {
    LogInfo("DanceGame1v1FightBegin OnRoleLeaveRoom");
    // Missing data is treated as a rival who left. The handler ignores empty Args, so a number is
    // needed, and 0 passes as long as it is not the player's own UID.
    return OnRoleLeaveRoom({0});
  }
  ladder.CacheData(_leftdata, _rightdata);
  FightCards::ShowFighter(*this, "Panel/left/an", *_leftdata, _leftdata->baseinfo->ladderpoint);
  FightCards::ShowFighter(*this, "Panel/right/an", *_rightdata, _rightdata->baseinfo->ladderpoint);
  FightCards::ShowSong(*this, *_curroom->RoomInfo);
}

void DanceGame1v1FightBegin::InitRole() {
  SCRIPTED(DanceGame1v1FightBegin, InitRole);
  _leftrole = _curroom->GetRole(_leftdata->baseinfo->usersn);
  _rightrole = _curroom->GetRole(_rightdata->baseinfo->usersn);
  _leftanimctrl = PrepareEntrance(*_leftrole, *_leftdata);
  _rightanimctrl = PrepareEntrance(*_rightrole, *_rightdata);
  _userheadlight = Helper::LoadEffect(kHeadLight, nullptr);
  _userheadlight->SetLocalScale(Vector3(1));
  _userheadlight->SetPosition(Stage().positionsTeamStart.at(0)->Position());
  _userheadlight->SetActive(false);
}

// Takes about 10 seconds: 0.1 before all, then three parts of 3.3. The value of mark tells the log
// which part failed; 2, for example, covers the starting places, the start of the music and the
// left fighter.
Routine DanceGame1v1FightBegin::Work() {
  SCRIPTED_ROUTINE(DanceGame1v1FightBegin, Work);
  co_await Seconds(kBeforeAll);
  co_await EndOfFrame();
  int mark = 1;
  try {
    _game->m_Controller->node->SetActive(false);
    mark = 2;
    TakeStartingPlaces();
    // Runs beside this routine instead of being awaited, so the sounds do not delay the entrances.
    _motor->Run(PlayMusic());
    co_await Present(_leftrole, 0, "open_01");
    mark = 3;
    // A man and a woman have different controllers, so both can play open_01. Two fighters of the
    // same gender share one, and the right fighter takes open_02.
    const bool alike = _leftdata->baseinfo->gender == _rightdata->baseinfo->gender;
    co_await Present(_rightrole, 1, alike ? "open_02" : "open_01");
    mark = 4;
    FaceEachOther();
    co_await Seconds(kFaceToFace);
  } catch (const std::exception& error) {
    LogError(Format("The fight's opening fails at step {0}: {1}", mark, error.what()));
  }
  // Outside the try block, so that a scene that failed halfway also ends with visible avatars and
  // a resumed match.
  RunGuarded("the end of the fight's opening", [this] { EndPoses(); });
  AllFinish();
}

void DanceGame1v1FightBegin::TakeStartingPlaces() {
  for (auto [role, side] : {std::pair(_leftrole, 0), std::pair(_rightrole, 1)}) {
    auto& mark = Stage().positionsTeamStart.at(side);
    role->SetPosition(mark->Position());
    role->node->SetAngles(mark->Angles());
  }
  // Chosen by the name of the scene. It has to be in place before the first CutTo, which plays a
  // clip on it.
  CameraControl::Instance->SetRuntimeAnimatorController(
      Assets::Load<AnimationController>("Motion/cam/" + SceneManager::Instance().Current() + ".controller"));
}

// Jumps to a shot of the clip. Each shot is longer than needed, in case of slow frames.
void DanceGame1v1FightBegin::CutTo(int shot) {
  constexpr float kShotSeconds = 4;
  // The shots start at 0, 4 and 8 seconds. A fighter's part takes 3.3, which leaves 0.7 before the
  // clip would run into the next shot.
  CameraControl::Instance->Animator()->Play("team1_start_show", static_cast<float>(shot) * kShotSeconds);
}

// One fighter's part: 2 seconds of entrance, 1 2/15 in the light and 1/6 after it, 3.3 in all. It
// ends with the avatar hidden again, to clear the stage for the other one.
Routine DanceGame1v1FightBegin::Present(Ref<Role> role, int side, std::string clip) {
  CutTo(side);
  role->node->SetActive(true);
  SetRoleShown(*role, false);  // hidden until the clip has posed it
  role->PlayAnimation(clip, 0, 0, 1, false);
  _motor->Run(ShowRole(role));
  co_await Seconds(kEntrance);
  _userheadlight->SetPosition(Stage().positionsTeamStart.at(side)->Position());
  _userheadlight->SetActive(true);
  co_await Seconds(kInTheLight);
  _userheadlight->SetActive(false);
  co_await Seconds(kAfterTheLight);
  SetRoleShown(*role, false);
}

void DanceGame1v1FightBegin::FaceEachOther() {
  CutTo(2);
  _mask->SetActive(true);
  _panel->SetActive(true);
  for (auto [role, side] : {std::pair(_leftrole, 0), std::pair(_rightrole, 1)}) {
    role->SetPosition(Stage().positionsTeam.at(side)->Position());
    SetRoleShown(*role, true);
    role->PlayAnimation(side == 0 ? "L_tiaoxin_01" : "R_tiaoxin_01", 0, 0, 1, false);
  }
}

// Has to cope with whatever state an error left behind: a role may be missing, still inactive or
// scaled to zero.
void DanceGame1v1FightBegin::EndPoses() {
  for (auto [role, side] : {std::pair(_leftrole, 0), std::pair(_rightrole, 1)}) {
    if (!role) continue;
    role->node->SetActive(true);
    SetRoleShown(*role, true);
    if (auto& before = side == 0 ? _leftanimctrl : _rightanimctrl)
      role->Controller()->SetAnimatorController(before);
    role->node->SetAngles(Stage().positionsTeam.at(side)->Angles());
  }
}

Routine DanceGame1v1FightBegin::ShowRole(Ref<Role> role) {
  SCRIPTED_ROUTINE(DanceGame1v1FightBegin, ShowRole, role);
  // The role may be gone after this frame, hence the check below.
  co_await NextFrame();
  if (role) SetRoleShown(*role, true);
}

// Starts together with the left fighter's part. kDrums follows after 1 second and kFanfare after
// 4.3, which is 1 second into the right fighter's part.
Routine DanceGame1v1FightBegin::PlayMusic() {
  SCRIPTED_ROUTINE(DanceGame1v1FightBegin, PlayMusic);
  SoundController::Instance->StopBackground();
  co_await Seconds(1);
  SoundController::Instance->PlaySoundEffect(kDrums);
  co_await Seconds(3.3);
  SoundController::Instance->PlaySoundEffect(kFanfare);
}

void DanceGame1v1FightBegin::ContinueGame() {
  SCRIPTED(DanceGame1v1FightBegin, ContinueGame);
  // A replay has no server to sync with, so the players are declared ready right here.
  if (GameRecordManager::Instance().IsReplay())
    _game->OnAllPlayerReady();
  else
    Room::SendGameSyncReq();
  _game->node->SetLocalPosition(Vector3(0));
  LogInfo("ContinueGame");
}

void DanceGame1v1FightBegin::AllFinish() {
  SCRIPTED(DanceGame1v1FightBegin, AllFinish);
  const Ref<DanceGame> game = _game;  // the window closes below
  RunGuarded("releasing the fight", [&] { ContinueGame(); });
  for (auto& role : {_leftrole, _rightrole})
    if (role && role->Data())
      RunGuarded("a fighter's pet",
                 [&] { role->ChangePet(role->Data()->PetInfo ? role->Data()->PetInfo->itemcode : 0); });
  RunGuarded("the fight's bar", [] { UIManager::OpenWindow("DanceGame1v1RealTimeFight"); });
  UIManager::CloseWindow(Name());
  // Relies on EndPoses having put the usual controllers back, and on the local copy, as the window
  // is already closed.
  RunGuarded("the fighters' dance", [&] { game->SetAnimation(); });
  game->m_Controller->node->SetActive(true);
}

void DanceGame1v1FightBegin::BeginCg() { SCRIPTED(DanceGame1v1FightBegin, BeginCg); }

void DanceGame1v1FightBegin::onAnimFinish(Args args) {
  SCRIPTED(DanceGame1v1FightBegin, onAnimFinish, args);
  const int value = args.Get<int>(0, 0);
  if (value == 0) BeginCg();
  if (value != 1) return;
  _centerroot->SetActive(false);
  _fireEffect->SetActive(false);
}

// Ends the opening when the rival leaves. The player's own departure is ignored, and so is a
// message without a user number.
void DanceGame1v1FightBegin::OnRoleLeaveRoom(Args args) {
  SCRIPTED(DanceGame1v1FightBegin, OnRoleLeaveRoom, args);
  if (args.size() == 0 || args.Get<int>(0) == RoleManager::Instance().UID()) return;
  isCancelled = true;
  const Ref<DanceGame> game = _game;
  // Keeps Work from reaching AllFinish, which would resume the match and open the score bar.
  if (_motor) _motor->StopAllRoutines();
  UIManager::CloseWindow(Name());
  if (game && GameRecordManager::Instance().IsReplay())
    game->OnBack();  // a replay has no server
  else
    Room::LeaveRoomReq(nullptr);
  TopUI::Instance().ShowTip(Helper::GetLanguage(kRivalHasLeft), 0.5f);
}
