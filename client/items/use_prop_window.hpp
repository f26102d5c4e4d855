#pragma once
#include "client/model/items/bag_data_manager.hpp"
#include "client/model/shop/shop_item.hpp"
#include "client/ui/child_window.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/base/held.hpp"

// One prop: with buttons to buy it and switch it on or off, or, for a room-top prop, to use it.
class UsePropInfo : public ChildWindow {
 public:
  explicit UsePropInfo(Node* root);
  void Destroy() override;
  void SetData(int itemId);  // implemented in Lua
  void changeStatus(bool inUse);
  void changeBtnsByNum();
  void Update();
  void OnBtnBuyClicked();
  void OnBtnUseClicked();
  void SendItemUseReq(bool b);
  void onItemEquipRes(const Bytes& ms);
  void onItemUseRes(const Bytes& ms);  // implemented in Lua
  void OnUpdateInfoRes(const Bytes& ms);
  bool IsRoomTop() const;

  int ItemId = 0;
  Held<Item> itemData;
  Held<ShopItem> shopItem;
  BagData bagData;
  bool isUsed = false;

 private:
  bool IsShown() const { return m_Root && m_Root->IsActive(); }
  void ShowDescription();
};

// The props for a room and its rounds. Opened with [] or [callback for closing].
class UsePropWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  bool OnUpdate(float seconds) override;
  void setItems();
  void refreshItems();
  void onItemClicked();
  void onBtnCloseClicked();

  std::vector<std::shared_ptr<Item>> props;
  VoidCallBack reflashCallFun;

 private:
  void ShowGold();
  std::vector<std::unique_ptr<UsePropInfo>> itemList;
};
