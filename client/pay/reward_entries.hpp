#pragma once
// Rows of the VIP pages and of the first-pay gift. Lua creates them on copies of their templates.
#include "client/model/items/bag_data_manager.hpp"
#include "client/ui/child_window.hpp"
#include "engine/base/held.hpp"

class Button;

// One privilege of a VIP level.
class VipWindowDescInfo : public ChildWindow {
 public:
  using ChildWindow::ChildWindow;
  void SetData(int index, std::string desc);
};

// An item of a gift, with its count or days.
class VipWindowItemInfo : public ChildWindow {
 public:
  explicit VipWindowItemInfo(Node* root);
  void SetData(BagData bagData);
  void TryOnOrShowTip();  // tries the item on, or shows its tip

  Held<Item> Data;
  Ref<Button> btn;

 protected:
  void Show(BagData thing, const char* frame, float scale);
};

// A VipWindowItemInfo with the item's name.
class FirstPayItemInfo : public VipWindowItemInfo {
 public:
  explicit FirstPayItemInfo(Node* root);
  void SetData(BagData bagData, int index);
};
