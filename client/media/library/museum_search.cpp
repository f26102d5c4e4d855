/*
 * Shows a small dialog whose text is sent as a message instead of a direct call, so it needs no
 * pointer to the library window. The OK button and the input's submit event share OnSearchClick,
 * while the cancel button closes without sending.
 */
#include "client/core/helper.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/widgets/widgets.hpp"

// Asks for a search text for the library, and sends it to its window.
class MuseumSearch : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void OnClose() override;
  void OnSearchClick();
  void OnBackClick();

  Ref<Button> okButton;
  Ref<InputField> input;
};

CLASS(MuseumSearch, UIWindow);
FIELDS(MuseumSearch, okButton, input);

void MuseumSearch::OnOpen(Args pars) {
  SCRIPTED(MuseumSearch, OnOpen, pars);
  UIWindow::OnOpen(pars);
  okButton = GetChildComponent<Button>("ButtonOK");
  input = GetChildComponent<InputField>("Input");
  input->onSubmit.Set({this, &MuseumSearch::OnSearchClick});
  OnTap("ButtonOK", {this, &MuseumSearch::OnSearchClick});
  OnTap("ButtonCancel", {this, &MuseumSearch::OnBackClick});
}

void MuseumSearch::OnSearchClick() {
  SCRIPTED(MuseumSearch, OnSearchClick);
  constexpr int kNothingTyped = 9092;
  const std::string words = input->Value();
  // Leaves the dialog open so that the player can type. Only a text of no characters is refused;
  // spaces pass.
  if (words.empty()) return TopUI::Instance().ShowTip(kNothingTyped);
  // MuseumWindow listens for this pair of ids from OnInit on and takes the words in onSearchReq.
  // The window is closed only after the message has gone out.
  ClientMsgDispatcher::Instance().Dispatch(MH_Museum, MA_Search, {words});
  Qm::UIManager::CloseWindow(Name(), true);
}

void MuseumSearch::OnBackClick() {
  SCRIPTED(MuseumSearch, OnBackClick);
  Qm::UIManager::CloseWindow(Name(), true);
}

void MuseumSearch::OnClose() {
  SCRIPTED(MuseumSearch, OnClose);
  UIWindow::OnClose();
}
