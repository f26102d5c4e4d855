#pragma once
#include "client/items/presents/item_board.hpp"
#include "client/pieces/payment.hpp"

class PresentWindowItemInfo : public ItemBoardCell {
 public:
  explicit PresentWindowItemInfo(Node* root);
  void SetData(Args pars) override;  // [parameters of the base, the board's source]

  int sourceType = 0;
};

// The board of presents. Opened with [] in a room, or for one player with [RoleData] or [usersn, nick].
class PresentWindow : public ItemBoard {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void setSendItem(Args pars);
  void setTargetPlayer(Args pars);  // [slot, send at once, count]
  void onBtnChoosePlayerClicked();
  void onItemSendRes(const Bytes& ms);
  static int ShopItemSort(std::shared_ptr<ShopItem> left, std::shared_ptr<ShopItem> right);

  int sourceType = -1;  // 1: in a room; 2: for one player

 private:
  std::unique_ptr<ItemBoardCell> MakeCell(Node* root) override;
  Args CellData(int type, Value thing) override { return {type, thing, sourceType}; }
  std::vector<BagData> OwnedItems() override;
  bool Accepts(const Item& item) const override { return item.SubType != kInteraction; }
  void OnSlideOutBegin() override;
  void OnSlideOutEnd() override;
  void ChooseTargetInRoom();
  void Send(int count);

  Payment payment;
};
