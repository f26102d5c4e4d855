#pragma once
#include "client/protocol/records/items.hpp"
#include "client/shop/shelves/shelf_cell.hpp"
#include "engine/base/held.hpp"

// One offer of the sale, with its stock and the time to its start or end.
class ShopSaleItemInfo : public ShelfCell {
 public:
  Ref<Label> oldCostLabel, realCostLabel, hotNewLab, CountDownLabel, LeftText, LeftLabel, qianggouLeftLab,
      LabelBtnBuy, Limit, DiscountLabel;
  Ref<Sprite> hotNewSpr;
  Ref<Node> goldIcon1, goldIcon2, diamondIcon1, diamondIcon2, panelOpen, NotOpen, AlreadyBuy, SoldOut,
      qianggouLeft, OldCost, RealCost, LeftCount, Discount;
  Ref<Button> BtnBuy, BtnGift;
  Held<Qm::ZhekouShopItem> _ShopData;
  MethodCallback2 _OnSelect;

  void Wake() override;
  void Update() override;
  void OnClick() override;

  void SetData(std::shared_ptr<Qm::ZhekouShopItem> data, MethodCallback2 selectItem);
  void OnZhekouItemsRes(const Bytes& ms);
  void OnRefresh();
  void onBuyClicked();
  void SendZhekouBuyReq(int id, int usersn);
  void onGiftClicked();
  void TweenFinish();

 private:
  void ShowPrices();
  void ShowSeats();
  void EnableButtons(bool on);
  void OnConfirmed(bool yes);
  std::optional<std::uint32_t> shownSecond;
  int askedAbout = 0;  // id of the offer in the question; the cell may show another when answered
};
