/*
 * Declares a shelf cell that holds the exchange offer it shows and the callbacks for selecting and
 * buying it.
 */
#pragma once
#include "client/config/rows/shops.hpp"
#include "client/shop/shelves/shelf_cell.hpp"
#include "engine/base/held.hpp"

// One offer of the zodiac shop, paid in fragments.
class ConstellationShopItemInfo : public ShelfCell {
 public:
  Ref<Label> labCost;
  Ref<Button> btnExchange;
  Ref<Image> costIcon;
  // Read again by OnEnsureBuy, so it must name the offer being bought.
  Held<Qm::ExchangeShopInfo> _ExhchangeData;
  MethodCallback1 _OnSelect;
  MethodCallback2 _OnBuy;

  void Wake() override;
  void OnClick() override;
  void SetData(std::shared_ptr<Qm::ExchangeShopInfo> data, MethodCallback1 selectItem, MethodCallback2 onBuy);
  void OnBuy();
  void OnEnsureBuy(bool b);
};
