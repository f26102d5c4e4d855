/*
 * Offers the message box windows as plain functions. Each one packs its texts and callbacks into
 * the argument list of a window, which reads them by position, so the order here has to match
 * ReadTexts and NameButtons.
 */
#include "client/ui/boxes/box.hpp"

#include "client/core/helper.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/widgets/label.hpp"
#include "engine/widgets/panel.hpp"

using Qm::UIManager;

namespace Box {

Text::Text(int number) : words(Helper::GetLanguage(number)) {}
Text::Text(const char* name) : words(Helper::GetLanguage(name)) {}

void Tell(const Text& text) { UIManager::OpenWindow("MessageBoxWindow", {text.words}); }

void Tell(const Text& title, const Text& text) {
  UIManager::OpenWindow("MessageBoxWindow", {title.words, text.words});
}

void Tell(const Text& title, const Text& text, VoidCallBack then, const Text& button) {
  constexpr const char* kBox = "MessageBoxWindow2";
  constexpr int kAmongBoxes = 1000;  // not urgent, unlike this window's other notices
  // The depth and label below would otherwise change the notice that is already open.
  if (!UIManager::OpenWindow(kBox, {title.words, text.words, then})) return;  // another notice is open
  const auto window = UIManager::GetWindow(kBox);
  // Comes after opening, because the window's OnOpen sets a far higher depth.
  window->Root->Need<Panel>()->SetDepth(kAmongBoxes);
  window->GetChildComponent<Label>("Mask/Background/OKOne/Label")->SetText(button.words);
}

bool Ask(const Text& title, const Text& question, VoidCallBack yes, const Buttons& buttons) {
  // Adapts a callback for yes alone: declining closes the box and calls nothing.
  const OnBoolChange answer = [yes](bool agrees) {
    if (agrees) yes();
  };
  return Ask(title, question, answer, buttons);
}

bool Ask(const Text& title, const Text& question, OnBoolChange answer, const Buttons& buttons) {
  // Button texts and `isGain` take places 3 to 5; an empty text selects the usual label.
  return UIManager::OpenWindow("MessageBoxWindow", {title.words, question.words, answer, buttons.yes.words,
                                                    buttons.no.words, buttons.isGain});
}

bool AskWithCountdown(int seconds, const Text& question, OnBoolChange answer) {
  // Here the text comes first and the seconds second, without a title.
  return UIManager::OpenWindow("MessageBoxCountDownWindow", {question.words, seconds, answer});
}

void TellOnTop(const Text& text, VoidCallBack then) {
  UIManager::OpenWindow("MessageBoxWindow2", {text.words, then});
}

void TellOnTop(const Text& title, const Text& text, VoidCallBack then) {
  UIManager::OpenWindow("MessageBoxWindow2", {title.words, text.words, then});
}

}  // namespace Box
