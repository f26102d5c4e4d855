/*
 * Lays out a grid of face buttons, taking the faces from the symbol set of a hidden label and the
 * pictures from the atlas of a template button. The grid is built on the first opening and kept,
 * while the callback is replaced on each opening. A tapped face sends its text sequence to that
 * callback and leaves the window open, so several can be picked in a row.
 */
#include "client/model/chat/chat_text.hpp"
#include "client/protocol/messages/matches.hpp"
#include "client/ui/widgets/my_ui_label.hpp"

// A button for each face. Opened with a callback, which gets the text code of each tapped face; a tap outside
// closes it.
class InputExpression : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void ArroundClick();
  void ExpressionClick(std::string sequence);

  Ref<Sprite> bgSprite;
  Ref<Node> button, anchor;
  Ref<MyUILabel> label;
  MethodCallback2 inputcallback;
};

CLASS(InputExpression, UIWindow);
FIELDS(InputExpression, bgSprite, button, anchor, label, inputcallback);

void InputExpression::OnOpen(Args pars) {
  SCRIPTED(InputExpression, OnOpen, pars);
  UIWindow::OnOpen(pars);
  inputcallback = pars.Get<MethodCallback2>(0, nullptr);
  // Without this return, reopening would add a second set of buttons and another listener.
  if (anchor) return;  // laid out already
  const std::string back = "Container/center/SpriteBg";
  Listen<Qm::CS_PacketGameStartRes>([this](const Bytes&) { ArroundClick(); });  // closes as a round starts
  OnTap("Container", {this, &InputExpression::ArroundClick});
  bgSprite = GetChildComponent<Sprite>(back);
  anchor = GetChild(back + "/Scroll View/Anchor");
  button = GetChild(back + "/Scroll View/Anchor/Button");
  label = GetChildComponent<MyUILabel>(back + "/Label");
  label->node->SetActive(false);

  const auto atlas = button->Need("Sprite")->Need<Sprite>()->GetAtlas();
  const int w = button->Need<Widget>()->Width(), h = button->Need<Widget>()->Height();
  int x = 0, y = 0;
  for (auto& symbol : label->symbols->symbols) {
    if (ChatText::Line(symbol->sequence) != symbol->sequence) continue;  // skips reserved marks
    const auto frame = symbol->spriteName.find('_');
    // Drops what follows the first underscore: smile_01 becomes smile. A name that starts with an
    // underscore, or has none, is kept whole.
    const auto image = symbol->spriteName.substr(0, frame == 0 ? std::string::npos : frame);
    // A missing image leaves no gap, because x and y have not moved yet.
    if (!atlas->Find(image)) {
      LogInfo(image + " not find");
      continue;
    }
    Node* copy = button->Copy(anchor.get());
    copy->name = image;
    // The position is the button's centre, and rows grow downwards: a 40 by 40 button at 0, 0 is
    // centred on 20, -20.
    copy->SetLocalPosition(Vector3(x + w / 2, y - h / 2, 0));
    x += w;
    // Starts a new row when another button would not fit. With width 100 and buttons of 40, x = 80
    // would need 120, so a row holds two.
    if (bgSprite->Width() < x + w) x = 0, y -= h;
    auto* sprite = copy->Need("Sprite")->Need<Sprite>();
    sprite->SetSprite(image);
    sprite->MakePixelPerfect();
    copy->Need<Button>()->SetClick(
        {this, [this, sequence = symbol->sequence] { ExpressionClick(sequence); }});
  }
  // Hidden only after the loop, as the copies are not switched on individually.
  button->SetActive(false);
  GetChildComponent<ScrollView>(back + "/Scroll View")->ResetPosition();
}

void InputExpression::ExpressionClick(std::string sequence) {
  SCRIPTED(InputExpression, ExpressionClick, sequence);
  inputcallback(sequence);
}

void InputExpression::ArroundClick() {
  SCRIPTED(InputExpression, ArroundClick);
  Qm::UIManager::CloseWindow(Name());
}
