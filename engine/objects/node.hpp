#pragma once
#include <memory>

#include "engine/objects/component.hpp"

class Scene;

// A named object in the world: a place in the tree, a transform, and components.
class Node final : public Object {
 public:
  static constexpr std::string_view kCopySuffix = "(Clone)";  // callers cut it off by its length

  explicit Node(std::string name = {},
                Node* parent = nullptr);         // null: at the top of the running scene
  static Node* MakePrototype(std::string name);  // in no scene: a template's original tree
  ~Node() override;

  std::string name, tag;
  int layer = 0;
  void SetLayerOfTree(int layer);

  // Tree
  Maybe<Node> Parent() const { return parent; }
  void SetParent(Node* parent, bool keepWorldPose = true);
  const std::vector<Node*>& Children() const { return children; }
  Node* Child(int index) const { return children.at(static_cast<std::size_t>(index)); }
  int ChildCount() const { return static_cast<int>(children.size()); }
  int SiblingIndex() const;
  void SetSiblingIndex(int index);
  Maybe<Node> Find(std::string_view path) const;  // "a/b": exact, hidden ones too
  Node* Need(std::string_view path) const;        // throws an error with the path if missing
  bool IsBelow(const Node* other) const;          // also true for `other` itself
  std::string Path() const;

  bool Active() const { return active; }  // own flag, whatever the parents'
  bool IsActive() const { return activeInTree; }
  void SetActive(bool on);

  // Components
  template <class T>
  T* Add() {
    auto* component = new T;
    Attach(component);
    return component;
  }
  Component* AddComponent(std::string_view className);  // throws for an unknown name
  void Attach(Component* component);                    // adds a component whose fields may be set already
  template <class T>
  Maybe<T> Get() const {
    for (auto* component : components)
      if (auto* found = dynamic_cast<T*>(component)) return found;
    return nullptr;
  }
  template <class T>
  T* Need() const {
    if (T* found = Get<T>()) return found;
    ThrowMissing(reflect::ScriptName(typeid(T)));
  }
  Maybe<Component> GetComponent(std::string_view className) const;
  template <class T>
  T* GetOrAdd() {
    if (T* found = Get<T>()) return found;
    return Add<T>();
  }
  template <class T>
  Maybe<T> GetInParents() const {  // on this node or the nearest ancestor
    for (auto* node = this; node; node = node->parent)
      if (T* found = node->Get<T>()) return found;
    return nullptr;
  }
  template <class T>
  Maybe<T> GetInChildren() const {  // on this node or the first descendant, hidden ones too
    if (T* found = Get<T>()) return found;
    for (auto* child : children)
      if (T* found = child->GetInChildren<T>()) return found;
    return nullptr;
  }
  template <class T>
  T* NeedInChildren() const {
    if (T* found = GetInChildren<T>()) return found;
    ThrowMissing(reflect::ScriptName(typeid(T)));
  }
  template <class T>
  std::vector<T*> AllInChildren() const {  // in the order of the tree, hidden ones too
    std::vector<T*> all;
    Visit([&](const Node& node) {
      for (auto* component : node.components)
        if (auto* found = dynamic_cast<T*>(component)) all.push_back(found);
    });
    return all;
  }
  const std::vector<Component*>& Components() const { return components; }
  template <class F>
  void Visit(F visit) const {
    visit(*this);
    for (std::size_t i = 0; i < children.size(); ++i) children[i]->Visit(visit);
  }

  // Calls a method by name on all components that have it, if any.
  void Tell(std::string_view method, const std::vector<Value>& arguments = {});
  void TellParents(std::string_view method, const std::vector<Value>& arguments = {});
  void TellTree(std::string_view method, const std::vector<Value>& arguments = {});

  // Copies the whole tree; references inside it point into the copy. Keeps local pose and active flags.
  // Without `parent` it goes under the original's parent, if any, else to the top of the running scene.
  Node* Copy(Node* parent = nullptr) const;

  // Transform: local values, and world values computed from them.
  const Vector3& LocalPosition() const { return position; }
  const Quaternion& LocalRotation() const { return rotation; }
  const Vector3& LocalScale() const { return scale; }
  Vector3 LocalAngles() const { return ToEuler(rotation); }
  void SetLocalPosition(const Vector3& value);
  void SetLocalRotation(const Quaternion& value);
  void SetLocalScale(const Vector3& value);
  void SetLocalAngles(const Vector3& degrees) { SetLocalRotation(FromEuler(degrees)); }
  void ResetLocal();
  Vector3 Position() const { return Vector3(World()[3]); }
  Quaternion Rotation() const;
  Vector3 WorldScale() const;
  Vector3 Angles() const { return ToEuler(Rotation()); }
  void SetPosition(const Vector3& value);
  void SetRotation(const Quaternion& value);
  void SetAngles(const Vector3& degrees) { SetRotation(FromEuler(degrees)); }
  const Matrix& World() const;
  std::uint32_t MoveCount() const { return World(), moves; }  // grows after changes of the world pose
  Vector3 ToWorld(const Vector3& local) const;
  Vector3 ToLocal(const Vector3& world) const;
  Vector3 Up() const { return Rotation() * Vector3(0, 1, 0); }
  Vector3 Forward() const { return Rotation() * Vector3(0, 0, 1); }
  Vector3 Right() const { return Rotation() * Vector3(1, 0, 0); }
  void LookAt(const Vector3& point, const Vector3& up = {0, 1, 0});
  void Turn(const Vector3& axis, float degrees);                         // about a local axis
  void Orbit(const Vector3& point, const Vector3& axis, float degrees);  // about a point of the world

  void End() override;

  std::weak_ptr<void> templateOf;  // for prototypes: the template that owns this tree
  std::shared_ptr<void> origin;    // for copies: keeps the template loaded

 private:
  friend class Component;
  friend class Scene;
  friend class World;
  friend struct NodeFields;
  struct PrototypeTag {};
  Node(std::string name, PrototypeTag);
  [[noreturn]] void ThrowMissing(std::string_view what) const;
  void Detach();
  void MarkDirty();
  void Refresh();  // updates the tree after a change of flags or parent
  void WakeTree();
  void RefreshComponentsInTree();
  Node* CopyTree(std::unordered_map<const Object*, Object*>& copies) const;

  Node* parent = nullptr;
  Scene* scene = nullptr;  // set only for top nodes
  std::vector<Node*> children;
  std::vector<Component*> components;
  bool active = true, live = false, activeInTree = false;
  bool ending = false;  // components added now are never woken, so their OnDestroy cannot add more

  Vector3 position{0}, scale{1};
  Quaternion rotation{1, 0, 0, 0};
  mutable Matrix world{1};
  mutable bool dirty = true;
  mutable std::uint32_t moves = 0;
};
