#pragma once
#include <unordered_map>

#include "client/core/lua_behaviour.hpp"

// Finds the bones of a figure by name. Sits on the body, whose first child named "Bip..." is the skeleton.
class Bones : public LuaBehaviour {
 public:
  Maybe<Node> GetBone(std::string name);  // none when the skeleton lacks it
  // Moves the part's skinned meshes to a child `name`, bound to the figure's bones, and destroys `part`.
  Node* Carry(std::string name, Node* part);
  void Wake() override;

 private:
  Ref<Node> skeleton;
  std::unordered_map<std::string, Ref<Node>> bones;
};
