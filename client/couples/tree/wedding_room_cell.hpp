#pragma once
#include "client/ui/lists/table_view.hpp"

// An open wedding garden on the couples' board. List parameters: callbacks for a row's record, its selection,
// and entering its garden. Filled by scripts.
class WeddingRoomCell : public TableView::ElementBase {
 public:
  void setObject(Node* o) override;
  void update() override;
  void setSelect();
  void onBgClick();
  void onEnterClick();

  static inline int _selectslot = 0;
  Ref<Image> _gongicon, _shouicon;
  Ref<Label> _gonglv, _gongname, _shoulv, _shouname, _num, _btntitle;
  Ref<Node> _select, _btnenter;
  Ref<Sprite> _finishtag;
};
