/*
 * Shows a role in front of a camera of its own, which is placed by two corner nodes. Show builds
 * both, and OnDisable gives the camera back, so each time the component is enabled again it needs
 * a new Show.
 */
#include "client/rooms/result/window_figure.hpp"

#include "client/core/prefab_manager.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/scene/avatar_cameras.hpp"

CLASS(WindowFigure, LuaBehaviour);
FIELDS(WindowFigure, topLeft, bottomRight, place);

void WindowFigure::Show(std::shared_ptr<RoleData> data, std::string clip) {
  SCRIPTED(WindowFigure, Show, data, clip);
  // A second call changes nothing while the camera exists, even with other data or another clip.
  if (camera || !IsActive()) return;
  camera = AvatarCameras::Instance->AddCamera(node->GetInParents<Camera>(), topLeft.get(), bottomRight.get());

  auto looks = RoleData::CreateFormData(data);
  // Mount, pet and baby are taken away so that the avatar stands alone.
  looks->SetMountID(0);
  looks->PetID = 0;
  looks->PetInfo = nullptr;
  looks->BabyInfo = nullptr;
  Role* role = PrefabManager::Load("Avatar/Role", camera->node)->GetOrAdd<Role>();
  role->SetData(looks, true, false);
  role->ShowName(false, true);
  role->node->SetLayerOfTree(camera->node->layer);
  role->node->SetLocalPosition(place);
  role->node->SetLocalAngles({0, 180, 0});
  role->PlayAnimation(clip, 0, 0, 1, false);
}

void WindowFigure::OnDisable() {
  LuaBehaviour::OnDisable();
  if (camera && AvatarCameras::Instance) AvatarCameras::Instance->DelCamera(camera.get());
  // Show tests this reference, so clearing it lets the figure be built again.
  camera = nullptr;
}
