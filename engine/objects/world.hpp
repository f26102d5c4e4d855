#pragma once
#include "engine/objects/node.hpp"

// Top nodes that are loaded and removed together.
class Scene {
 public:
  explicit Scene(std::string name) : name(std::move(name)) {}
  const std::string name;
  const std::vector<Node*>& Roots() const { return roots; }

 private:
  friend class Node;
  friend class World;
  void End();
  std::vector<Node*> roots;
  bool ending = false;
};

// All scenes, and the frame loop.
class World {
 public:
  // The phases of a frame. Drawing, animation, touches and sound register with On().
  enum class Phase { Input, FixedStep, Update, Animate, Late, Draw, After };
  static void On(Phase phase, std::string name, std::function<void()> step,
                 int order = 0);  // lower `order` runs first

  static void Frame(double seconds);  // `seconds` since the previous frame
  static void Pause(bool paused);     // calls OnPause; the next frame counts as 0 seconds
  static void Focus(bool gained);
  static void Quit();
  static void Post(
      std::function<void()> call);  // from any thread: runs on the main thread at the start of the next frame

  static Scene& RunningScene();     // new top nodes are added to it
  static Scene& PersistentScene();  // stays when scenes change
  static void KeepAcrossScenes(Node* node);
  static Scene* FindScene(std::string_view name);
  static const std::vector<std::unique_ptr<Scene>>& Scenes();
  static Scene& Open(std::string name,
                     bool additive);  // opens an empty scene; unless additive, only the persistent one stays
  static void Close(std::string_view name);
  static void Clear();  // ends everything, the persistent scene too

  // Active nodes only. "/TopUI/Camera" starts at the top, "Camera" is found anywhere.
  static Maybe<Node> Find(std::string_view path);
  static Maybe<Node> FindByTag(std::string_view tag);
  static inline std::uint32_t parentChanges = 0;  // grows when nodes move in the tree, or panels change

  template <class T>
  static Maybe<T> FindComponent() {
    for (auto& scene : Scenes())
      for (auto* root : scene->Roots())
        for (T* found : root->template AllInChildren<T>())
          if (found->IsActive()) return found;
    return nullptr;
  }

 private:
  friend class Component;
  static void RegisterForUpdates(Component* component);
};
