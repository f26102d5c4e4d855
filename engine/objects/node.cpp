/*
 * Keeps the tree of nodes with their activity, components, copies and poses. A node hangs below a
 * parent or is a root of a scene; a prototype is neither. SetParent, SetActive and Copy end in
 * Refresh, which sets the activity flags of the subtree, wakes new components and then enables or
 * disables them. Poses are computed late: the setters mark a subtree dirty, and World rebuilds a
 * matrix when it is asked for.
 */
#include "engine/objects/node.hpp"

#include <glm/gtx/matrix_decompose.hpp>

#include "engine/objects/world.hpp"

struct NodeFields {
  // `node.parent = other` keeps the world pose, as SetParent does in C++.
  static constexpr reflect::Type parent{
      .kind = reflect::Kind::Object,
      .id = &typeid(Node*),
      .load = [](const void* node) -> Value { return static_cast<const Node*>(node)->Parent().get(); },
      .assign = [](void* node, const Value& v) { static_cast<Node*>(node)->SetParent(v.To<Node*>()); },
      .isOptional = true};
  static constexpr reflect::Field fields[] = {
      {"name", &reflect::TypeOf<std::string>::type, __builtin_offsetof(Node, name)},
      {"tag", &reflect::TypeOf<std::string>::type, __builtin_offsetof(Node, tag)},
      {"layer", &reflect::TypeOf<int>::type, __builtin_offsetof(Node, layer)},
      {"active", &reflect::TypeOf<bool>::type, __builtin_offsetof(Node, active)},
      {"localPosition", &reflect::TypeOf<Vector3>::type, __builtin_offsetof(Node, position)},
      {"localScale", &reflect::TypeOf<Vector3>::type, __builtin_offsetof(Node, scale)},
      {"parent", &parent, 0}};
};
static constinit const reflect::ClassEntry nodeFields{
    &typeid(Node), nullptr, nullptr, nullptr, false, NodeFields::fields, std::size(NodeFields::fields)};
REFLECT_KEEP("scripted_classes") const reflect::ClassEntry* const nodeFieldsEntry = &nodeFields;
CLASS(Node, Object);

METHODS(Node, AddComponent, GetComponent, SetLayerOfTree, Parent, SetParent, Child, ChildCount, SiblingIndex,
        SetSiblingIndex, Find, Path, IsActive, SetActive, Tell, Copy, SetLocalPosition, SetLocalRotation,
        SetLocalScale, LocalAngles, SetLocalAngles, ResetLocal, Position, SetPosition, Angles, SetAngles,
        ToWorld, ToLocal, Up, Forward, Right, LookAt, Turn, Orbit);
MAY_BE_NONE(Node, SetParent, 1);
MAY_BE_NONE(Node, Copy, 1);

Node::Node(std::string name, Node* parent) : name(std::move(name)) {
  if (parent) {
    this->parent = parent;
    parent->children.push_back(this);
    layer = parent->layer;
    live = parent->live;
    activeInTree = live && parent->activeInTree;
  } else {
    scene = &World::RunningScene();
    scene->roots.push_back(this);
    live = activeInTree = !scene->ending;
  }
}

Node::Node(std::string name, PrototypeTag) : name(std::move(name)) {}
Node* Node::MakePrototype(std::string name) { return new Node(std::move(name), PrototypeTag{}); }
Node::~Node() = default;

// `ending` comes first, so that components added to this node by the callbacks below are not
// woken. The loops end because each child and component takes itself out of these lists in its own
// End.
void Node::End() {
  ending = true;
  live = false;
  while (!children.empty()) DestroyNow(children.back());
  while (!components.empty()) DestroyNow(components.back());
  // Last, so that OnDestroy of the components can still use the parent and the path.
  Detach();
}

void Node::Detach() {
  if (parent) std::erase(parent->children, this);
  if (scene) std::erase(scene->roots, this);
  parent = nullptr;
  scene = nullptr;
}

void Node::SetLayerOfTree(int value) {
  layer = value;
  for (auto* child : children) child->SetLayerOfTree(value);
}

bool Node::IsBelow(const Node* other) const {
  for (auto* node = this; node; node = node->parent)
    if (node == other) return true;
  return false;
}

