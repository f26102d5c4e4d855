/*
 * Rows that report a tap by their slot and show their marker when that slot equals a static
 * selection shared by their class.
 */
#include "client/social/friends/friend_cell.hpp"

CLASS(BlessCell, TableView::ElementBase);
FIELDS(BlessCell, selectslot, _select);
CLASS(FriendCell, BlessCell);
FIELDS(FriendCell, friendselectslot);

void BlessCell::update() { SCRIPTED(BlessCell, update); }

void BlessCell::onBgClick(Node* go) {
  SCRIPTED(BlessCell, onBgClick, go);
  // Parameter 1 of the list is the tap callback; it receives this row's slot.
  extParam.Get<OnIntChange>(1)(slot);
}

void BlessCell::setSelect() {
  SCRIPTED(BlessCell, setSelect);
  if (_select) _select->SetActive(slot == selectslot);
}

void FriendCell::update() {
  SCRIPTED(FriendCell, update);
  BlessCell::update();
  setSelect();
}

void FriendCell::setSelect() {
  SCRIPTED(FriendCell, setSelect);
  if (_select) _select->SetActive(slot == friendselectslot);
}
