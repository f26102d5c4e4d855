#pragma once
// Confirms a present or an interaction. Opened with [kFromBag, BagData, target] or [kFromShop, ShopItem,
// target]; the target is 0 while none is chosen.
#include "client/items/item_box.hpp"
#include "client/items/presents/item_board.hpp"

class SendBox : public ItemBox {
 public:
  void setPars(Args pars);
  void setData();
  void refreshLabels() override;
  void Announce();  // raises an event with the chosen item and its cost

  int type = kFromBag, targetSn = 0;
  BagData bagData;
  int globalCfg = 0;  // wealth points per diamond

 private:
  std::int64_t MaxCount() const override { return type == kFromBag ? bagData.Number : ItemBox::MaxCount(); }
  std::int64_t Pieces() const override { return currentNum; }
};

// The box for a present. Opened and sent in Lua.
class PresentSendWindow : public SendBox {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void refreshLabels() override;
  void onBtnSendClicked();
  void onItemSendRes(const Bytes& ms);
};

class InteractSendWindow : public SendBox {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void onBtnSendClicked();
  void onInteractSendRes(const Bytes& ms);

  static void getAnimName(int itemCode, std::string& left, std::string& right);
  static float getAnimLength(int itemCode);
  // Requests the interaction. Shows a tip if the target has left or the player shares a ride.
  static bool Send(int itemCode, int targetSn, int goneText, int price);
};
