#pragma once
// The rows of the VIP pages and of the first-pay gift. The scripts make them on copies of their templates.
#include "client/model/items/bag_data_manager.hpp"
#include "client/ui/child_window.hpp"
#include "engine/base/held.hpp"

class Button;

// One privilege.
class VipWindowDescInfo : public ChildWindow {
 public:
  using ChildWindow::ChildWindow;
  void SetData(int index, std::string desc);
};

// One thing of a gift, with its pieces or days.
class VipWindowItemInfo : public ChildWindow {
 public:
  explicit VipWindowItemInfo(Node* root);
  void SetData(BagData bagData);
  void ShowMore();  // lets the player try it on, or tells what it is

  Held<Item> Data;
  Ref<Button> btn;

 protected:
  void Show(BagData thing, const char* frame, float scale);
};

// The same with its name.
class FirstPayItemInfo : public VipWindowItemInfo {
 public:
  explicit FirstPayItemInfo(Node* root);
  void SetData(BagData bagData, int index);
};
