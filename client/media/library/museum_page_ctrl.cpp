/*
 * Shows a row of page labels and tracks which one is current. Init binds each label's click to its
 * index, setString gives titles to the labels in use, and setDefault then picks the current page.
 * A click goes from MuseumPageState to ChildClickCallBack, which updates the index, tells the
 * owner and moves the highlight.
 */
#include "client/media/library/museum_page_ctrl.hpp"

#include "engine/base/release_later.hpp"
#include "engine/widgets/interface.hpp"

RECORD(MuseumPageState);
CONSTRUCTOR(MuseumPageState, Node*);
FIELDS(MuseumPageState, _root, _lighttype, _normaltype, _lightLabel, _normalLabel, _enable, _callback,
       _param);
RECORD(MuseumPageCtrl);
FIELDS(MuseumPageCtrl, _childs, _cursel, _callback);
METHODS(MuseumPageCtrl, cursel);

MuseumPageState::MuseumPageState(Node* root) : _root(root) {
  // A state without a root has no widgets, so Select, unSelect and setString must not be called on
  // it.
  if (!root) return;
  Listener::Get(root)->SetClick({this, &MuseumPageState::OnClick});
  _lighttype = root->Need("Checkmark");
  _normaltype = root->Need("Background");
  _lightLabel = root->Need("Checkmark/Label")->Need<Label>();
  _normalLabel = root->Need("Background/Label")->Need<Label>();
  unSelect();
}

void MuseumPageState::setCallBack(MethodCallback2 callback, Value param) {
  SCRIPTED(MuseumPageState, setCallBack, callback, param);
  _callback = callback;
  _param = param;
}

void MuseumPageState::Enable(bool e) {
  SCRIPTED(MuseumPageState, Enable, e);
  _enable = e;
  // A disabled label loses its text but its node stays active; OnClick is what ignores its taps.
  if (!e) setString("");
}

void MuseumPageState::Select() {
  SCRIPTED(MuseumPageState, Select);
  _normaltype->SetActive(false);
  _lighttype->SetActive(true);
}

void MuseumPageState::unSelect() {
  SCRIPTED(MuseumPageState, unSelect);
  _normaltype->SetActive(true);
  _lighttype->SetActive(false);
}

void MuseumPageState::setString(std::string str) {
  SCRIPTED(MuseumPageState, setString, str);
  // Each look has its own label, and both get the text so that it stays the same when the
  // highlight moves.
  _normalLabel->SetText(str);
  _lightLabel->SetText(str);
}

void MuseumPageState::OnClick(Node* go) {
  SCRIPTED(MuseumPageState, OnClick, go);
  if (_enable && _callback) _callback(_param);
}

void MuseumPageCtrl::Init(std::vector<Node*> objects) {
  SCRIPTED(MuseumPageCtrl, Init, objects);
  ReleaseLater(_childs);
  for (int index = 0; Node * object : objects) {
    auto& page = _childs.emplace_back(std::make_shared<MuseumPageState>(object));
    // The index is the label's position in _childs, which Highlight compares with _cursel, so
    // _childs has to start out empty here.
    page->setCallBack({this, &MuseumPageCtrl::ChildClickCallBack}, index++);
    page->Enable(false);
  }
}

void MuseumPageCtrl::setString(std::vector<std::string> titles) {
  SCRIPTED(MuseumPageCtrl, setString, titles);
  _cursel = -1;
  for (std::size_t i = 0; i < _childs.size(); ++i) {
    // With three labels and two titles, labels 0 and 1 are enabled and label 2 is cleared and
    // disabled. Titles beyond the last label are dropped.
    _childs[i]->Enable(i < titles.size());
    if (i >= titles.size()) continue;
    _childs.at(i)->setString(titles[i]);
    // Leaves each titled label lit, so setDefault has to follow to leave just one highlighted.
    _childs.at(i)->Select();
  }
}

void MuseumPageCtrl::setCallBack(MethodCallback2 callback) {
  SCRIPTED(MuseumPageCtrl, setCallBack, callback);
  _callback = callback;
}

void MuseumPageCtrl::setDefault(int slot) {
  SCRIPTED(MuseumPageCtrl, setDefault, slot);
  _cursel = slot;
  Highlight();
}

void MuseumPageCtrl::ChildClickCallBack(Value index) {
  SCRIPTED(MuseumPageCtrl, ChildClickCallBack, index);
  if (index.To<int>() == _cursel) return;
  _cursel = index.To<int>();
  // The index is stored before this call because the owner reads it back through cursel().
  // Highlight comes after it, so a page set by the callback is the one that gets lit.
  if (_callback) _callback(index);
  Highlight();
}

void MuseumPageCtrl::Highlight() {
  for (int i = 0; i < std::ssize(_childs); ++i) i == _cursel ? _childs[i]->Select() : _childs[i]->unSelect();
}
