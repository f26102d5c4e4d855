#include "client/model/platform/sdkhelper.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/scene/scene_manager.hpp"
#include "client/world/sound/sound_effect.hpp"
#include "engine/device/device.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/physics/physics.hpp"
#include "engine/widgets/input_field.hpp"
#include "engine/widgets/second_taps.hpp"

// On a desktop, Escape taps the back button of the front window. With platform sign-in it acts as a phone's
// back key, which asks whether to quit.
class BackKey : public Object {
 public:
  static bool LeadsBack();  // true if the key was handled
};
CLASS(BackKey, Object);

// A part of a window that Escape closes before the window.
class ClosesFirst : public Component {};
CLASS(ClosesFirst, Component);

// On a window with a pending purchase: disables Escape until it ends.
class HoldsBack : public Component {};
CLASS(HoldsBack, Component);

namespace {

constexpr std::uint32_t kLeaves = 2001;  // sound of all back buttons

bool IsTopmostAt(const Node* target, Vector3 place) {
  const auto eye = InterfaceCamera::For(target);
  if (!eye) return false;
  Vector2 at(eye->GetCamera()->WorldToScreen(place));  // full-screen controls may extend beyond the screen
  at.x = std::clamp(at.x, 1.0f, Screen::Width() - 1.0f);
  at.y = std::clamp(at.y, 1.0f, Screen::Height() - 1.0f);
  return InterfaceCamera::TopMost(at).get() == target;
}

// True for a full-screen tap area that closes the menu or note on top of it.
bool ClosesOnOutsideTap(const Listener& listener) {
  constexpr float kNearEdge = 0.47f;
  const auto box = listener.node->Get<BoxCollider>();
  if (!box || !listener.onClick.size() || box->size.x < InterfaceRoot::kWidth ||
      box->size.y < InterfaceRoot::kHeight)
    return false;
  const Node& node = *listener.node;
  return std::ranges::any_of(
      std::array{Vector3(-kNearEdge, kNearEdge, 0), Vector3(kNearEdge, -kNearEdge, 0)},
      [&](Vector3 corner) { return IsTopmostAt(&node, node.ToWorld(box->center + corner * box->size)); });
}

Node* FindBackButton(const std::string& name) {
  const auto window = Qm::UIManager::GetWindow(name);
  if (!window || !window->Root) return nullptr;
  for (auto* sound : window->Root->AllInChildren<SoundEffect>()) {
    Node* button = sound->node;
    if (sound->soundID == kLeaves && button->IsActive() && button->Get<Button>() &&
        IsTopmostAt(button, button->Position()))
      return button;
  }
  for (auto* listener : window->Root->AllInChildren<Listener>())
    if (listener->IsActive() && ClosesOnOutsideTap(*listener)) return listener->node;
  return nullptr;
}

template <class Mark>
Node* FindInOpenWindow(const std::string& name) {
  const auto window = Qm::UIManager::GetWindow(name);
  const auto part = window && window->Root ? window->Root->GetInChildren<Mark>() : nullptr;
  return part && part->IsActive() ? part->node : nullptr;
}

// Escape ends text input without closing the window, and is ignored during a scene change.
bool HandleBackWithoutWindow() {
  if (auto field = InputField::Focused()) return field->SetFocus(false), true;
  return SceneManager::Instance().startLoad;
}

}  // namespace

bool BackKey::LeadsBack() {
  SCRIPTED_STATIC(BackKey, LeadsBack);
  const auto& open = Qm::UIManager::Instance();
  std::vector<std::string> windows{open.CurOpenWindow()};
  windows.insert(windows.end(), open.OpeningHoverWindow().begin(), open.OpeningHoverWindow().end());
  const bool asksToQuit = std::ranges::count(windows, "QuitAppWindow") > 0;  // a second press cancels the box
  if (Device::IsPhone() || sdkhelper::Instance().Issdklogin() || asksToQuit) return false;
  if (HandleBackWithoutWindow()) return true;
  std::ranges::reverse(windows);
  for (auto& name : windows) {
    if (FindInOpenWindow<HoldsBack>(name)) return true;
    if (Node* part = FindInOpenWindow<ClosesFirst>(name)) {
      if (SecondTaps::AcceptKeyPress(part)) part->SetActive(false);
      return true;
    }
    if (Node* button = FindBackButton(name)) {
      if (SecondTaps::AcceptKeyPress(button)) InterfaceCamera::Click(button);
      return true;
    }
  }
  const auto front = Qm::UIManager::GetWindow(windows.front());
  Node* shown = front && front->IsOpen() ? front->Root.get() : nullptr;
  return !SecondTaps::AcceptKeyPress(shown);  // if false, Escape asks whether to quit
}
