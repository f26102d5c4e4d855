#pragma once
#include "client/ui/ui_window.hpp"
#include "client/world/avatar/baby.hpp"
#include "engine/graphics/camera.hpp"

// Shows a baby in a window, by a camera of its own. The closing window calls Close.
namespace BabyPreview {

// Films the rectangle between "TopLeft" and "BottomRight" below `area`.
Camera* Open(UIWindow& window, const std::string& area);
void Close(Ref<Camera>& camera);  // also destroys the baby; accepts null

struct Place {
  Vector3 position = Vector3(0, -0.1f, 0.625f) * Baby::kScale;
  bool isSized = true;  // older babies are scaled down to fit
};
// Calls `done` once the baby's files are here, but never after the camera has gone.
void Show(Camera* camera, std::shared_ptr<BabyData> data, Callback<void(Baby*)> done, Place place = {});

}  // namespace BabyPreview
