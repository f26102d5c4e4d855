#pragma once
#include "engine/widgets/sprite.hpp"

// Runs its handlers on a click, and shows its state with the colour and picture of a widget. No click runs
// while another is being handled.
class Button : public Component {
 public:
  CallbackList<> onClick;
  static Maybe<Button> Current();  // whose handlers run

  bool IsEnabled() const;         // takes touches
  void SetIsEnabled(bool on);     // also shows it as disabled
  void SetDisabledLook(bool on);  // without changing what it takes
  bool DisabledLook() const { return looksDisabled; }

  const std::string& NormalSprite() const { return normalSprite; }
  void SetNormalSprite(const std::string& name);  // shown at once in the normal state
  std::string hoverSprite, pressedSprite, disabledSprite;
  Color hover{1, 1, 1, 1}, pressed{0.86f, 0.84f, 0.88f, 1}, disabledColor{1, 1, 1, 1};
  Ref<Widget> target;  // whose colour and picture change; none: the widget on the node
  Ref<Node> face;      // what drops under the finger
  float drop = 4;
  bool dragHighlight = false, pixelSnap = false;
  std::string tells;  // a method that the node's components are told at each click

  // For scripts.
  void SetClick(Callback<void()> handler) { onClick.Set(std::move(handler)); }
  void AddClick(Callback<void()> handler) { onClick.Add(std::move(handler)); }
  void ClearClick() { onClick.Clear(); }

  void RunHandlers();  // as a click does, whatever the button's state
  void OnClick() override;
  void OnPress(bool down) override;
  void SetHovered(bool on);
  void OnDrag(Vector2 pixels) override;
  void OnEnable() override;
  void OnDisable() override;

 protected:
  bool RunClick();  // false when another click is being handled, or it is switched off

 private:
  REFLECTED(Button);
  enum class State { Normal, Hovered, Pressed, Disabled };
  static constexpr Color white{};
  void Show(State state);
  void Refresh();
  void Init();
  std::string normalSprite;
  Color normalColor;
  Vector3 facePlace{0};
  bool ready = false, looksDisabled = false, isDown = false, isHovered = false;
};
