#pragma once
#include "engine/objects/node.hpp"

// Copies of templates.
class PrefabManager : public Object {
 public:
  // Returns an active copy of the template at `path` (without ".prefab"), with its name; none if it is
  // missing.
  static Maybe<Node> Load(std::string path, Node* parent = nullptr);
  static Maybe<Node> Load(std::string name, std::string path, Node* parent);
  // Keeps the original's local pose and active state. By default a sibling of the original.
  static Node* Instantiate(Node* original, Node* parent = nullptr);

  static Node* CreateEmptyObject(std::string name, Vector3 position);  // a root at `position`
  // With `attach` a child at its origin, else a sibling with the same pose and scale.
  static Node* CreateEmptyObject(std::string name, Node* transform, bool attach);
  static Node* CreateEmptyObject(std::string name, Node* parent);
};

// A pool of reusable copies of a template.
class ObjectPool : public Object {
 public:
  ObjectPool(Node* original, Node* parent, int count);
  Node* GetItem();  // shown
  void FreeAll();   // hidden again

 private:
  Node* Make();
  Ref<Node> original, parent;
  std::vector<Ref<Node>> free, used;
};
