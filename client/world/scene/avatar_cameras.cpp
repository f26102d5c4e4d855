/*
 * Shows live 3D models inside windows by giving each model a camera whose viewport follows two
 * corner nodes. AvatarCameras makes such a camera from a template, hands the corners to its
 * Viewport and remembers the camera's id until DelCamera. From then on the Viewport decides in
 * each LateUpdate whether the camera draws or is listed in the shared set Cover::still, with a
 * picture in its place if the rectangle is shown. ThreeDUI separately keeps 3D objects by window
 * name, replacing an older one when the same name is added again.
 */
#include "client/world/scene/avatar_cameras.hpp"

#include "client/core/path_manager.hpp"
#include "client/core/prefab_manager.hpp"
#include "client/world/avatar/baby.hpp"
#include "client/world/avatar/role.hpp"
#include "engine/graphics/cover.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/widgets/drawn.hpp"

CLASS(Viewport, Component);
FIELDS(Viewport, sourceCamera, topLeft, bottomRight);
CLASS(AvatarCameras, LuaBehaviour);
FIELDS(AvatarCameras, Instance, m_CameraItem, m_CameraGrid);
CLASS(ThreeDUI, LuaBehaviour);
FIELDS(ThreeDUI, Instance, Camera3D);
CLASS(ThreeDUIObject, LuaBehaviour);
CLASS(WorldToViewport, LuaBehaviour);
FIELDS(WorldToViewport, camera);

void Viewport::LateUpdate() {
  const auto shown = node->Get<Camera>();
  if (!shown || !sourceCamera || !topLeft || !bottomRight) return;
  Vector3 a = sourceCamera->WorldToScreen(topLeft->Position()),
          b = sourceCamera->WorldToScreen(bottomRight->Position());
  auto width = static_cast<float>(Screen::Width()), height = static_cast<float>(Screen::Height());
  // Screen y grows upwards, so the lower edge comes from the bottom right corner. On a screen of
  // 1000 by 500, corners at (100, 400) and (300, 100) give {0.1, 0.2, 0.2, 0.6}.
  shown->viewport = {a.x / width, b.y / height, (b.x - a.x) / width, (a.y - b.y) / height};
  // A camera that a script has switched off leaves no picture.
  const bool isSeen = topLeft->IsActive();
  // OnDisable doubles as the way back to live drawing. It runs on every uncovered frame, so it
  // must do no harm when nothing is paused.
  if (!shown->Enabled() || (isSeen && !IsCovered(shown->PixelRect()))) return OnDisable();
  if (isSeen) UpdateStillPicture(*shown);
  // Keeps the id in `covered`, so that OnDisable can take out the same entry without needing the
  // camera.
  Cover::still.insert(covered = shown->Id());
}

bool Viewport::IsCovered(const Rect& area) const {
  // Ignored: brief effects, and the name below a couple.
  static const std::set<std::string> beside{"EffectWindow", "CoupleNameWindow"};
  // Climbs to the direct child of the source camera's node, which is the window. A part that is
  // not below that camera gives null and so cannot cover anything.
  auto windowOf = [this](const Node* part) {
    while (part && part->Parent() != sourceCamera->node) part = part->Parent();
    return part;
  };
  const Node* own = windowOf(topLeft.get());
  const auto panel = own ? own->Get<Panel>() : nullptr;
  // Without a panel on its own window there is no order to compare, and the rectangle counts as
  // uncovered.
  return panel && HasVisibleWidgetIn(area, [&](const Panel& other) {
           const Node* window =
               other.OrderOfContent() > panel->OrderOfContent() ? windowOf(other.node) : nullptr;
           return window && window != own && !beside.contains(window->name);
         });
}

// Restarts the blinking, so that the still picture has open eyes.
template <class Figure>
static void OpenEyes(const Node& shown) {
  for (auto* figure : shown.AllInChildren<Figure>()) figure->StopExpression(), figure->PlayExpression();
}

void Viewport::OnDisable() {
  // The exchange resets the id to 0, so a second call does not remove an entry again.
  Cover::still.erase(std::exchange(covered, 0));
  DropStillPicture();
}

void Viewport::DropStillPicture() {
  if (still) Destroy(still);
  still = nullptr;
}

