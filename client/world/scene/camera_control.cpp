/*
 * Moves the scene's main camera in one of several ways: following an avatar, sliding with the
 * stick, playing clips, or resting at a fixed view. SetTransform stores the scene's own view as
 * `origin`, to which Reset and the end of the fixed view return. Lock picks the avatar and derives
 * `offset` and `rotation`. Input handlers and ViewFrom change only these two, and Follow applies
 * them on the next Update. The clip methods need the scene's name from UpdateSceneData first,
 * since file and clip names are built from it. While `isSpecial` is set, Update stands aside and a
 * tween moves the camera.
 */
#include "client/world/scene/camera_control.hpp"

#include "client/core/helper.hpp"
#include "client/model/house/couple_house.hpp"
#include "client/model/rooms/room.hpp"
#include "client/world/avatar/role_controller.hpp"
#include "client/world/scene/overlook.hpp"
#include "client/world/scene/sight_lines.hpp"
#include "engine/animation/tween.hpp"
#include "engine/base/random.hpp"
#include "engine/base/time.hpp"
#include "engine/sound/audio_source.hpp"

CLASS(CameraControl, LuaBehaviour);
FIELDS(CameraControl, Instance, onCameraMove);
METHODS(CameraControl, MainCamera, Animator);
MAY_BE_NONE(CameraControl, Lock, role);
MAY_BE_NONE(CameraControl, SetRuntimeAnimatorController, contorller);
CLASS(CameraAnimationManager, LuaObjectBase);
FIELDS(CameraAnimationManager, FilePath);

namespace {

constexpr float kMoveSpeed = 1;                   // units a second
constexpr float kTurnSpeed = 10;                  // degrees a second per unit of the stick
constexpr float kSteepest = 45;                   // degrees, looking down
constexpr float kNearest = 0.75f, kFarthest = 3;  // distances from the avatar
constexpr float kSocialDistance = 2;
const Vector3 kSocialView{10, 150, 0};

// An avatar without a controller counts as having no width.
float RadiusOf(const RoleController& role) { return role.controller ? role.controller->radius : 0; }
bool IsSwimming() {
  auto room = Room::CurrentRoom();
  auto me = room ? room->GetMyPlayer() : nullptr;
  return me && me->pos == Qm::SOCIAL_ROOM_POS::POS_SWIM;
}

}  // namespace

void CameraControl::Wake() {
  LuaBehaviour::Wake();
  camera = node->Need<Camera>();
  Instance = this;
  animator = node->Get<::Animator>();
  // Added if missing, so that SetTransform can switch it without a check.
  overlook = node->GetOrAdd<Overlook>();
  Listen(MH_Room, MA_MoveCamera, {this, &CameraControl::OnMoveCamera});
  Listen(MH_Room, MA_RotateCamera, {this, &CameraControl::OnRotateCamera});
  Listen(MH_Room, MA_ScaleCamera, {this, &CameraControl::OnScaleCamera});
  Listen(MH_MainCamera, MA_Hide, {this, &CameraControl::OnHideCamera});
}

// Each frame

void CameraControl::Update() {
  // Forgetting the last place keeps LagAfterJump from taking the distance covered in the meantime
  // for a jump.
  if (isSpecial || !target) followed.reset();
  if (isSpecial) return;
  if (target) Follow();
  if (moving == Vector2(0)) return;
  // Only the turn about the vertical axis is used, so a camera that looks down still slides level.
  // Normalising makes the speed independent of how far the stick is pushed: (3, 4) becomes (0.6,
  // 0.8).
  Vector3 way = FromEuler({0, node->LocalAngles().y, 0}) * Normalized({moving.x, 0, moving.y});
  Vector3 place = node->LocalPosition() + way * Time::Frame() * kMoveSpeed;
  place.x = std::clamp(place.x, limitX.x, limitX.y);
  place.z = std::clamp(place.z, limitZ.x, limitZ.y);
  node->SetLocalPosition(place);
}

