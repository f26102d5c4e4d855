/*
 * Declares the widgets and the state behind one cart line. _CurData and itemdata must be set
 * before prices or texts are asked for.
 */
#pragma once
#include "client/core/lua_behaviour.hpp"
#include "client/model/items/item.hpp"
#include "client/model/shop/shop_data_manager.hpp"
#include "engine/base/held.hpp"

// One line of the cart: an item with its duration or count. It updates the cart's totals.
class CartItem : public LuaBehaviour {
 public:
  Ref<Image> icon;
  Ref<Label> name, price, cuttofPrice, number, timerLab, cutOffGradeLab, leftTimeLab, MeiliLab;
  Ref<Node> diamondIcon, goldIcon, timeRoot, numRoot, MeiliGo;
  Ref<Button> button1, button2, deleteBtn, addBtn, reduce;
  Ref<Sprite> qualitySpr;

  // _SelectIndex is the position of _CurData in _ShopList; Step changes both together.
  int _ItemId = 0, _SelectIndex = 0;
  ShopDataManager::Entries _ShopList;
  Held<ShopItem> _CurData;
  // SetNum keeps it between 1 and 999.
  unsigned _Num = 1;
  // Factor on the price: 1 is the full price, 0.75 takes a quarter off.
  float cutOffGrade = 1;
  // These may be empty; the change is then made without a report.
  MethodCallback3 _OnButton, _OnNumChange;
  MethodCallback2 _OnDelete;
  Held<Item> itemdata;
  bool IsInDiscount = false;

  void SetData(int id, ShopDataManager::Entries shopList, MethodCallback3 onButton,
               MethodCallback3 onNumChange,
               MethodCallback2 onDelete);  // implemented in Lua
  void OnButton1();
  void OnButton2();
  void SetNum(int num);
  void OnDelete();
  void DeleteCallBack(bool b);
  std::string GetShowText(ShopDataManager::Entry si);
  std::string getLeftTimeStr(std::int64_t number);

  void ShowChoice();
  void AddToTotals(int sign);  // 1 or -1

 private:
  void Step(int by);
  int Price() const;
};
