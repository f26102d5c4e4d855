#pragma once
#include "client/items/presents/item_board.hpp"
#include "client/model/session/awaited_answer.hpp"

// Something that two avatars do together, with the VIP level that it asks for.
class InteractWindowItemInfo : public ItemBoardCell {
 public:
  explicit InteractWindowItemInfo(Node* root);
  void SetData(Args pars) override;
};

// The board of what two avatars do together. Closing only hides it; it ends with the room's window.
class InteractWindow : public ItemBoard {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void showWin();
  void closeWin();
  void setSendItem(Args pars);
  void setTargetPlayer(Args pars);
  void onAudience(Args pars);
  void onBtnChoosePlayerClicked();
  void onBtnAloneClicked(Node* button);
  void OfferGestures(Vector2 finger);  // those for one avatar; by the scripts
  void onItemSendRes(const Bytes& ms);
  void onInteractSendRes(const Bytes& ms);

  AwaitedAnswer awaited;  // to what is played, also from the box

 private:
  std::unique_ptr<ItemBoardCell> MakeCell(Node* root) override;
  std::vector<BagData> Owned() override;
  bool Takes(const Item& item) const override { return item.SubType == kInteraction; }
  void SlidOut() override;
};
