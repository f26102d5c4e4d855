#pragma once
#include "client/ui/lists/table_view.hpp"

// A row of the couples' lists, of which one is marked. The scripts fill it. Its list's first parameter gives
// the record of a row, the second hears of a tap.
class BlessCell : public TableView::ElementBase {
 public:
  static inline int selectslot = 0;
  void update() override;
  void onBgClick(Node* go);
  virtual void setSelect();

  Ref<Node> _select;
};

// The same in the list of friends, whose mark is its own.
class FriendCell : public BlessCell {
 public:
  static inline int friendselectslot = 0;
  void update() override;
  void setSelect() override;
};
