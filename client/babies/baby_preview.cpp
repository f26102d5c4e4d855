/*
 * Shows a baby through a camera added for one rectangle of a window. Show first fetches the files
 * for the baby's stage and builds the model only if they are here and the camera's node is still
 * active; otherwise `done` is not called.
 */
#include "client/babies/baby_preview.hpp"

#include "client/resources/optional_files.hpp"
#include "client/world/scene/avatar_cameras.hpp"

Camera* BabyPreview::Open(UIWindow& window, const std::string& area) {
  return AvatarCameras::Instance->AddCamera(window.GetParentComponent<Camera>(),
                                            window.GetChild(area + "/TopLeft"),
                                            window.GetChild(area + "/BottomRight"));
}

void BabyPreview::Close(Ref<Camera>& camera) {
  // The camera system may be gone before the window, so only the reference is cleared then.
  if (camera && AvatarCameras::Instance) AvatarCameras::Instance->DelCamera(camera.get());
  camera = nullptr;
}

void BabyPreview::Show(Camera* camera, std::shared_ptr<BabyData> data, Callback<void(Baby*)> done,
                       Place place) {
  const auto show = [=](bool isHere) {
    const bool isShown = camera->node->IsActive();  // the window may have closed in this frame
    Baby* baby = isHere && isShown ? Baby::CreateBaby(data, camera->node, true) : nullptr;
    if (!baby) return;
    baby->node->SetLocalPosition(place.position);
    baby->node->SetLocalAngles({0, -180, 0});
    // Stage 2 is shown at 0.85 and stage 3 at 0.7, other stages at full size; without isSized the
    // scale is always 1.
    const float size = data->evol == 3 ? 0.7f : data->evol == 2 ? 0.85f : 1;
    baby->node->SetLocalScale(Vector3(place.isSized ? size : 1));
    done(baby);
  };
  OptionalFiles::Fetch(camera->node, Baby::PathOf(data->evol), {camera, show});
}
