/*
 * Creates nodes from template assets, from existing nodes or empty, and keeps pools of copies for
 * reuse. PrefabManager holds no state. An ObjectPool moves its copies between two lists: GetItem
 * takes from `free`, or makes a copy if none is left, and FreeAll returns the used ones together.
 * The pool holds weak references, so nodes may be destroyed elsewhere without telling it.
 */
#include "client/core/prefab_manager.hpp"

#include "engine/base/missing.hpp"
#include "engine/templates/template.hpp"

CLASS(PrefabManager, Object);
MAY_BE_NONE(PrefabManager, Load, parent);
MAY_BE_NONE(PrefabManager, Instantiate, parent);
MAY_BE_NONE(PrefabManager, CreateEmptyObject, parent);
RECORD(ObjectPool);
CONSTRUCTOR(ObjectPool, Node*, Node*, int);
MAY_BE_NONE(ObjectPool, new, 2);

Maybe<Node> PrefabManager::Load(std::string path, Node* parent) {
  SCRIPTED_STATIC(PrefabManager, Load, path, parent);
  std::string name = Replace(path, "\\", "/");
  auto found = Assets::Find<Template>(name + ".prefab");
  // The ".prefab" file wins if both exist.
  if (!found) found = Assets::Find<Template>(name + ".tmpl");
  // Reports the path without an extension, as neither file was found.
  if (!found) return Missing::Report("template", name), nullptr;
  Node* copy = found->Instantiate(parent);
  // Copying adds a suffix to the name; it is cut off so that the node can be found under the
  // template's name.
  if (copy->name.ends_with(Node::kCopySuffix))
    copy->name.resize(copy->name.size() - Node::kCopySuffix.size());
  copy->SetActive(true);
  return copy;
}
Maybe<Node> PrefabManager::Load(std::string name, std::string path, Node* parent) {
  SCRIPTED_STATIC(PrefabManager, Load, name, path, parent);
  Node* copy = Load(path, parent);
  if (copy) copy->name = name;
  return copy;
}

Node* PrefabManager::Instantiate(Node* original, Node* parent) {
  SCRIPTED_STATIC(PrefabManager, Instantiate, original, parent);
  return Ref<Node>(original)->Copy(parent);
}

Node* PrefabManager::CreateEmptyObject(std::string name, Vector3 position) {
  SCRIPTED_STATIC(PrefabManager, CreateEmptyObject, name, position);
  auto* node = new Node(std::move(name));
  node->SetPosition(position);
  return node;
}

Node* PrefabManager::CreateEmptyObject(std::string name, Node* transform, bool attach) {
  SCRIPTED_STATIC(PrefabManager, CreateEmptyObject, name, transform, attach);
  if (attach) return new Node(std::move(name), transform);
  // The new node shares the parent of `transform`, so an equal local scale gives an equal size.
  // Position and rotation are set after the parent is known.
  auto* node = new Node(std::move(name), transform->Parent());
  node->SetPosition(transform->Position());
  node->SetRotation(transform->Rotation());
  node->SetLocalScale(transform->LocalScale());
  return node;
}

Node* PrefabManager::CreateEmptyObject(std::string name, Node* parent) {
  SCRIPTED_STATIC(PrefabManager, CreateEmptyObject, name, parent);
  return new Node(std::move(name), parent);
}

// Fills the pool in advance; with a count of 0 copies are made on demand.
ObjectPool::ObjectPool(Node* original, Node* parent, int count) : original(original), parent(parent) {
  for (int i = 0; i < count; ++i) {
    free.push_back(Make());
    // A copy takes over the active state of its original, so it has to be hidden explicitly.
    free.back()->SetActive(false);
  }
}

Node* ObjectPool::Make() { return PrefabManager::Instantiate(original.get(), parent.get()); }

Node* ObjectPool::GetItem() {
  SCRIPTED(ObjectPool, GetItem);
  // Must come before the test for an empty list, or GetItem could hand out a null node.
  std::erase_if(free, [](auto& node) { return !node; });  // drops copies destroyed with their parent
  Node* node;
  if (free.empty()) {
    node = Make();
  } else {
    node = free.back().get();
    free.pop_back();
  }
  // Needed for new copies too, since the original may itself be inactive.
  node->SetActive(true);
  used.push_back(node);
  return node;
}

void ObjectPool::FreeAll() {
  SCRIPTED(ObjectPool, FreeAll);
  // Skips nodes destroyed while in use. With a count of 2, three calls of GetItem make a third
  // copy, and FreeAll then leaves all three in `free`.
  for (auto& node : used)
    if (node) {
      node->SetActive(false);
      free.push_back(node);
    }
  used.clear();
}
