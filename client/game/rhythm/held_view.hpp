#pragma once
#include "engine/graphics/camera.hpp"
#include "engine/widgets/widget.hpp"

class DanceGame;

// While a match's camera is fixed, keeps all dancers and their names visible between the ranking and the
// buttons: on narrow screens it moves back and aside.
class HeldView : public Component {
 public:
  Ref<Widget> ranking, buttons;  // at the left and at the right

  void OnEnable() override;

 private:
  struct DancerBounds {                    // bounds of the dancers, seen from the held camera
    float left = 0, right = 0, depth = 0;  // in world units
    float leftWords = 0, rightWords = 0;   // half the width of the outermost names, in layout units
    float top = 0;                         // top of the names
  };
  void Step();
  std::optional<DancerBounds> Measure(const DanceGame& game, const Camera& camera) const;
  Vector3 CameraOffsetFor(const DancerBounds& dancers, const Camera& camera) const;

  bool isHeld = false;
  Vector3 way{0};  // offset from the scene's fixed position
};