// Returns the view's lag behind an avatar that has just jumped to or from a seat: smooths the jump.
Vector3 CameraControl::LagAfterJump(const Vector3& figure) {
  constexpr float kSeconds = 0.3f, kFastestWalk = 1.5f, kLeastLeap = 0.1f, kFarthestSeat = 3;
  // The lag shrinks with the square of the time left. After 0.15 of the 0.3 seconds the share is
  // 0.5, and a quarter of the leap remains.
  auto left = [&] {
    const float share = std::max(1 - sinceLeap / kSeconds, 0.0f);
    return leap * share * share;
  };
  // On the first frame after a reset there is no earlier place, so the way is zero and no leap
  // begins.
  const Vector3 way = figure - followed.value_or(figure);
  followed = figure;
  sinceLeap += Time::Frame();
  const float length = glm::length(way);
  // A way this long is no move to a seat. The view goes along at once, and any lag still left is
  // dropped. A shorter way counts as a leap only if walking cannot explain it: at 60 frames a
  // second, that is beyond 1.5 / 60 + 0.1 = 0.125 units.
  if (length > kFarthestSeat) {
    leap = Vector3(0);
  } else if (length > kFastestWalk * Time::Frame() + kLeastLeap) {
    // Adds what is left of an earlier leap, so that a second jump during the first does not make
    // the view jerk. With sinceLeap at 0, this frame returns the whole lag and the view stays put.
    leap = left() + way;
    sinceLeap = 0;
  }
  return left();
}

void CameraControl::Follow() {
  Vector3 figure = target->Position();
  if (IsSwimming()) figure.y += 0.5f;
  // `offset` points from the camera to the avatar, hence the minus signs. The share scales the
  // distance to suit the lines of sight and is 1 when SightLines is absent.
  const float share =
      SightLines::Instance ? SightLines::Instance->EaseCameraDistance(figure, figure - offset) : 1;
  Vector3 place = figure - offset * share - LagAfterJump(figure);
  if (CoupleHouse::CurrentHouse) {  // the house's seats are near the walls
    // The upper bound is raised to at least the lower one, because std::clamp is undefined when
    // they are reversed.
    place.x = std::clamp(place.x, rangeX.x, std::max(rangeX.x, rangeX.y));
    place.z = std::clamp(place.z, rangeZ.x, std::max(rangeZ.x, rangeZ.y));
  }
  // Listeners are told only when the place really changes. A mere turn does not reach them.
  if (place != node->Position()) {
    node->SetPosition(place);
    onCameraMove.Run("CameraControl.onCameraMove");
  }
  if (rotation != node->Rotation()) node->SetRotation(rotation);
}

// Scene setup

CameraControl::View CameraControl::ViewOf(Node* place, float fieldOfView) const {
  // Place and rotation come from the given node, but the scale is the camera's own, so taking the
  // view later restores that scale.
  return {fieldOfView, place->Position(), node->LocalScale(), place->Rotation()};
}
void CameraControl::Take(const View& view) {
  camera->fieldOfView = view.fieldOfView;
  node->SetPosition(view.position);
  node->SetRotation(view.rotation);
  node->SetLocalScale(view.scale);
}

void CameraControl::UpdateSceneData(std::string value) {
  SCRIPTED(CameraControl, UpdateSceneData, value);
  scene = value;
}

void CameraControl::SetTransform(Node* trans, float field, bool isOverlook) {
  SCRIPTED(CameraControl, SetTransform, trans, field, isOverlook);
  overlook->SetEnabled(isOverlook);
  // Kept as the view for Reset and for leaving the fixed view, which both run after `trans` is
  // gone.
  origin = ViewOf(trans, field);
  Take(origin);
  // Scripts copied from the previous scene must go before the new ones arrive, or both would act
  // on the camera.
  for (auto& copy : attached)
    if (copy) DestroyNow(copy.get());
  attached.clear();
  // Copies the node's scripts to the camera. This has to happen before the node is destroyed
  // below.
  for (Component* component : trans->Components())
    if (dynamic_cast<LuaBehaviour*>(component)) attached.push_back(Helper::CopyScript(component, node));
  Destroy(trans);
  target = nullptr;
}
void CameraControl::SetFixTransform(Node* trans, float field) {
  SCRIPTED(CameraControl, SetFixTransform, trans, field);
  // The view is copied by value, so the node is no longer needed.
  fixed = ViewOf(trans, field);
  Destroy(trans);
}

