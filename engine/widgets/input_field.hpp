#pragma once
#include "engine/widgets/interface.hpp"
#include "engine/widgets/label.hpp"

ENUM(InputKind, Standard, Password, Number);

// A text field of one or more lines.
class InputField : public Component {
 public:
  CallbackList<> onChange, onSubmit;
  static Maybe<InputField> Current();  // the field whose handler runs, else none
  static Maybe<InputField> Focused();

  const std::string& Value() const { return value; }
  void SetValue(const std::string& text);                // cut to the limit; reports only changes
  int CharacterLimit() const { return characterLimit; }  // UTF-16 units; 0: no limit
  void SetCharacterLimit(int limit) { characterLimit = limit; }
  bool HasFocus() const { return Focused() == this; }
  void SetFocus(bool on);
  Ref<Label> label;
  const std::string& Placeholder() const { return placeholder; }
  void SetPlaceholder(const std::string& text);
  void Submit();
  InputKind kind = InputKind::Standard;
  bool multiline = false;
  Color activeColor{0.169f, 0.075f, 0.133f, 1}, placeholderColor{0.455f, 0.259f, 0.353f, 1};
  Ref<Node> whenFocused;  // shown while focused

  void AddChange(Callback<void()> handler) { onChange.Add(std::move(handler)); }
  void SetChange(Callback<void()> handler) { onChange.Set(std::move(handler)); }
  void AddSubmit(Callback<void()> handler) { onSubmit.Add(std::move(handler)); }

  void OnPress(bool down) override;
  void Wake() override;
  void Start() override;
  void Update() override;
  void OnDisable() override;

 private:
  REFLECTED(InputField);
  std::string RemoveForbidden(std::string text) const;  // removes or replaces what the field does not allow
  void ReplaceSelection(std::string_view typed);
  void Show();
  std::string value, placeholder;
  int characterLimit = 0;
  int caret = 0, firstShown = 0;  // UTF-16 units
  double caretSince = 0;
  Ref<Widget> caretWidget;
};
