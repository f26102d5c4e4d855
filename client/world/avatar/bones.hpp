#pragma once
#include <unordered_map>

#include "client/core/lua_behaviour.hpp"

// The bones of a figure by name. It sits on the body; the skeleton is the first child whose name begins with
// "Bip".
class Bones : public LuaBehaviour {
 public:
  Maybe<Node> GetBone(std::string name);  // none when the skeleton lacks it
  // An object of that name below the figure, with the part's meshes, which follow its bones from now on.
  Node* Carry(std::string name, Node* part);
  void Wake() override;

 private:
  Ref<Node> skeleton;
  std::unordered_map<std::string, Ref<Node>> bones;
};
