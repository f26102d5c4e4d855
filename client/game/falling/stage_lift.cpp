#include "client/game/falling/stage_lift.hpp"

#include "client/world/scene/camera_control.hpp"
#include "engine/animation/tween.hpp"
#include "engine/objects/world.hpp"

CLASS(StageLift, Component);
FIELDS(StageLift, middle, zoom, seconds);

void StageLift::OnEnable() {
  static Ref<StageLift> shown;
  static std::once_flag once;
  std::call_once(once, [] {  // runs after the camera's clips, before the name boards
    auto step = [] {
      if (shown && shown->IsActive() && shown->camera) shown->ExtendViewUpwards();
    };
    World::On(World::Phase::Animate, "the lifted stage", step, 1);
  });
  shown = this;
  share = 0;
  camera = CameraControl::Instance ? CameraControl::Instance->MainCamera() : nullptr;
}

void StageLift::Update() {
  RestoreView();  // clips blend from the camera's own view
  share = std::min(share + Time::Frame() / seconds, 1.0f);
}

// Extends the view above the screen's upper edge.
void StageLift::ExtendViewUpwards() {
  const float eased = Eased(Ease::InOut, share), height = 2 * std::lerp(0.5f, middle, eased);
  RestoreView();
  own = camera->fieldOfView;
  const float half = std::tan(glm::radians(own) / 2) * height / std::lerp(1.0f, zoom, eased);
  camera->fieldOfView = widened = glm::degrees(2 * std::atan(half));
  camera->viewport.height = height;
}

void StageLift::RestoreView() {
  if (!camera) return;
  if (camera->fieldOfView == widened) camera->fieldOfView = own;  // unless other code changed it
  camera->viewport.height = 1;
}