// Takes a still picture, and again whenever the model's meshes change.
void Viewport::UpdateStillPicture(const Camera& shown) {
  constexpr int kInFront = 100;  // above the window's widgets
  std::vector<const Mesh*> meshes;
  // Only the addresses of meshes are collected and compared. A new pose of the same meshes
  // therefore keeps the picture, while changed clothes or a model that has finished loading renews
  // it.
  for (auto* part : node->AllInChildren<Renderer>())
    if (part->IsActive() && part->Shape()) meshes.push_back(part->Shape()->get());
  if (still && meshes == kept) return;
  DropStillPicture();
  kept = std::move(meshes);
  // Must come before Screen::Portrait below, which takes the picture.
  OpenEyes<Role>(*node), OpenEyes<Baby>(*node);
  const auto place = topLeft->Parent();
  // The picture is a sibling of the corner node, so both corners are converted to that parent's
  // space. Corners at (-100, 150) and (100, -150) give a centre of (0, 0) and a size of 200 by
  // 300.
  const Vector3 a = place->ToLocal(topLeft->Position()), b = place->ToLocal(bottomRight->Position());
  still = Widget::AddChild(place);
  still->name = "Still";
  still->SetLocalPosition((a + b) / 2.0f);
  auto* image = still->Add<Image>();
  image->SetTexture(std::make_shared<Texture>(Screen::Portrait(shown)));
  image->SetSize(static_cast<int>(b.x - a.x), static_cast<int>(a.y - b.y));
  image->SetDepth(kInFront);
}

void AvatarCameras::Wake() {
  LuaBehaviour::Wake();
  Instance = this;
}

Camera* AvatarCameras::AddCamera(Camera* sourceCamera, Node* topleft, Node* bottomright) {
  SCRIPTED(AvatarCameras, AddCamera, sourceCamera, topleft, bottomright);
  Node* item = PrefabManager::Instantiate(m_CameraItem.get(), node);
  item->SetActive(true);
  // The corners and the source camera must be set before LateUpdate is called, as it returns early
  // while one of them is missing.
  auto* viewport = item->GetOrAdd<Viewport>();
  viewport->sourceCamera = sourceCamera;
  viewport->topLeft = topleft;
  viewport->bottomRight = bottomright;
  viewport->LateUpdate();  // sets the viewport before this frame is drawn
  auto* camera = item->Need<Camera>();
  cameras.insert(camera->Id());
  if (m_CameraGrid) m_CameraGrid->Reposition();
  return camera;
}

void AvatarCameras::DelCamera(Camera* camera) {
  SCRIPTED(AvatarCameras, DelCamera, camera);
  // The id is read before the node is destroyed. The camera must not be null.
  cameras.erase(camera->Id());
  camera->node->SetActive(false);  // at once, so that a model still loading is not shown
  Destroy(camera->node);
}

void ThreeDUI::Wake() {
  LuaBehaviour::Wake();
  Instance = this;
  Camera3D = node->GetInChildren<Camera>();
}

Node* ThreeDUI::Add3DUI(UINames uiName) {
  SCRIPTED(ThreeDUI, Add3DUI, uiName);
  std::string name = NameOf(uiName);
  Node* item = PrefabManager::Load(PathManager::Instance().GetUIPrefabPath(name), node);
  // For a new name this makes an empty entry, which the check below passes over. For a known one,
  // the old object is destroyed so that it is not left behind without an owner.
  auto& known = items[name];
  if (known) Destroy(known);
  known = item;
  return item;
}
void ThreeDUI::Add3DUI(Node* go) {
  SCRIPTED(ThreeDUI, Add3DUI, go);
  // The object is not entered in `items`, so Remove3DUI cannot find it and whoever added it must
  // remove it.
  go->SetParent(node, false);
}

void ThreeDUI::Remove3DUI(UINames uiName) {
  SCRIPTED(ThreeDUI, Remove3DUI, uiName);
  auto found = items.find(NameOf(uiName));
  if (found == items.end()) return;
  Destroy(found->second);
  items.erase(found);
}

void ThreeDUIObject::OnEnable() {
  constexpr float kUsual = 1.5f;
  float aspect = static_cast<float>(Screen::Width()) / static_cast<float>(Screen::Height());
  // At 4:3 the aspect is 1.333 and the scale 1.5 / 1.333 = 1.125. Screens of 3:2 or wider keep the
  // scale they have.
  if (aspect < kUsual) node->SetLocalScale({kUsual / aspect, kUsual / aspect, 1});
}

void WorldToViewport::OnEnable() {
  Vector3 place = camera->WorldToViewport(node->Position());
  LogInfo(Format("({0}, {1}, {2})", place.x, place.y, place.z));
}
