#pragma once
#include "client/items/presents/item_board.hpp"
#include "client/model/session/awaited_answer.hpp"

// An interaction of two avatars, with the VIP level that it requires.
class InteractWindowItemInfo : public ItemBoardCell {
 public:
  explicit InteractWindowItemInfo(Node* root);
  void SetData(Args pars) override;
};

// The board of interactions for two avatars. Closing hides it; the room's window destroys it.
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
  void OfferGestures(Vector2 finger);  // single-avatar gestures; in Lua
  void onItemSendRes(const Bytes& ms);
  void onInteractSendRes(const Bytes& ms);

  AwaitedAnswer awaited;  // also for interactions sent by InteractSendWindow

 private:
  std::unique_ptr<ItemBoardCell> MakeCell(Node* root) override;
  std::vector<BagData> OwnedItems() override;
  bool Accepts(const Item& item) const override { return item.SubType == kInteraction; }
  void OnSlideOutEnd() override;
};