void Node::SetParent(Node* next, bool keepWorldPose) {
  // A prototype has neither parent nor scene, so a null parent still makes it a root.
  if (next == parent && (next || scene)) return;
  if (next && next->IsBelow(this)) throw std::runtime_error(Path() + " cannot go below itself");
  // Must be read while the old parent is still linked.
  Matrix before = World();
  ++World::parentChanges;
  Detach();
  if (next) {
    parent = next;
    parent->children.push_back(this);
  } else {
    scene = &World::RunningScene();
    scene->roots.push_back(this);
  }
  if (keepWorldPose) {
    // Solves parent world * local = old world. A node at x 10 moved below one at x 4, without
    // turns or scales, gets x 6.
    Matrix local = next ? glm::inverse(next->World()) * before : before;
    // Dropped, as a node stores only scale, rotation and position; a sheared pose is therefore not
    // kept exactly.
    Vector3 skew;
    Vector4 perspective;
    glm::decompose(local, scale, rotation, position, skew, perspective);
  }
  // decompose writes the fields without the setters, so the cached matrices must be dropped here.
  MarkDirty();
  Refresh();
}

int Node::SiblingIndex() const {
  auto& all = parent ? parent->children : scene ? scene->roots : children;
  return static_cast<int>(std::find(all.begin(), all.end(), this) - all.begin());
}

void Node::SetSiblingIndex(int index) {
  if (!parent && !scene) return;  // a prototype has no siblings
  ++World::parentChanges;
  auto& all = parent ? parent->children : scene->roots;
  std::erase(all, this);
  // The index counts without this node: in A, B, C, moving A to 1 gives B, A, C. Values out of
  // range mean the first or last place.
  all.insert(all.begin() + std::clamp<std::ptrdiff_t>(index, 0, static_cast<std::ptrdiff_t>(all.size())),
             this);
}

Maybe<Node> Node::Find(std::string_view path) const {
  const Node* node = this;
  while (path.ends_with('/')) path.remove_suffix(1);
  if (path.empty()) return nullptr;
  while (!path.empty()) {
    const std::string_view part = path.substr(0, path.find('/'));
    // "UI/Room" gives the part "UI" and leaves "Room"; the last part has no slash after it, so the
    // minimum keeps remove_prefix within the text.
    path.remove_prefix(std::min(part.size() + 1, path.size()));
    auto found = std::find_if(node->children.begin(), node->children.end(),
                              [&](Node* child) { return child->name == part; });
    if (found == node->children.end()) return nullptr;
    node = *found;
  }
  return const_cast<Node*>(node);
}

Node* Node::Need(std::string_view path) const {
  if (Node* found = Find(path)) return found;
  ThrowMissing(path);
}
void Node::ThrowMissing(std::string_view what) const {
  throw std::runtime_error(Format("{0} has no {1}", Path(), what));
}

std::string Node::Path() const { return parent ? parent->Path() + "/" + name : name; }

// Activity: all components of a tree are woken before any is enabled.

void Node::SetActive(bool on) {
  if (active == on) return;
  active = on;
  Refresh();
}

// Reads the parent's flags without walking further up, so they must be current. The flags of the
// whole subtree are set before this call runs a Wake or OnEnable, which may ask for them.
void Node::Refresh() {
  live = !ending && (parent ? parent->live : scene && !scene->ending);
  bool now = live && active && (parent ? parent->activeInTree : true);
  std::function<void(Node&, bool)> spread = [&](Node& node, bool on) {
    node.live = live;
    node.activeInTree = on && node.active;
    for (auto* child : node.children) spread(*child, node.activeInTree);
  };
  spread(*this, now);
  if (now) WakeTree();
  // Reads `activeInTree` anew instead of passing `now`, as a Wake may have hidden nodes.
  RefreshComponentsInTree();
}

void Node::WakeTree() {
  if (!activeInTree) return;
  // By index, as Wake may add components to this list. `woken` is set before the step, so that a
  // nested WakeTree does not wake the component twice.
  for (std::size_t i = 0; i < components.size(); ++i)
    if (auto* component = components[i]; !component->woken) {
      component->woken = true;
      component->RunStep(LifeStep::Wake);
    }
  for (std::size_t i = 0; i < children.size(); ++i) children[i]->WakeTree();
}

