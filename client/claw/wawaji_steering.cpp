// The stick moves the claw relative to the view, and a drag turns the view.
#include "client/claw/wawaji_window.hpp"

namespace {

constexpr float kSideView = 65, kWidestOrbit = 90;  // degrees

// Turns an angle from 0 to 360 into one from -180 to 180, so that the sign tells the side: 270
// becomes -90.
float YawOf(const Camera& camera) {
  const float yaw = camera.node->Angles().y;
  return yaw > 180 ? yaw - 360 : yaw;
}

}  // namespace

void WaWaJiWindow::OnMoveZhuaZi(Args pars) {
  SCRIPTED(WaWaJiWindow, OnMoveZhuaZi, pars);
  using enum ZhuaZiDir;
  if (!CanSteer()) return;
  // By stick direction: right, left, up, down.
  constexpr ZhuaZiDir kFromFront[] = {Right, Left, Up, Down}, kFromLeft[] = {Down, Up, Right, Left},
                      kFromRight[] = {Up, Down, Left, Right};
  const auto stick = pars.Get<Vector2>(0);
  // The stronger axis decides, since the claw moves along one axis at a time. On a tie the
  // vertical one wins: (0.5, 0.5) gives 2, up.
  const int way = std::abs(stick.x) > std::abs(stick.y) ? (stick.x > 0 ? 0 : 1) : (stick.y > 0 ? 2 : 3);
  const float yaw = YawOf(*CameraGo);
  // From the side, the machine's axes are turned against the screen. At a yaw of 80, pushing right
  // picks kFromLeft[0], which is Down.
  m_dir = glm::length(stick) < 1e-5f ? NoMove
          : yaw > kSideView          ? kFromLeft[way]
          : yaw < -kSideView         ? kFromRight[way]
                                     : kFromFront[way];
}

bool WaWaJiWindow::OnUpdate(float seconds) {
  SCRIPTED(WaWaJiWindow, OnUpdate, seconds);
  // A long frame can owe several steps and a short one none, so the claw's speed does not hang on
  // the frame rate.
  for (int due = steps.Take(seconds); due > 0; --due)
    if (m_dir != ZhuaZiDir::NoMove) MoveZhuaZi(m_dir);
  return false;
}

// The limit is tested before the step, so the claw can pass it by less than one step: from x =
// -0.449 it still moves to -0.454.
void WaWaJiWindow::MoveZhuaZi(ZhuaZiDir dir) {
  SCRIPTED(WaWaJiWindow, MoveZhuaZi, dir);
  Vector3 place = ZhuaZi->LocalPosition();
  if (dir == ZhuaZiDir::Left && place.x < maxX) place.x += ZhuaZiSpeed;
  if (dir == ZhuaZiDir::Right && place.x > minX) place.x -= ZhuaZiSpeed;
  if (dir == ZhuaZiDir::Up && place.z > minZ) place.z -= ZhuaZiSpeed;
  if (dir == ZhuaZiDir::Down && place.z < maxZ) place.z += ZhuaZiSpeed;
  ZhuaZi->SetLocalPosition(place);
}

void WaWaJiWindow::OnDargWawaJi(Node* go, Vector2 delta) {
  SCRIPTED(WaWaJiWindow, OnDargWawaJi, go, delta);
  RotateWawaJi(delta.x * InterfaceRoot::PixelSize());
}

void WaWaJiWindow::RotateWawaJi(float delta) {
  SCRIPTED(WaWaJiWindow, RotateWawaJi, delta);
  constexpr float kRounding = 0.01f;  // a view at the limit must be able to turn back
  Node* view = CameraGo->node;
  const float yaw = YawOf(*CameraGo);
  if (std::abs(yaw) <= kWidestOrbit + kRounding)
    return view->Orbit(WaWaJiRotationPos->Position(), {0, 1, 0}, MoveSpeed * delta);
  // Beyond the limit the view is set exactly to the end of its orbit and this drag is dropped; the
  // next one turns it again from 90 degrees.
  view->SetLocalPosition(yaw > 0 ? lastRightCameraPos : latLeftCameraPos);
  view->SetAngles(yaw > 0 ? eulerAnglesMax : eulerAnglesMin);
}
