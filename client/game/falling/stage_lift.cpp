#include "client/world/scene/camera_control.hpp"
#include "engine/animation/tween.hpp"
#include "engine/objects/world.hpp"

// While its object is shown, the stage's camera shows the dancers smaller and higher: beyond the end of the
// lanes, not behind the notes. The camera's own moves go on as in every mode.
class StageLift : public Component {
 public:
  float middle = 0.5f;  // where the middle of the view goes, as a share of the screen's height
  float zoom = 1;
  float seconds = 1;  // to get there

  void OnEnable() override {
    // Between the camera's clips and the name boards, which follow what it sees.
    [[maybe_unused]] static const bool joined =
        (World::On(World::Phase::Animate, "the lifted stage", LiftShown, 1), true);
    shown = this;
    share = 0;
    camera = CameraControl::Instance ? CameraControl::Instance->MainCamera() : nullptr;
  }
  void Update() override {
    Lower();
    share = std::min(share + Time::Frame() / seconds, 1.0f);
  }
  void OnDisable() override { Lower(); }

 private:
  static void LiftShown() {
    if (shown && shown->IsActive() && shown->camera) shown->Lift();
  }
  // The view grows over the screen's upper edge.
  void Lift() {
    const float eased = Eased(Ease::InOut, share), height = 2 * std::lerp(0.5f, middle, eased);
    Lower();
    own = camera->fieldOfView;
    const float half = std::tan(glm::radians(own) / 2) * height / std::lerp(1.0f, zoom, eased);
    camera->fieldOfView = widened = glm::degrees(2 * std::atan(half));
    camera->viewport.height = height;
  }
  void Lower() {
    if (!camera) return;
    if (camera->fieldOfView == widened) camera->fieldOfView = own;  // else somebody has chosen another view
    camera->viewport.height = 1;
  }

  static inline Ref<StageLift> shown;
  Ref<Camera> camera;
  float share = 0, own = 0, widened = 0;
};
CLASS(StageLift, Component);
FIELDS(StageLift, middle, zoom, seconds);
