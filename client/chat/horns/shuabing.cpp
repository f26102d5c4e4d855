/*
 * Shows an item with a counter that grows while the same item keeps coming, by opening or by
 * message. Both ways meet in NewShuaPing, and Refresh restarts the animation.
 */
#include "client/model/items/item.hpp"
#include "client/pieces/item_cell.hpp"
#include "client/pieces/item_picture.hpp"

// Counts repeated items in a row, and fades out after the last. See ChatManager::NewShuaPing.
class Shuabing : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void NewShuaPing(Args pars);
  void Refresh();

  int itemid = 0, itemnum = 0;
};

CLASS(Shuabing, UIWindow);
FIELDS(Shuabing, itemid, itemnum);

void Shuabing::OnInit() {
  SCRIPTED(Shuabing, OnInit);
  Listen(MH_Chat, MA_Shuabing, {this, &Shuabing::NewShuaPing});
}

void Shuabing::OnOpen(Args pars) {
  SCRIPTED(Shuabing, OnOpen, pars);
  // Forgets the last item, so that a reopened window counts from 1 even for the same one.
  itemid = 0;
  NewShuaPing(pars);
}

void Shuabing::NewShuaPing(Args pars) {
  SCRIPTED(Shuabing, NewShuaPing, pars);
  if (pars.size() == 0) return;
  // Stores the new item and compares it with the one before: items 7, 7, 9 give the counts 1, 2,
  // 1.
  itemnum = std::exchange(itemid, pars.Get<int>(0)) == pars.Get<int>(0) ? itemnum + 1 : 1;
  Refresh();
}

void Shuabing::Refresh() {
  SCRIPTED(Shuabing, Refresh);
  constexpr float kLegibleSeconds = 0.6f, kFadeSeconds = 0.4f, kSmall = 0.9f, kGrowSeconds = 0.3f;
  if (!itemid) return;
  ItemPicture::Show(GetChildComponent<Image>("Sprite/Texture"), ItemCell::ThingOf(itemid));
  GetChildComponent<Label>("Sprite/Label")->SetText(Format("×{0}", itemnum));
  auto bg = GetChild("Sprite");
  Tween::Stop(bg);  // stops the fade-out, as another item has come
  // The stopped fade may have left the picture half transparent.
  bg->Need<Widget>()->SetAlpha(1);
  const auto close = [this] { Qm::UIManager::CloseWindow(Name()); };
  // Closes the window one second after the last item: 0.6 seconds legible, then 0.4 fading.
  Tween::Fade(bg, 0, kFadeSeconds).After(kLegibleSeconds).Then({this, close});
  bg->SetLocalScale(Vector3(kSmall));
  Tween::Scale(bg, Vector3(1), kGrowSeconds);
}
