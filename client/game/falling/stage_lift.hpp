#pragma once
#include "engine/graphics/camera.hpp"

// While its object is shown, the stage's camera shows the dancers smaller and higher: beyond the end of the
// lanes, not behind the notes. The camera's own moves go on as in every mode.
class StageLift : public Component {
 public:
  float middle = 0.5f;  // height of the view's middle, as a share of the screen
  float zoom = 1;
  float seconds = 1;  // duration of the move

  void OnEnable() override;
  void Update() override;
  void OnDisable() override { RestoreView(); }

 private:
  void ExtendViewUpwards();
  void RestoreView();

  Ref<Camera> camera;
  float share = 0;             // progress of the move, 0 to 1
  float own = 0, widened = 0;  // the camera's own field of view, and the widened one
};
