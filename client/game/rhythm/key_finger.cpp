#include "client/core/helper.hpp"
#include "client/world/scene/avatar_cameras.hpp"
#include "engine/device/device.hpp"
#include "engine/input/keyboard.hpp"
#include "engine/widgets/widgets.hpp"

namespace {
Key KeyFromName(const std::string& name) {
  return name.size() == 1 ? static_cast<Key>(name[0]) : reflect::ValueOf<Key>(name).value();
}
}  // namespace

// A drawn key, labelled with this keyboard's name for the first of `keys`, which are positions. Hidden on
// phones.
class KeyCap : public Component {
 public:
  std::vector<std::string> keys;
  Ref<Label> label;

  void Wake() override { node->SetActive(!Device::IsPhone()); }
  // Updates in each frame, as the keyboard layout may change.
  void Update() override { label->SetText(Caption(KeyFromName(keys.at(0)))); }

 private:
  static std::string Caption(Key key) {
    constexpr int kSpace = 814001;
    static const std::map<Key, std::string> arrows{
        {Key::Left, "←"}, {Key::Up, "↑"}, {Key::Right, "→"}, {Key::Down, "↓"}};
    if (key == Key::Space) return Helper::GetLanguage(kSpace);
    return arrows.contains(key) ? arrows.at(key) : Keyboard::KeyLabel(key);
  }
};
CLASS(KeyCap, Component);
FIELDS(KeyCap, keys, label);

// On a desktop, `keys` simulate a finger on this node while it is shown.
class KeyFinger : public Component {
 public:
  std::vector<std::string> keys;  // "F", "1", "Space", "Left"

  void Wake() override { std::ranges::transform(keys, std::back_inserter(codes), KeyFromName); }
  void Update() override {
    if (InputField::Focused()) return OnDisable();  // comments may be typed during a playback
    // Binds the keys again in each frame, as the window may be resized.
    if (Camera* eye = FindCamera())
      for (Key key : codes) Input::BindKey(key, Vector2(eye->WorldToScreen(node->Position())));
  }
  void OnDisable() override {
    for (Key key : codes) Input::UnbindKey(key);
  }

 private:
  Camera* FindCamera() const {
    if (const auto layer = node->GetInParents<ThreeDUI>()) return layer->Camera3D.get();
    const auto flat = InterfaceCamera::For(node);
    return flat ? flat->GetCamera() : nullptr;
  }
  std::vector<Key> codes;
};
CLASS(KeyFinger, Component);
FIELDS(KeyFinger, keys);
