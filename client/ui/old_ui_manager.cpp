/*
 * Swaps screen groups that are loaded from templates. ChangeGroup clears the old nodes, records
 * the new group and queues Show, which loads the group three frames later and may call a method on
 * it. Both load through Load, which turns a missing template into an exception. The view queries
 * use the camera found once in the constructor.
 */
#include "client/ui/old_ui_manager.hpp"

#include "client/core/game.hpp"
#include "client/core/path_manager.hpp"
#include "client/core/singleton.hpp"
#include "client/resources/resource_manager.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/objects/world.hpp"
#include "engine/templates/template.hpp"

namespace Old {

CLASS(UIManager, LuaObjectBase);
METHODS(UIManager, Penetration, Scale, Root, Camera, BottomCamera, Current, BottomRoot);

UIManager& UIManager::Instance() {
  static UIManager* instance;
  if (!instance) {
    instance = new UIManager;
    // The deleter also resets the pointer, so a later call builds a new manager that looks up its
    // nodes again.
    Singletons::Made([] { delete std::exchange(instance, nullptr); });
  }
  return *instance;
}

// The scale is taken once: a 1920 x 960 screen gives (2, 1.5). Without "NormalUI", root and camera
// stay null, and GetViewPosition needs that camera.
UIManager::UIManager()
    : normal(World::Find("NormalUI")),
      bottom(World::Find("BottomUI")),
      scale(static_cast<float>(Screen::Width()) / InterfaceRoot::kWidth,
            static_cast<float>(Screen::Height()) / InterfaceRoot::kHeight) {
  if (normal) {
    root = normal->Get<InterfaceRoot>();
    camera = normal->GetInChildren<InterfaceCamera>();
  }
  if (bottom) bottomCamera = bottom->GetInChildren<InterfaceCamera>();
}

Node* UIManager::Load(const std::string& path, Node* parent) {
  auto original = Assets::Load<Template>(path + ".tmpl");
  if (!original) throw std::runtime_error("there is no template " + path);
  Node* copy = original->Instantiate(parent);
  // Cuts the suffix of copies, so that the node bears the template's own name.
  copy->name.resize(copy->name.size() - Node::kCopySuffix.size());
  copy->SetActive(true);
  return copy;
}

void UIManager::ChangeGroup(UINames group, Value data) {
  SCRIPTED(UIManager, ChangeGroup, group, data);
  if (bottomNode) {
    DestroyNow(bottomNode.get());
    Common::ResourceManager::UnloadUnusedAssets();
  }
  DestroyNow(node.get());
  current = group;
  Game::Instance()->DelayFrames(
      3, MethodCallback3([this](Args pars) { Show(pars.Get<UINames>(0), pars[1]); }), {group, data});
  try {  // most groups have no companion
    // Loaded at once, while the group itself follows three frames later.
    bottomNode = Load(PathManager::Instance().GetUIPath(group) + "_Bottom", bottom.get());
  } catch (const std::exception&) {
  }
}

void UIManager::Show(UINames group, Value data) {
  SCRIPTED(UIManager, Show, group, data);
  try {
    node = Load(PathManager::Instance().GetUIPath(group), normal.get());
    if (!data.IsNone()) {
      const Args call = data.To<Args>();
      // The first component of the named class gets the call, and the search ends there.
      for (auto* component : node->AllInChildren<Component>())
        if (reflect::ClassInfo::Of(component).Is(reflect::ClassInfo::Find(call.Get<std::string>(0)))) {
          reflect::Call(component, call.Get<std::string>(1), {call[2]});
          break;
        }
    }
  } catch (const std::exception& error) {
    LogError(error.what());
    node = Load(PathManager::Instance().GetUIPath(previous), normal.get());
    current = previous;
    previous = group;
  }
}

Vector3 UIManager::GetViewPosition(Node* object) {
  SCRIPTED(UIManager, GetViewPosition, object);
  return GetViewPosition(object->Position());
}

Vector3 UIManager::GetViewPosition(Vector3 position) {
  SCRIPTED(UIManager, GetViewPosition, position);
  return camera->GetCamera()->WorldToViewport(position);
}

// Gives the same viewport coordinates as GetViewPosition, not pixels.
Vector3 UIManager::GetScreenPosition(Node* object) {
  SCRIPTED(UIManager, GetScreenPosition, object);
  return GetViewPosition(object);
}

}  // namespace Old