void CameraControl::SetRange(Vector2 x, Vector2 z) {
  SCRIPTED(CameraControl, SetRange, x, z);
  rangeX = x;
  rangeZ = z;
  if (target) LimitTarget();
}
// The range is meant for the camera, so it is shifted by the offset to hold for the avatar. With 0
// to 10 for the camera and an offset of 2, the avatar may go from 2 to 12. A target must be set.
void CameraControl::LimitTarget() { target->SetRange(rangeX + offset.x, rangeZ + offset.z); }

void CameraControl::SetCameraMoveLimit(float maxX, float miniX, float maxZ, float miniZ) {
  SCRIPTED(CameraControl, SetCameraMoveLimit, maxX, miniX, maxZ, miniZ);
  // The arguments may come in either order. Update needs the smaller one first for std::clamp.
  limitX = {std::min(maxX, miniX), std::max(maxX, miniX)};
  limitZ = {std::min(maxZ, miniZ), std::max(maxZ, miniZ)};
}
void CameraControl::EnableRotate(bool enable) {
  SCRIPTED(CameraControl, EnableRotate, enable);
  canRotate = enable;
}

// Following

void CameraControl::Lock(RoleController* role) {
  // Null ends the following but keeps offset and rotation, which CancelFixCamera relies on when it
  // puts the target back.
  SCRIPTED(CameraControl, Lock, role);
  isSpecial = false;
  followed.reset();
  target = role;
  if (!role) return;
  auto room = Room::CurrentRoom();
  // Social rooms start from a preset view and do not limit where the avatar walks.
  if (room && room->RoomInfo && room->RoomInfo->roomkind == Qm::ROOMKIND::ROOMKIND_SNS) {
    rotation = FromEuler(kSocialView);
    offset = rotation * Vector3(0, 0, kSocialDistance);
    boardDistance = kSocialDistance - RadiusOf(*role);
    return;
  }
  // Elsewhere the present gap between camera and avatar becomes the offset, so both must already
  // stand in their places when this is called.
  offset = role->Position() - node->Position();
  rotation = node->Rotation();
  boardDistance = glm::length(offset) - RadiusOf(*role);
  LimitTarget();
}

void CameraControl::ViewFrom(Vector3 angles, float distance) {
  SCRIPTED(CameraControl, ViewFrom, angles, distance);
  rotation = FromEuler(angles);
  // The clamp keeps the requested distance between 0.75 and 3. The camera itself moves on the next
  // Follow.
  offset = rotation * Vector3(0, 0, std::clamp(distance, kNearest, kFarthest));
}

void CameraControl::Reset() {
  SCRIPTED(CameraControl, Reset);
  // Routines and clips are ended before the view is restored, as they could move the camera away
  // again.
  StopAllRoutines();
  RemoveAnimation();
  Lock(nullptr);
  Take(origin);
  isFixed = isOpening = false;
}

float CameraControl::GetNameboardScaling(Node* transform) {
  SCRIPTED(CameraControl, GetNameboardScaling, transform);
  // A board at the distance set by Lock has scale 1. With boardDistance 4, one that is 8 away gets
  // 0.5.
  return boardDistance / glm::length(transform->Position() - node->Position());
}

void CameraControl::OnMoveCamera(Args pars) {
  SCRIPTED(CameraControl, OnMoveCamera, pars);
  // The direction stays in force until the next message, so a zero vector has to arrive to stop
  // the camera.
  moving = pars.Get<Vector2>(0);
}

void CameraControl::OnRotateCamera(Args pars) {
  SCRIPTED(CameraControl, OnRotateCamera, pars);
  auto turn = pars.Get<Vector2>(0);
  if (turn == Vector2(0)) return;
  Vector3 angles = ToEuler(rotation);
  float pitch = angles.x - turn.y * Time::Frame() * kTurnSpeed;
  // Keeps the view between level and 45 degrees down. Angles from 180 up stand for looking
  // upwards: 350 becomes 360, which is level, as does -2 with 0, while 60 becomes 45.
  pitch =
      pitch > 0 && pitch < 180 ? std::min(pitch, kSteepest) : std::max(pitch, pitch >= 180 ? 360.0f : 0.0f);
  rotation = FromEuler({pitch, angles.y + turn.x * Time::Frame() * kTurnSpeed, 0});
  // Turned along with the view at the same length, so that the avatar stays in the middle.
  offset = rotation * Vector3(0, 0, glm::length(offset));
}

