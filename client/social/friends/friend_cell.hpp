#pragma once
#include "client/ui/lists/table_view.hpp"

// A row of the couples' lists, one of which is selected. Filled in Lua. The list's first parameter returns a
// row's record, the second is called on a tap.
class BlessCell : public TableView::ElementBase {
 public:
  static inline int selectslot = 0;
  void update() override;
  void onBgClick(Node* go);
  virtual void setSelect();

  Ref<Node> _select;
};

// The same for the friend list, with its own selection.
class FriendCell : public BlessCell {
 public:
  static inline int friendselectslot = 0;
  void update() override;
  void setSelect() override;
};
