/*
 * Indexes a figure's skeleton by bone name in Wake, then lets GetBone search that index and Carry
 * use it to hang the skinned meshes of another part on this figure.
 */
#include "client/world/avatar/bones.hpp"

#include "client/core/prefab_manager.hpp"
#include "engine/graphics/renderer.hpp"

CLASS(Bones, LuaBehaviour);

void Bones::Wake() {
  LuaBehaviour::Wake();
  bones.clear();
  for (Node* child : node->Children()) {
    if (!child->name.starts_with("Bip")) continue;
    skeleton = child;
    // try_emplace keeps the first bone met under a name, so later duplicates are ignored.
    child->Visit([this](const Node& bone) { bones.try_emplace(bone.name, const_cast<Node*>(&bone)); });
    break;
  }
}

Maybe<Node> Bones::GetBone(std::string name) {
  SCRIPTED(Bones, GetBone, name);
  auto found = bones.find(name);
  return found == bones.end() ? nullptr : found->second.get();
}

Node* Bones::Carry(std::string name, Node* part) {
  SCRIPTED(Bones, Carry, name, part);
  Node* site = PrefabManager::CreateEmptyObject(name, node, true);
  auto own = [this](const Ref<Node>& bone) { return Ref<Node>(bone ? GetBone(bone->name) : nullptr); };
  for (auto* mesh : part->AllInChildren<SkinnedMesh>()) {
    if (mesh->bones.empty()) mesh->Bind(skeleton.get());  // a part without its own skeleton
    mesh->rootBone = own(mesh->rootBone);
    // Bones are matched by name alone, and one that this skeleton lacks becomes null.
    for (auto& bone : mesh->bones) bone = own(bone);
    mesh->node->SetParent(site, false);
    mesh->node->SetLocalPosition(Vector3(0));
  }
  Destroy(part);
  return site;
}
