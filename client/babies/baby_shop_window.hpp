#pragma once
#include "client/babies/baby_on_show.hpp"
#include "client/shop/shelves/shop_normal.hpp"
#include "client/shop/shelves/shop_window.hpp"

// The shop for babies' clothes. Tried-on items are saved as an outfit, which a single purchase buys and puts
// on.
class BabyShopWindow : public ShopWindow, public BabyOnShow {
 public:
  Ref<ShopBaby> shopBaby;

  BabyShopWindow() : BabyOnShow(static_cast<UIWindow&>(*this)) {}
  void OnInit() override;
  void OnDestroy() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  int BabyId() const override { return m_babyId; }

  void OnSelectItem(Value par) override;
  void AddSaveItem(std::shared_ptr<Item> item) override;
  void OnShopItemSelectCheck(Args pars);
  void OnRefresh1() override;  // takes off the tried-on items
  void OnRefreshCartNum(Args pars);
  void onBtnSaveClicked();
  void OnBtnCartClicked();
  void OnBag();
  void OnReturn();
  void ReturnCallBack(bool yes);
  void OnDrag(Node* go, Vector2 delta);

  // Switching babies
  void OnBtnLeft();
  void OnBtnRight();
  void OnMale();
  void OnFemale();
  void OnChangeBaby();
  void ChangeBaby();

  void OnBabyEquipRes(const Bytes& ms);
  void OnBabyInfoRes(const Bytes& ms);

  // Hooks for Lua, which implements only RefreshBabyInfo
  void RefreshBabyInfo();
  bool OnUpdate(float seconds) override;
  void OnRefreshItem(Node* go, Value data) override;

 private:
  void OnBabyShown() override;
  void ShowCount(const Ref<Label>& label, int count);
  void PulseSaveButton(bool on);
  void SwitchBaby();
};
