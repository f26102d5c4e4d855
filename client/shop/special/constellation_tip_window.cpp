/*
 * Opens a window with a title, a list of numbered lines and an OK button that closes it. OnOpen
 * turns the parameters into msg, _title and showTip, then UpdateUI looks up the nodes and writes
 * those fields into them, so the fields must be set first.
 */
#include "client/ui/lists/short_list.hpp"

constexpr int kGoodToKnow = 2660, kHowToPlay = 9350;

// Shows numbered lines: the last parameter, split by "|". The parameter count, 1 to 3, sets the form.
class ConstellationTipWindow : public UIWindow {
 public:
  std::vector<std::string> msg;
  std::string _title;
  bool showTip = false;
  Ref<Node> btnOk, labTipGo;
  Ref<Label> labTitle;

  void OnOpen(Args pars) override;
  void UpdateUI();
  void OnClickOk();

 private:
  std::vector<Ref<Node>> lines;
};

CLASS(ConstellationTipWindow, UIWindow);
FIELDS(ConstellationTipWindow, msg, _title, showTip, btnOk, labTipGo, labTitle);

void ConstellationTipWindow::OnOpen(Args pars) {
  SCRIPTED(ConstellationTipWindow, OnOpen, pars);
  std::string text;
  // Only the number of parameters and the last one matter; the others aren't read. {true, "a|b"}
  // has two, so the text comes from index 1, the title is kGoodToKnow and labTipGo is shown.
  if (const std::size_t form = pars.size(); form >= 1 && form <= 3) {
    if (pars[form - 1].Is<std::string>()) text = pars.Get<std::string>(form - 1);
    _title = form == 3 ? Helper::GetLanguage(kHowToPlay) : Helper::GetLanguage(kGoodToKnow);
    showTip |= form == 2;
  }
  const auto lines = Split(text, '|');
  msg = std::vector<std::string>(lines.begin(), lines.end());
  UpdateUI();
}

void ConstellationTipWindow::UpdateUI() {
  SCRIPTED(ConstellationTipWindow, UpdateUI);
  btnOk = GetChild("Mask/Background/OKOne");
  btnOk->SetActive(true);
  OnTap("Mask/Background/OKOne", {this, &ConstellationTipWindow::OnClickOk});
  labTipGo = GetChild("Mask/Background/Board/Scroll View/Label");
  labTipGo->SetActive(showTip);
  labTitle = GetChildComponent<Label>("Mask/Background/Others/LabelTitle");
  labTitle->SetText(_title);
  FillRows(GetChild("Mask/Background/Board/Scroll View/Grid/labItem"), lines, msg,
           [](Node* line, auto& text, int i) {
             // The name doubles as the shown number, counted from 1: index 0 gives "1".
             line->name = std::to_string(i + 1);
             line->Need("numSpr/Label")->Need<Label>()->SetText(line->name);
             line->Need("Label")->Need<Label>()->SetText(text);
           });
}

void ConstellationTipWindow::OnClickOk() {
  SCRIPTED(ConstellationTipWindow, OnClickOk);
  Qm::UIManager::CloseWindow(Name(), true);
}
