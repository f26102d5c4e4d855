#pragma once
#include "client/core/callbacks.hpp"
#include "client/ui/child_window.hpp"
#include "engine/base/held.hpp"

class Item;

// One food in the pets' window: a tap offers to use it, or to buy it if none is owned.
class PetFoodInfo : public ChildWindow {
 public:
  explicit PetFoodInfo(Node* row);
  void SetData(std::shared_ptr<Item> item, MethodCallback2 onSelect);  // `onSelect` gets this row
  void onClicked();
  void OnUse();
  void OnBuy();                   // after a purchase in the box: recounts the owned food
  void setCount(int deltaCount);  // subtracts `deltaCount`
  Held<Item> Data() const { return _data; }

  int count = 0;

 private:
  Held<Item> _data;
  MethodCallback2 _OnSelect;
};

bool IsOnSale(int itemCode);
