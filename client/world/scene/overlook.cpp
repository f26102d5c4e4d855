/*
 * Moves the main camera in answer to drags, the mouse wheel and an automatic sweep. The optional
 * `place` holds the limits in force: the static Enter functions swap it when the scene changes,
 * and without it CamAction and Sweep do nothing. Drag and Update leave a speed in `lastSpeed`,
 * which FixedUpdate feeds to CamAction while `dragfinish` is set, so coasting obeys the same
 * limits as the hand. Sweep shares Pan with them and gives way once `isSweeping` is cleared.
 * CommunityOverlook replaces the drag with a ride along way points and a change of the field of
 * view.
 */
#include "client/world/scene/overlook.hpp"

#include "client/core/client_msg_dispatcher.hpp"
#include "client/core/helper.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/scene/scene_controller.hpp"
#include "client/world/scene/scene_input_receiver.hpp"
#include "client/world/scene/scene_manager.hpp"
#include "engine/base/time.hpp"
#include "engine/graphics/cover.hpp"
#include "engine/objects/world.hpp"
#include "engine/widgets/interface.hpp"

CLASS(Overlook, Component);
FIELDS(Overlook, Instance);
CLASS(CommunityOverlook, Overlook);
FIELDS(CommunityOverlook, transforms, near, far);

namespace {
// Each fixed step keeps nine tenths of the speed, and coasting ends once the squared speed is
// below kRest. One wheel notch starts at 4 and runs 3.6, 3.24 and so on for 14 steps, the last
// about 0.92. With the default limits that is about 1.67 units in z, if no limit stops it.
constexpr float kCoasting = 0.9f, kRest = 1;
constexpr float kCoastStep = 0.016666668f;  // seconds; `lastSpeed` is per 60th of a second
}  // namespace

void Overlook::Wake() {
  Enter(CamParam());
  World::KeepAcrossScenes(node);
  if (Node* interface = World::Find("NormalUI")) World::KeepAcrossScenes(interface);
  Instance = this;
}

void Overlook::Start() {
  // Keeps a call that is already waiting from being scheduled twice.
  if (!IsCallPending("ServerTimerAcount")) CallLater("ServerTimerAcount", 30, 1);
  node->SetActive(true);
}
void Overlook::ServerTimerAcount() { SCRIPTED(Overlook, ServerTimerAcount); }

// Input

void Overlook::Drag(Vector2 delta) {
  SCRIPTED(Overlook, Drag, delta);
  isSweeping = false;
  // A frame of zero length would divide by zero below.
  if (Time::Frame() <= 0) return;
  delta *= InterfaceRoot::PixelSize();
  // Makes the coasting speed independent of the frame rate: 12 units in a frame of 1/30 s become
  // 6.
  lastSpeed = delta / Time::Frame() * kCoastStep;
  CamAction(delta);
}
void Overlook::OnPress(bool isPressed) {
  SCRIPTED(Overlook, OnPress, isPressed);
  // Release starts the coasting with the speed of the last drag. After a mere tap that speed is
  // zero, so FixedUpdate runs one step without effect and stops.
  dragfinish = !isPressed;
  if (isPressed) lastSpeed = Vector2(0);  // a touch stops the coasting for good
}
void Overlook::Update() {
  constexpr float kSpeedOfNotch = -4;
  const float notches = SceneInputReceiver::Wheel();
  if (notches == 0) return;
  isSweeping = false;
  lastSpeed = {0, kSpeedOfNotch * notches};
  dragfinish = true;
}
void Overlook::FixedUpdate() {
  if (!dragfinish) return;
  lastSpeed *= kCoasting;
  CamAction(lastSpeed);
  if (glm::dot(lastSpeed, lastSpeed) < kRest) dragfinish = false;
}

void Overlook::NotifyMoved() { ClientMsgDispatcher::Instance().Dispatch(MH_Building, MA_Refresh, {}); }

bool Overlook::Pan(float way) {
  constexpr float kTurns = 5;  // degrees per unit
  const Vector3 at = node->Position();
  // Callers must have checked `place`. The yaw follows the shortened step, not the wanted one, so
  // it stays tied to x: from x = 3 a step of 10 is cut to 5.66 at the default right limit and
  // turns by 28.3 degrees, and the same way back undoes both.
  if (!(way > 0 && at.x < place->right) && !(way < 0 && at.x > place->left)) return false;
  way = way > 0 ? std::min(way, place->right - at.x) : std::max(way, place->left - at.x);
  node->SetPosition(at + Vector3(way, 0, 0));
  node->SetAngles(node->Angles() + Vector3(0, kTurns * way, 0));
  return true;
}

