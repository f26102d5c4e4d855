#pragma once
#include "engine/widgets/sprite.hpp"

// Runs its handlers on a click, and shows its state by a widget's colour and sprite. Clicks during another
// click's handlers are ignored.
class Button : public Component {
 public:
  CallbackList<> onClick;
  static Maybe<Button> Current();  // the button whose click runs, else none

  bool IsEnabled() const;         // true if it takes touches
  void SetIsEnabled(bool on);     // also changes the look
  void SetDisabledLook(bool on);  // changes the look only
  bool DisabledLook() const { return looksDisabled; }

  const std::string& NormalSprite() const { return normalSprite; }
  void SetNormalSprite(const std::string& name);  // shown at once in the normal state
  std::string hoverSprite, pressedSprite, disabledSprite;
  Color hover{1, 1, 1, 1}, pressed{0.86f, 0.84f, 0.88f, 1}, disabledColor{1, 1, 1, 1};
  Ref<Widget> target;  // shows the state; none: the widget on this node
  Ref<Node> face;      // moves down while pressed
  float drop = 4;
  bool dragHighlight = false, pixelSnap = false;
  std::string tells;  // method called on the node's components at each click

  // Set replaces the click handlers, Add appends one.
  void SetClick(Callback<void()> handler) { onClick.Set(std::move(handler)); }
  void AddClick(Callback<void()> handler) { onClick.Add(std::move(handler)); }
  void ClearClick() { onClick.Clear(); }

  void RunHandlers();  // runs the click handlers, even if disabled
  void OnClick() override;
  void OnPress(bool down) override;
  void SetHovered(bool on);
  void OnDrag(Vector2 pixels) override;
  void OnEnable() override;
  void OnDisable() override;

 protected:
  bool RunClick();  // false if disabled, within another click, or not a left click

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
