#pragma once
#include <functional>

#include "client/ui/ui_window.hpp"
#include "client/world/avatar/baby.hpp"
#include "engine/graphics/camera.hpp"

// A baby in a window, before a camera of its own. The window closes it when it closes.
namespace BabyPreview {

// For the rectangle between "TopLeft" and "BottomRight" below that child.
Camera* Open(UIWindow& window, const std::string& area);
void Close(Ref<Camera>& camera);  // with the baby; none is fine

struct Place {
  Vector3 position = Vector3(0, -0.1f, 0.625f) * Baby::kScale;
  bool isSized = true;  // grown ones stand smaller, so that all fit
};
// `done` gets it as soon as its files are here, and never once the camera has gone.
void Show(Camera* camera, std::shared_ptr<BabyData> data, std::function<void(Baby*)> done, Place place = {});

}  // namespace BabyPreview
