/*
 * Works out what a player could do at this moment by going through the colliders. Those that take
 * scene input are projected through the main camera; interface boxes must react to touch or drag
 * and be topmost at some tested point. Each hit becomes a move with a name, a path and a screen
 * point, and the open windows above the interface hits are listed too. RandomTester uses the names
 * as keys for what it remembers, so the same view has to give the same names each time.
 */
#include "tools/live/sight.hpp"

#include "client/core/upstairs.hpp"
#include "client/ui/overlay/touch_effects.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/scene/scene_input_receiver.hpp"
#include "client/world/scene/scene_manager.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/physics/physics.hpp"
#include "engine/widgets/widgets.hpp"

namespace {

using Move = Sight::Move;

bool IsOnScreen(Vector2 point) {
  return Rect{0, 0, static_cast<float>(Screen::Width()), static_cast<float>(Screen::Height())}.Contains(
      point);
}

// False for a box that only blocks touches: its object has no other component.
bool ReactsToTouch(const Node* node) {
  return std::ranges::any_of(node->Components(), [](Component* part) {
    return part->IsActive() && !dynamic_cast<Widget*>(part) && !dynamic_cast<Collider*>(part) &&
           !dynamic_cast<Panel*>(part);
  });
}

// A node may both answer a tap and take a drag; Now() then lists two moves for it.
bool TakesDrag(const Node* node) {
  const auto listener = node->Get<Listener>();
  return node->GetInParents<ScrollView>() || node->Get<TouchCheck>() ||
         (listener && listener->onDrag.size()) ||
         std::ranges::any_of(node->Components(),
                             [](Component* part) { return dynamic_cast<DragReceiver*>(part); });
}

// Returns the box's centre, or for a backdrop, any part that is not covered.
std::optional<Vector2> FindUncoveredPoint(const BoxCollider& box) {
  // A box narrower than this is tested at its centre only. The shares are fractions of the box's
  // size, counted from its centre: in a box of 400 by 200, {-0.3, 0.1} is offset by -120 and 20.
  constexpr float kBackdrop = 300;
  constexpr Vector2 kShares[] = {{0, 0},       {-0.3f, 0.1f},  {0.3f, -0.1f},
                                 {0.1f, 0.3f}, {-0.1f, -0.3f}, {-0.47f, 0}};
  const auto camera = InterfaceCamera::For(box.node);
  if (!camera) return {};
  for (Vector2 share : kShares) {
    Vector3 world = box.node->ToWorld(box.center + Vector3(share, 0) * box.size);
    Vector2 point(camera->GetCamera()->WorldToScreen(world));
    if (IsOnScreen(point) && InterfaceCamera::TopMost(point).get() == box.node) return point;
    if (box.size.x < kBackdrop) break;
  }
  return {};
}

// Returns where on the screen a door, seat or avatar is, if no window covers it.
std::optional<Vector2> FindScreenPoint(const Collider& collider) {
  Camera* camera = Camera::Main();
  if (!camera) return {};
  Vector3 point = camera->WorldToScreen(collider.node->ToWorld(collider.center));
  // A point behind the camera can also project to coordinates within the screen, so its depth must
  // be checked as well.
  const bool hears =
      point.z > 0 && IsOnScreen(Vector2(point)) && SceneInputReceiver::ReachesScene(Vector2(point));
  return hears ? std::optional(Vector2(point)) : std::nullopt;
}

// `kVerbs` is indexed by `kind` and must keep the order of the enum. It has no entry for Watch, so
// Now() builds that move by itself.
Move DescribeMove(Move::Kind kind, const Node* node, Vector2 point) {
  constexpr const char* kVerbs[] = {"tap ", "drag ", "type into "};
  std::string path = node->Path();
  // "/Camera/" has 8 characters, so "UI/Camera/BagWindow/Page" becomes "BagWindow/Page".
  if (auto camera = path.find("/Camera/"); camera != path.npos) path.erase(0, camera + 8);
  // Cells of a list share a name; a drag moves the whole list.
  const auto list = node->GetInParents<ScrollView>();
  std::string name = path;
  // Cuts off what the node's path has beyond the list's: a drag on "BagWindow/List/Cell3" is named
  // after "BagWindow/List". Only the difference in length counts, so it does not matter that the
  // front may be gone already.
  if (list && kind == Move::Drag)
    name.resize(name.size() - (node->Path().size() - list->node->Path().size()));
  // Without digits, "Cell1" and "Cell2" share a name and thus one count of tries, while `path`
  // still tells them apart. The same goes for nodes outside any panel.
  if (list || !Panel::Of(node)) std::erase_if(name, [](char c) { return c >= '0' && c <= '9'; });
  return {kind, kVerbs[kind] + name, path, point};
}

std::map<const Node*, std::string> WindowsByRoot() {
  auto& manager = Qm::UIManager::Instance();
  auto names = manager.OpeningHoverWindow();
  names.push_back(manager.CurOpenWindow());
  std::map<const Node*, std::string> roots;
  for (auto& name : names)
    if (UIWindow* window = Qm::UIManager::GetWindow(name); window && window->Root)
      roots[window->Root.get()] = name;
  return roots;
}

}  // namespace

Sight Sight::Now() {
  Sight sight{.place = SceneManager::Instance().Current()};
  const auto roots = WindowsByRoot();
  // A set, as many nodes lead to the same window and the names must come out sorted: RandomTester
  // compares them with std::ranges::includes, which requires that.
  std::set<std::string> reached;
  for (Collider* collider : Collider::All()) {
    Node* node = collider->node;
    if (node->Get<SceneInputReceiver>()) {
      if (auto point = FindScreenPoint(*collider))
        sight.moves.push_back(DescribeMove(Move::Tap, node, *point));
      continue;
    }
    auto* box = dynamic_cast<BoxCollider*>(collider);
    const bool answers = ReactsToTouch(node), drags = TakesDrag(node);
    auto point = box && (answers || drags) && Panel::Of(node) ? FindUncoveredPoint(*box) : std::nullopt;
    if (!point) continue;
    if (answers)
      sight.moves.push_back(DescribeMove(node->Get<InputField>() ? Move::Type : Move::Tap, node, *point));
    if (drags) sight.moves.push_back(DescribeMove(Move::Drag, node, *point));
    for (const Node* above = node; above; above = above->Parent())
      if (roots.contains(above)) reached.insert(roots.at(above));
  }
  sight.windows.assign(reached.begin(), reached.end());
  // Added only beside other moves, so that an empty list still means that the player must wait.
  if (Upstairs::IsGaming() && !sight.moves.empty())
    sight.moves.push_back({Move::Watch, "watch", "the round"});
  std::ranges::stable_sort(sight.moves, {}, &Move::path);  // not by order of creation
  return sight;
}

std::string Sight::Name() const {
  std::string name = place + ":";
  for (auto& window : windows) name += " " + window;
  return name;
}
