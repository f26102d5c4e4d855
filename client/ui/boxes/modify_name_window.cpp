/*
 * Lets the player type a name and hands the outcome to the opener's callback. Opening fills the
 * title, the hint and the field. OK checks the field and, on a bad name, shows a tip and leaves
 * the window open; a good name and Cancel both end in Answer.
 */
#include "client/core/helper.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/widgets/widgets.hpp"

// Asks for a name. Opened with [title, hint, callback, the name so far]; the callback gets [true, the name]
// or [false].
class ModifyNameWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void onBtnOkClicked();
  void onBtnCancelClicked();

 private:
  void Answer(Args answer);
  MethodCallback3 m_CallBack;
};

CLASS(ModifyNameWindow, UIWindow);

void ModifyNameWindow::OnOpen(Args pars) {
  SCRIPTED(ModifyNameWindow, OnOpen, pars);
  // With any other number of arguments the window still opens, but with empty texts and no
  // callback, so its buttons can only close it.
  const bool isWhole = pars.size() == 4;
  if (!isWhole) LogError("ModifyNameWindow wrong parameters");
  auto text = [&](std::size_t i) { return isWhole ? pars.Get<std::string>(i) : std::string(); };
  m_CallBack = isWhole ? pars.Get<MethodCallback3>(2, nullptr) : nullptr;
  OnTap("Mask/Board/Buttons/OK", {this, &ModifyNameWindow::onBtnOkClicked});
  OnTap("Mask/Board/Buttons/Cancel", {this, &ModifyNameWindow::onBtnCancelClicked});
  GetChildComponent<Label>("Mask/Board/Background/lab_title")->SetText(text(0));
  GetChildComponent<Label>("Mask/Board/lab_tips")->SetText(text(1));
  GetChildComponent<InputField>("Mask/Board/input_name")->SetValue(text(3));
}

void ModifyNameWindow::onBtnOkClicked() {
  SCRIPTED(ModifyNameWindow, onBtnOkClicked);
  constexpr int kEmptyText = 9193, kRefusedText = 2445;
  const std::string name = GetChildComponent<InputField>("Mask/Board/input_name")->Value();
  if (name.empty()) return TopUI::Instance().ShowTip(kEmptyText);
  // ValidateText has to give the name back unchanged: a text that it would alter is refused, not
  // silently corrected. "Ann " fails for its last space.
  if (Helper::ValidateText(name, false) != name || name.find_first_of("\n\r\t") != std::string::npos ||
      name.ends_with(' '))
    return TopUI::Instance().ShowTip(kRefusedText);
  Answer({true, name});
}

void ModifyNameWindow::onBtnCancelClicked() {
  SCRIPTED(ModifyNameWindow, onBtnCancelClicked);
  Answer({false});
}

void ModifyNameWindow::Answer(Args answer) {
  // Emptied before anything else, so a second tap finds no callback and the opener hears one
  // answer per opening.
  const auto callback = std::exchange(m_CallBack, nullptr);
  Qm::UIManager::CloseWindow(Name(), true);
  if (callback) callback(answer);
}