Routine Overlook::Sweep() {
  SCRIPTED_ROUTINE(Overlook, Sweep);
  constexpr float kFastest = 5, kEases = 2, kSlowest = 0.3f, kClose = 0.05f;  // units and seconds
  if (!place) co_return;
  // Must be tested first after every wait, since another place may have been entered or `place`
  // emptied meanwhile, and Pan reads `place` unchecked.
  const auto isHers = [this] { return !place || !isSweeping; };  // moved by hand, or scene left
  const auto stands = [] {
    const Role* me = RoleManager::Instance().Self();
    return me ? me->node->Position() : Vector3(0);
  };
  const float home = node->Position().x;
  const Vector3 stood = stands();
  isSweeping = true;
  // The goals are copied once at the start. A touch ends the loop for the current goal and, as no
  // wait lies between, those for the remaining goals in the same frame.
  for (const float goal : {place->right, place->left, home})
    while (!isHers() && !Input::TouchCount() && std::abs(goal - node->Position().x) > kClose) {
      // Runs at 5 units a second until 2.5 units before the goal, then at twice the remaining
      // distance, but no slower than 0.3, so that it arrives. Clamping the step to the distance
      // left prevents overshooting.
      const float way = goal - node->Position().x,
                  speed = std::clamp(std::abs(way) * kEases, kSlowest, kFastest) * Time::Frame();
      if (!Pan(std::clamp(way, -speed, speed))) break;
      NotifyMoved();
      co_await NextFrame();
    }
  // After a tap ended the sweep: returns to the player unseen, behind the next window, unless the player has
  // walked meanwhile.
  while (!isHers() && !Cover::Hides(*node->Need<Camera>())) co_await NextFrame();
  if (!isHers() && stands() == stood) Pan(home - node->Position().x);
  isSweeping = false;
}

void Overlook::CamAction(Vector2 delta) {
  if (!place) return;
  Vector3 at = node->Position(), angles = node->Angles();
  // The larger component decides between panning and zooming. Equal ones, including a zero delta,
  // move nothing and notify nobody.
  if (std::abs(delta.x) > std::abs(delta.y)) {
    if (!Pan(delta.x * place->deltax * 4)) return;
  } else if (std::abs(delta.x) < std::abs(delta.y)) {
    auto &near = place->defaultpos, &far = place->distantpos;
    float way = delta.y * place->deltay * 2;
    if (!(way > 0 && at.z < far.z) && !(way < 0 && at.z > near.z)) return;
    way = way > 0 ? std::min(way, far.z - at.z) : std::max(way, near.z - at.z);
    // Position between the near pose (0) and the far pose (1), from which height and pitch follow.
    // With the defaults, z = -13.44 gives 0.5, thus a height of 14.715 and a pitch of about 44.3
    // degrees.
    float share = at.z <= near.z ? 0 : at.z >= far.z ? 1 : (at.z - near.z) / (far.z - near.z);
    node->SetPosition({at.x, Lerp(near.y, far.y, share), at.z + way});
    node->SetAngles({Lerp(place->defaultrota.x, place->distantrota.x, share), angles.y, angles.z});
  } else {
    return;
  }
  NotifyMoved();
}

// Places

void Overlook::Enter(const CamParam& parameters) {
  // Ends a running Sweep, whose goals belong to the place being left.
  isSweeping = false;
  lastSpeed = Vector2(0);  // no coasting into another place
  place = parameters;
  node->SetPosition(parameters.initpos);
  node->SetAngles(parameters.initrota);
}

void Overlook::EnterWorld() {
  SCRIPTED_STATIC(Overlook, EnterWorld);
  if (Instance) Instance->Enter(CamParam());
}

