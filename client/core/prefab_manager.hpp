#pragma once
#include "engine/objects/node.hpp"

// Creates copies of templates.
class PrefabManager : public Object {
 public:
  // Returns an active copy of the template at `path` (without ".prefab"), under the template's name; none if
  // the template is missing.
  static Maybe<Node> Load(std::string path, Node* parent = nullptr);
  static Maybe<Node> Load(std::string name, std::string path, Node* parent);
  // Copies a node, with its local pose and active state; by default as a sibling.
  static Node* Instantiate(Node* original, Node* parent = nullptr);

  static Node* CreateEmptyObject(std::string name, Vector3 position);  // creates a root node at `position`
  // With `attach`, creates a child at the origin of `transform`, else a sibling with the same pose and scale.
  static Node* CreateEmptyObject(std::string name, Node* transform, bool attach);
  static Node* CreateEmptyObject(std::string name, Node* parent);
};

// A pool of reusable copies of a template.
class ObjectPool : public Object {
 public:
  ObjectPool(Node* original, Node* parent, int count);
  Node* GetItem();  // returns a visible copy
  void FreeAll();   // hides all copies, for reuse

 private:
  Node* Make();
  Ref<Node> original, parent;
  std::vector<Ref<Node>> free, used;
};