void CameraControl::OnScaleCamera(Args pars) {
  SCRIPTED(CameraControl, OnScaleCamera, pars);
  // Allows the distance of the scene's own view, if that is larger.
  const float farthest = std::max(kFarthest, target ? boardDistance + RadiusOf(*target) : 0);
  // A positive amount brings the camera closer: from a distance of 2, an amount of 50 leads to
  // 1.5.
  offset =
      Normalized(offset) * std::clamp(glm::length(offset) - pars.Get<float>(0) / 100, kNearest, farthest);
}

void CameraControl::OnHideCamera(Args pars) {
  SCRIPTED(CameraControl, OnHideCamera, pars);
  camera->SetEnabled(!pars.Get<bool>(0));
}

void CameraControl::SetSpecialCamera(Vector3 pos) {
  SCRIPTED(CameraControl, SetSpecialCamera, pos);
  // A call left over from CancelSpecialCamera would otherwise end this new view halfway.
  CancelCalls("StopSpecialCamera");
  isSpecial = true;
  Tween::Stop(node);
  // Ends at half the usual distance from the given place and slightly above it.
  Tween::Move(node, pos - offset / 2.0f + Vector3(0, 0.15f, 0), 1, false);
}
void CameraControl::CancelSpecialCamera() {
  SCRIPTED(CameraControl, CancelSpecialCamera);
  Tween::Stop(node);
  if (target) Tween::Move(node, target->Position() - offset, 1, false);
  CancelCalls("StopSpecialCamera");
  // Following resumes only after the tween's second is over. Sooner, Follow and the tween would
  // both set the place.
  CallLater("StopSpecialCamera", 1);
}
void CameraControl::StopSpecialCamera() {
  SCRIPTED(CameraControl, StopSpecialCamera);
  isSpecial = false;
}

void CameraControl::UseRoleAudioListner() {
  SCRIPTED(CameraControl, UseRoleAudioListner);
  if (!target) return;
  if (const auto listener = target->node->Get<AudioListener>()) listener->SetEnabled(true);
}

// Clips

void CameraControl::SetRuntimeAnimatorController(std::shared_ptr<AnimationController> contorller) {
  SCRIPTED(CameraControl, SetRuntimeAnimatorController, contorller);
  if (animator) animator->SetController(contorller);
}
void CameraControl::RemoveAnimation() {
  SCRIPTED(CameraControl, RemoveAnimation);
  if (animator) animator->SetController(nullptr);
  // PlayClips and PlayEnding check this flag and then leave the animator alone.
  hasClips = false;
}

void CameraControl::LoadClips(std::string_view suffix) {
  hasClips = true;
  SetRuntimeAnimatorController(
      Assets::Load<AnimationController>(CameraAnimationManager::FilePath + scene + std::string(suffix)));
  node->SetActive(false);
  node->SetActive(true);  // restarts the animator
}

Routine CameraControl::PlayClips(bool playStart, std::string openingClip, int firstRandom) {
  if (!hasClips || !animator) co_return;
  std::string opening = scene + openingClip;
  if (playStart) {
    animator->Play(opening);
    co_return;
  }
  // The number is padded to three digits, so 7 selects the scene's clip "_007". The lower bound
  // lets callers leave out the first clips.
  animator->Play(Format("{0}_{1:D3}", scene, Random(firstRandom, animator->ClipCount() - 2)));
}
Routine CameraControl::StartPlay(bool playStart) {
  SCRIPTED_ROUTINE(CameraControl, StartPlay, playStart);
  co_await PlayClips(playStart, "_start", 1);
}
Routine CameraControl::StartPlayTeam(bool playStart) {
  SCRIPTED_ROUTINE(CameraControl, StartPlayTeam, playStart);
  // Teams open with "_001", so the random choice starts at 3 and does not repeat the opening.
  co_await PlayClips(playStart, "_001", 3);
}

