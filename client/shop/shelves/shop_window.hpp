#pragma once
#include "client/model/shop/shop_item.hpp"
#include "client/pieces/payment.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/base/held.hpp"

class Item;
class ShopNormal;
class TweenScale;

// The shop: shelves beside an avatar that tries items on. Its logic is in Lua (content/scripts/shop/); the
// baby's shop derives from it.
class ShopWindow : public UIWindow {
 public:
  Ref<ShopNormal> shopNormal, currentShop;
  Ref<Button> returnbtn, bag, cart, saveBtn, _btnOtherShop, _btnConstellation, _btnMysterious;
  Ref<Label> buyNumLab, saveNumLab, _labelShopTitle;
  Ref<TweenScale> _Tween;
  Ref<Node> _layerOtherShop, _maskOtherShop, _bg1, _bg2, firstShopItem, shopItem2;
  Ref<Toggle> _toggleShopNormal, _toggleShopBoutique, _toggleShopSale;
  Ref<Node> _FlyPanel;  // the cart, where cells fly to
  Held<Item> _PutOnFineItem;
  ::Gender _Gender = ::Gender::None;  // gender of the shown items
  int shopItemIdx = 1, times = 0;

  // Implemented in Lua
  void OnInit() override;
  void OnDestroy() override;  // empty
  void OnOpen(Args pars) override;
  void OnClose() override;
  virtual void OnRefreshItem(Node* go, Value data);
  virtual void OnSelectItem(Value par);
  virtual void AddSaveItem(std::shared_ptr<Item> item);
  void OnReturn();
  void OnZhekouItemsRes(const Bytes& ms);

  void DoChangePage(Args pars);
  void OnOterShopClicked();
  void OnBag();
  void ReturnCallBack(bool b);

  // Overridden by the baby's shop
  virtual void OnRefresh1() {}
  virtual int BabyId() const { return 0; }

  // The sale
  void BuyOffer(int id, int friendSn = 0, const std::string& words = {});
  void GetZhekouItemsReq();
  void OnZhekouBuyRes(const Bytes& ms);
  void OnZhekouUpdateRes(const Bytes& ms);

  void ListenToShops();  // listens to the sale's answers; cart and bag changes call OnRefresh

 private:
  void OnOfferAnswer(const Bytes& ms);
  Payment payment;  // for an offer of the sale
  int askedOffer = 0, receiver = 0;
  void OnCartChanged(Args) { OnRefresh(); }
  void OnOwnRecord(const Bytes&) { OnRefresh(); }
};
