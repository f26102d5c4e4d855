#include "client/core/helper.hpp"
#include "client/world/scene/avatar_cameras.hpp"
#include "engine/device/device.hpp"
#include "engine/input/keyboard.hpp"
#include "engine/widgets/widgets.hpp"

constexpr int kSpace = 814001;

// On a desktop, keys stand in for a finger on its object for as long as that is shown.
class KeyFinger : public Component {
 public:
  std::vector<std::string> keys;  // "F", "1", "Space", "Left"
  Ref<Label> caption;             // tells the first of them; phones hide the cap that it lies on

  void Wake() override {
    for (auto& name : keys)
      codes.push_back(name.size() == 1 ? static_cast<Key>(name[0]) : reflect::ValueOf<Key>(name).value());
    if (!caption) return;
    caption->node->Parent()->SetActive(!Device::IsPhone());
  }
  void Update() override {
    if (caption) caption->SetText(Caption());       // the player may change to another keyboard
    if (InputField::Focused()) return OnDisable();  // over a recorded round, comments are written
    // The window may change its size.
    if (Camera* eye = Eye())
      for (Key key : codes) Input::BindKey(key, Vector2(eye->WorldToScreen(node->Position())));
  }
  void OnDisable() override {
    for (Key key : codes) Input::UnbindKey(key);
  }

 private:
  Camera* Eye() const {
    if (const auto layer = node->GetInParents<ThreeDUI>()) return layer->Camera3D.get();
    const auto flat = InterfaceCamera::For(node);
    return flat ? flat->GetCamera() : nullptr;
  }
  std::string Caption() const {
    static const std::map<Key, std::string> arrows{
        {Key::Left, "←"}, {Key::Up, "↑"}, {Key::Right, "→"}, {Key::Down, "↓"}};
    if (codes.at(0) == Key::Space) return Helper::GetLanguage(kSpace);
    return arrows.contains(codes[0]) ? arrows.at(codes[0]) : Keyboard::CapOf(codes[0]);
  }
  std::vector<Key> codes;
};
CLASS(KeyFinger, Component);
FIELDS(KeyFinger, keys, caption);