void Node::RefreshComponentsInTree() {
  for (std::size_t i = 0; i < components.size(); ++i)
    if (components[i]->woken) components[i]->Refresh(activeInTree);
  for (std::size_t i = 0; i < children.size(); ++i) children[i]->RefreshComponentsInTree();
}

// Components

void Node::Attach(Component* component) {
  component->node = this;
  components.push_back(component);
  if (!activeInTree || ending) return;
  component->woken = true;
  component->RunStep(LifeStep::Wake);
  if (component->woken) component->Refresh(activeInTree);  // Wake may have ended it
}

Component* Node::AddComponent(std::string_view className) {
  auto* component = reflect::CreateObject<Component>(className);
  if (!component) throw std::runtime_error("there is no component " + std::string(className));
  Attach(component);
  return component;
}

Maybe<Component> Node::GetComponent(std::string_view className) const {
  auto* wanted = reflect::ClassInfo::Find(className);
  for (auto* component : components)
    if (wanted && reflect::ClassInfo::Of(component).Is(wanted)) return component;
  return nullptr;
}

void Node::Tell(std::string_view method, const std::vector<Value>& arguments) {
  // A copy, as the methods may add or remove components; added ones do not get this call.
  auto receivers = components;
  for (auto* component : receivers)
    if (Handle::Find(component->handle) && reflect::Has(component, method))
      RunGuarded(component->StepName(method), [&] { reflect::Call(component, method, arguments); });
}

void Node::TellParents(std::string_view method, const std::vector<Value>& arguments) {
  for (auto* node = this; node; node = node->parent) node->Tell(method, arguments);
}

void Node::TellTree(std::string_view method, const std::vector<Value>& arguments) {
  std::vector<Ref<Node>> all;
  Visit([&](const Node& node) { all.push_back(const_cast<Node*>(&node)); });
  for (auto& node : all)
    if (node) node->Tell(method, arguments);
}

// Copies

Node* Node::CopyTree(std::unordered_map<const Object*, Object*>& copies) const {
  // Built as a prototype, outside any scene, so that no component wakes before its fields are
  // copied.
  auto* copy = MakePrototype(name);
  copies[this] = copy;
  copy->tag = tag;
  copy->origin = origin ? origin : templateOf.lock();
  copy->layer = layer;
  copy->active = active;
  copy->position = position;
  copy->rotation = rotation;
  copy->scale = scale;
  for (auto* component : components) {
    auto& info = reflect::ClassInfo::Of(component);
    // Also catches a class known only by the info of its base, for which `create` would make the
    // wrong type.
    if (!info.create || *info.id != typeid(*component))
      throw std::runtime_error(reflect::ScriptName(typeid(*component)) +
                               " cannot be copied: it has no CLASS line");
    auto* twin = static_cast<Component*>(Handle::Find(info.create().owner));
    copies[component] = twin;
    copy->Attach(twin);
    reflect::CopyFields(component, twin);
  }
  for (auto* child : children) {
    auto* twin = child->CopyTree(copies);
    twin->parent = copy;
    copy->children.push_back(twin);
  }
  return copy;
}

Node* Node::Copy(Node* under) const {
  std::unordered_map<const Object*, Object*> copies;
  Node* copy = CopyTree(copies);
  // Finds the copy of an object inside the copied tree. A reference to an object outside has none
  // and stays as it is.
  auto twin = [&](const Value& v) {
    auto found =
        v.type && v.type->kind == reflect::Kind::Object ? copies.find(Handle::Find(v.owner)) : copies.end();
    return found == copies.end() ? nullptr : found->second;
  };
  // A second pass, because a field may refer to a node or component that was copied later than its
  // owner.
  for (auto& [original, object] : copies)
    reflect::ClassInfo::Of(object).EachField([&](const reflect::Field& field) {
      if (field.shared) return;
      void* place = field.In(object);
      if (field.type->kind == reflect::Kind::Object) {
        if (Object* inside = twin(field.type->load(place)))
          field.type->assign(place, reflect::FromObject(inside));
      } else if (field.type->list && field.type->kind == reflect::Kind::List) {
        auto* list = field.type->list;
        for (std::size_t i = 0, n = list->size(place); i < n; ++i) {
          Value item = list->at(place, i);
          if (!item.type || item.type->kind != reflect::Kind::Object) break;
          if (Object* inside = twin(item)) list->set(place, i, reflect::FromObject(inside));
        }
      }
    });
  copy->name += kCopySuffix;
  if (!under) under = parent;
  if (under) {
    // Linked without SetParent, so the copy keeps its local pose, not its world pose.
    copy->parent = under;
    under->children.push_back(copy);
    if (under->layer)  // nodes without a layer get the parent's, as new nodes do
      copy->Visit([&](const Node& node) {
        if (!node.layer) const_cast<Node&>(node).layer = under->layer;
      });
  } else {
    copy->scene = &World::RunningScene();
    copy->scene->roots.push_back(copy);
  }
  // Last, as Wake and OnEnable must see the redirected references.
  copy->Refresh();
  return copy;
}

