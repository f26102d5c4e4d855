#include "client/world/avatar/bones.hpp"

CLASS(Bones, LuaBehaviour);

void Bones::Wake() {
  LuaBehaviour::Wake();
  bones.clear();
  for (Node* child : node->Children()) {
    if (!child->name.starts_with("Bip")) continue;
    skeleton = child;
    child->Visit([this](const Node& bone) { bones.try_emplace(bone.name, const_cast<Node*>(&bone)); });
    break;
  }
}

Node* Bones::GetBone(std::string name) {
  SCRIPTED(Bones, GetBone, name);
  auto found = bones.find(name);
  return found == bones.end() ? nullptr : found->second.get();
}