// The wedding stages keep the height and pitch of their own camera.
void Overlook::SetUpStageCamera(bool nearIsGreatest, float deltax, float deltay) {
  const auto scene = SceneManager::Instance().CurrentController();
  if (!Instance || !scene) return;
  CamParam stage;
  stage.left = scene->cameraMiniMoveX;
  stage.right = scene->cameraMaxMoveX;
  // Both poses start as copies of the current one and then differ in z alone, so the interpolation
  // in CamAction leaves height and pitch as they are.
  stage.initpos = stage.defaultpos = stage.distantpos = Instance->node->Position();
  stage.initrota = stage.defaultrota = stage.distantrota = Instance->node->Angles();
  stage.defaultpos.z = nearIsGreatest ? scene->cameraMaxMoveZ : scene->cameraMiniMoveZ;
  stage.distantpos.z = nearIsGreatest ? scene->cameraMiniMoveZ : scene->cameraMaxMoveZ;
  stage.deltax = deltax;
  stage.deltay = deltay;
  Instance->Enter(stage);
}
void Overlook::EnterWeddingRoom1() {
  SCRIPTED_STATIC(Overlook, EnterWeddingRoom1);
  SetUpStageCamera(false, -0.00075f, -0.003f);
}
void Overlook::EnterWeddingRoom2() {
  SCRIPTED_STATIC(Overlook, EnterWeddingRoom2);
  SetUpStageCamera(true, -0.002f, -0.012f);
}
void Overlook::EnterEmpty() {
  SCRIPTED_STATIC(Overlook, EnterEmpty);
  if (Instance) Instance->place.reset();
}

// Moving along way points

void CommunityOverlook::Wake() {
  Overlook::Wake();
  // One unset way point leaves both lists empty, and Drag then ignores sideways movement.
  if (std::any_of(transforms.begin(), transforms.end(), [](auto& point) { return !point; })) return;
  for (auto& point : transforms) {
    positions.push_back(point->Position());
    rotations.push_back(point->Rotation());
    point->SetActive(false);
  }
}

void CommunityOverlook::Drag(Vector2 delta) {
  SCRIPTED(CommunityOverlook, Drag, delta);
  delta *= InterfaceRoot::PixelSize();
  if (std::abs(delta.x) > std::abs(delta.y)) {
    if (positions.size() < 2) return;
    float way = delta.x * -0.01f;
    if (Helper::isMobilePlatform()) way = Helper::Horizontal4Mobile(way);
    float x = node->Position().x;
    if (!(way > 0 && x < positions.back().x) && !(way < 0 && x > positions.front().x)) return;
    // Looks up the segment at the new x rather than the present one, so a step may cross a way
    // point. The size check above guarantees that `from + 1` exists.
    auto from = static_cast<std::size_t>(CheckCurrentPosition(x + way));
    Vector3 &a = positions.at(from), &b = positions.at(from + 1);
    // Share of the left point `a`. Between points at x = 4 and 10, a new x of 5 gives 5/6.
    // Clamping holds the camera at the end points, and the test for equal x avoids a division by
    // zero.
    float share = a.x == b.x ? 0 : Clamp01((x + way - b.x) / (a.x - b.x));
    node->SetPosition(Lerp(b, a, share));
    node->SetRotation(glm::slerp(rotations.at(from + 1), rotations.at(from), share));
  } else if (std::abs(delta.x) < std::abs(delta.y)) {
    const auto camera = node->Get<Camera>();
    // Changes in whole degrees: a drag of 12 gives 2.4, rounded to 2, while one below 2.5 has no
    // effect.
    camera->fieldOfView =
        std::clamp(camera->fieldOfView + std::round(delta.y * 0.2f), float(near), float(far));
  } else {
    return;
  }
  NotifyMoved();
}

int CommunityOverlook::CheckCurrentPosition(float x) {
  SCRIPTED(CommunityOverlook, CheckCurrentPosition, x);
  // Searches from the right for the last segment that starts left of x, so the points must be
  // sorted by x. With points at 0, 4 and 10, x = 5 gives 1, x = 12 also gives 1, and x = -1 falls
  // through to 0.
  for (int n = static_cast<int>(positions.size()) - 2; n >= 0; --n)
    if (positions[static_cast<std::size_t>(n)].x < x) return n;
  return 0;
}
Vector3 CommunityOverlook::CheckRotation(Vector3 euler) {
  SCRIPTED(CommunityOverlook, CheckRotation, euler);
  // Turns angles above 180 into negative ones, such as 350 into -10; 180 itself stays.
  for (int i = 0; i < 3; ++i)
    if (euler[i] > 180) euler[i] -= 360;
  return euler;
}
