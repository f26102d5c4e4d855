#include "client/model/platform/sdkhelper.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/sound/sound_effect.hpp"
#include "engine/device/device.hpp"
#include "engine/widgets/interface.hpp"

// Escape on a desktop presses what leads back from the window in front. A phone's back key, and with it that
// of a store's edition, asks whether to quit.
class BackKey : public Object {
 public:
  static bool LeadsBack();  // false where nothing does
};
CLASS(BackKey, Object);

namespace {

constexpr std::uint32_t kLeaves = 2001;  // the sound of all buttons that lead back

Node* WayBackFrom(const std::string& name) {
  const auto window = Qm::UIManager::GetWindow(name);
  if (!window || !window->Root) return nullptr;
  for (auto* sound : window->Root->AllInChildren<SoundEffect>()) {
    Node* button = sound->node;
    const auto eye = InterfaceCamera::For(button);
    if (sound->soundID != kLeaves || !button->IsActive() || !button->Get<Button>() || !eye) continue;
    const Vector3 place = eye->GetCamera()->WorldToScreen(button->Position());
    if (InterfaceCamera::TopMost(Vector2(place)).get() == button) return button;
  }
  return nullptr;
}

}  // namespace

bool BackKey::LeadsBack() {
  SCRIPTED_STATIC(BackKey, LeadsBack);
  const auto& open = Qm::UIManager::Instance();
  std::vector<std::string> windows{open.CurOpenWindow()};
  windows.insert(windows.end(), open.OpeningHoverWindow().begin(), open.OpeningHoverWindow().end());
  const bool asksToQuit = std::ranges::count(windows, "QuitAppWindow") > 0;  // a second press takes that back
  if (Device::IsPhone() || sdkhelper::Instance().Issdklogin() || asksToQuit) return false;
  std::ranges::reverse(windows);
  for (auto& name : windows)
    if (Node* button = WayBackFrom(name)) {
      InterfaceCamera::Click(button);
      return true;
    }
  return false;
}
