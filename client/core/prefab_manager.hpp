#pragma once
#include "engine/objects/node.hpp"

// Copies of templates.
class PrefabManager : public Object {
 public:
  // A shown copy of the template at that path (without its ".prefab"), under its own name; none when it is
  // missing.
  static Maybe<Node> Load(std::string path, Node* parent = nullptr);
  static Maybe<Node> Load(std::string name, std::string path, Node* parent);
  // Keeps the original's local pose and active state. Without a parent it goes under the original's own.
  static Node* Instantiate(Node* original, Node* parent = nullptr);

  static Node* CreateEmptyObject(std::string name, Vector3 position);  // at the top, at that place
  // Attached: a child at its origin. Else beside it, with its position, rotation and scale.
  static Node* CreateEmptyObject(std::string name, Node* transform, bool attach);
  static Node* CreateEmptyObject(std::string name, Node* parent);
};

// Copies of one template that are used again and again.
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
