/*
 * Binds a list row to its widgets and turns taps into calls of the list's callbacks. setObject
 * finds the widgets and attaches the click handlers, which pass the row's slot on through
 * extParam. The selected slot is one static value shared by the rows, so setSelect has to run on
 * the old row as well as the new one.
 */
#include "client/couples/tree/wedding_room_cell.hpp"

#include "engine/base/properties.hpp"

CLASS(WeddingRoomCell, TableView::ElementBase);
PROPERTIES(WeddingRoomCell, _selectslot);
FIELDS(WeddingRoomCell, _gongicon, _shouicon, _gonglv, _gongname, _shoulv, _shouname, _num, _btntitle,
       _select, _btnenter, _finishtag);

void WeddingRoomCell::setObject(Node* o) {
  SCRIPTED(WeddingRoomCell, setObject, o);
  ElementBase::setObject(o);
  _gongicon = o->Need("userIcongong/icon")->Need<Image>();
  _gonglv = o->Need("userIcongong/lv")->Need<Label>();
  _gongname = o->Need("LabelNamegong")->Need<Label>();
  _shouicon = o->Need("userIconshou/icon")->Need<Image>();
  _shoulv = o->Need("userIconshou/lv")->Need<Label>();
  _shouname = o->Need("LabelNameshou")->Need<Label>();
  _num = o->Need("LabelNum")->Need<Label>();
  _btntitle = o->Need("LabelState")->Need<Label>();
  _select = o->Need("select");
  _btnenter = o->Need("ButtonEnter");
  _finishtag = o->Need("Spritetag")->Need<Sprite>();
  Listener::Get(o)->SetClick([row = Ref(this)](Node*) { row->onBgClick(); });
  Listener::Get(_btnenter.get())->SetClick([row = Ref(this)](Node*) { row->onEnterClick(); });
}

void WeddingRoomCell::update() { SCRIPTED(WeddingRoomCell, update); }

void WeddingRoomCell::setSelect() {
  SCRIPTED(WeddingRoomCell, setSelect);
  _select->SetActive(slot == _selectslot);
}

void WeddingRoomCell::onBgClick() {
  SCRIPTED(WeddingRoomCell, onBgClick);
  // Index 1 is the selection callback and index 2, used by onEnterClick, the one for entering;
  // index 0 fetches the record.
  extParam.Get<OnIntChange>(1)(slot);
}

void WeddingRoomCell::onEnterClick() {
  SCRIPTED(WeddingRoomCell, onEnterClick);
  extParam.Get<OnIntChange>(2)(slot);
}
