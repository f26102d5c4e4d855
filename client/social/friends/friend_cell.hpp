#pragma once
#include "client/ui/lists/table_view.hpp"

// A selectable row of the couples' lists, filled in Lua. List parameters: callbacks for a row's record, and
// for taps.
class BlessCell : public TableView::ElementBase {
 public:
  static inline int selectslot = 0;
  void update() override;
  void onBgClick(Node* go);
  virtual void setSelect();

  Ref<Node> _select;
};

// A row of the friends' couples, with a selection of its own.
class FriendCell : public BlessCell {
 public:
  static inline int friendselectslot = 0;
  void update() override;
  void setSelect() override;
};