void CameraControl::PlayBeginning() {
  SCRIPTED(CameraControl, PlayBeginning);
  LoadClips(".controller");
  StartRoutine("StartPlay", true);
}
void CameraControl::PlayBeginningTeam1() {
  SCRIPTED(CameraControl, PlayBeginningTeam1);
  // While this is set, FixCamera and both ways of cancelling it only record the wish in `isFixed`.
  isOpening = true;
  LoadClips("_team.controller");
  if (animator) animator->Play("startshow_team1");
}
void CameraControl::PlayBeginningTeam2() {
  SCRIPTED(CameraControl, PlayBeginningTeam2);
  isOpening = true;
  LoadClips("_team.controller");
  if (animator) animator->Play("startshow_team2");
}
void CameraControl::StartTeam() {
  SCRIPTED(CameraControl, StartTeam);
  // Cleared before FixCamera is called, which would otherwise return without taking the view.
  isOpening = false;
  if (isFixed) return FixCamera();
  LoadClips("_team.controller");
  StartRoutine("StartPlayTeam", true);
}
void CameraControl::PlayLadderBeginning() {
  SCRIPTED(CameraControl, PlayLadderBeginning);
  // Loads no controller and plays from the one the animator already has. The flag is needed for
  // PlayClips to do anything.
  hasClips = true;
  StartRoutine("StartPlay", true);
}
void CameraControl::PlayEnding() {
  SCRIPTED(CameraControl, PlayEnding);
  if (animator && hasClips) animator->Play(scene + "_ending");  // the fixed view has no clips
  // Must precede EndClips, which is itself a routine and would be stopped too.
  StopAllRoutines();
  Run(EndClips());
}
Routine CameraControl::EndClips() {
  co_await Seconds(0.1);
  if (animator) {
    co_await Seconds(animator->Length());
    animator->Stop();
  }
  RemoveAnimation();
}

// The fixed view. During a team's opening it is deferred to StartTeam.

void CameraControl::FixCamera() {
  SCRIPTED(CameraControl, FixCamera);
  isFixed = true;
  if (isOpening) return;
  StopAllRoutines();
  RemoveAnimation();
  Take(fixed);
  // Saved before Lock(nullptr) clears the target, so that cancelling can restore it.
  lastTarget = target;
  Lock(nullptr);
}
std::optional<Vector3> CameraControl::FixedViewPosition() const {
  // Gives nothing during a team's opening, when the fixed view is wished for but not yet taken.
  return isFixed && !isOpening ? std::optional(fixed.position) : std::nullopt;
}

void CameraControl::CancelFixCamera() {
  SCRIPTED(CameraControl, CancelFixCamera);
  isFixed = false;
  if (isOpening) return;
  Take(origin);
  // Set directly and not through Lock, which would work out a new offset from the present place.
  // The clips are loaded again because FixCamera removed them, and `false` starts a random one
  // instead of the opening.
  target = lastTarget;
  LoadClips(".controller");
  StartRoutine("StartPlay", false);
}
void CameraControl::CancelFixCameraTeam() {
  SCRIPTED(CameraControl, CancelFixCameraTeam);
  isFixed = false;
  if (isOpening) return;
  Take(origin);
  target = lastTarget;
  LoadClips("_Team.controller");
  StartRoutine("StartPlayTeam", false);
}

// Times of the clips

void CameraAnimationManager::AddAnimation(std::string sceneName, std::string time) {
  SCRIPTED(CameraAnimationManager, AddAnimation, sceneName, time);
  std::vector<float> seconds;
  // Pieces that are not numbers are skipped: "1.5|x|3" gives 1.5 and 3.
  for (auto piece : Split(time, '|'))
    if (auto value = ToNumber<float>(piece)) seconds.push_back(*value);
  // try_emplace keeps an existing entry, so adding a scene twice throws and leaves the first times
  // in place.
  if (!times.try_emplace(sceneName, seconds).second)
    throw std::runtime_error("the camera times of " + sceneName + " are known");
}
std::vector<float> CameraAnimationManager::GetAnimationTime(std::string sceneName) {
  SCRIPTED(CameraAnimationManager, GetAnimationTime, sceneName);
  auto found = times.find(sceneName);
  // An unknown scene gives an empty list, not an error.
  return found == times.end() ? std::vector<float>() : found->second;
}