// Transform

void Node::MarkDirty() {
  if (dirty) return;  // then all descendants are dirty, too
  dirty = true;
  for (auto* child : children) child->MarkDirty();
}

const Matrix& Node::World() const {
  if (dirty) {
    Matrix local = glm::mat4_cast(rotation);
    // Scaling the columns applies the scale before the rotation, and the position comes last: with
    // scale 2 and position x 5, local x 1 becomes 7.
    local[0] *= scale.x;
    local[1] *= scale.y;
    local[2] *= scale.z;
    local[3] = Vector4(position, 1);
    // This also cleans the parent, so a clean node never has a dirty one above it, which the early
    // return in MarkDirty relies on.
    world = parent ? parent->World() * local : local;
    dirty = false;
    ++moves;
  }
  return world;
}

void Node::SetLocalPosition(const Vector3& value) {
  if (position == value) return;
  position = value;
  MarkDirty();
}
void Node::SetLocalRotation(const Quaternion& value) {
  if (rotation == value) return;
  rotation = value;
  MarkDirty();
}
void Node::SetLocalScale(const Vector3& value) {
  if (scale == value) return;
  scale = value;
  MarkDirty();
}
void Node::ResetLocal() {
  SetLocalPosition(Vector3(0));
  SetLocalRotation(Quaternion(1, 0, 0, 0));
  SetLocalScale(Vector3(1));
}

Quaternion Node::Rotation() const { return parent ? parent->Rotation() * rotation : rotation; }

Vector3 Node::WorldScale() const {
  const Matrix& m = World();
  // Column lengths have no sign: a scale of -2 comes back as 2.
  return {glm::length(Vector3(m[0])), glm::length(Vector3(m[1])), glm::length(Vector3(m[2]))};
}

void Node::SetPosition(const Vector3& value) { SetLocalPosition(parent ? parent->ToLocal(value) : value); }
void Node::SetRotation(const Quaternion& value) {
  // The world rotation is the parent's times the node's own. With the parent turned by 30 degrees
  // and 90 wanted about the same axis, the node gets 60.
  SetLocalRotation(parent ? glm::inverse(parent->Rotation()) * value : value);
}
Vector3 Node::ToWorld(const Vector3& local) const { return Vector3(World() * Vector4(local, 1)); }
Vector3 Node::ToLocal(const Vector3& point) const {
  return Vector3(glm::inverse(World()) * Vector4(point, 1));
}

void Node::LookAt(const Vector3& point, const Vector3& up) {
  if (!AreNearlyEqual(point, Position())) SetRotation(LookRotation(point - Position(), up));
}
void Node::Turn(const Vector3& axis, float degrees) {
  // Multiplied on the right, so the axis is in the node's own space; Orbit multiplies on the left
  // and turns about a world axis.
  SetLocalRotation(rotation * glm::angleAxis(glm::radians(degrees), Normalized(axis)));
}
void Node::Orbit(const Vector3& point, const Vector3& axis, float degrees) {
  Quaternion turn = glm::angleAxis(glm::radians(degrees), Normalized(axis));
  // A node at (1, 0, 0) turned by 90 degrees about y around the origin comes to (0, 0, -1).
  // Turning its rotation as well keeps the same side towards the point.
  SetPosition(point + turn * (Position() - point));
  SetRotation(turn * Rotation());
}
