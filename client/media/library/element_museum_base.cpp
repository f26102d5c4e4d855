/*
 * Passes the events of one library row on to the window that owns the list. The table calls update
 * when the row needs filling, and the widgets call the click methods; both go through CallWindow,
 * which adds the row itself and its slot. The row thus keeps no record of its own, and the window
 * looks it up by slot.
 */
#include "client/media/library/element_museum_base.hpp"

#include "client/media/library/museum_window.hpp"

CLASS(ElementMuseumBase, TableView::ElementBase);
FIELDS(ElementMuseumBase, HotNumLabel, bg, genderSprite, headiconTexture, levelLabel, rankLabel, titleLabel,
       statelongLabel, statenearLabel, bar, playButton, pauseButton, nameLabel, upButton, downButton,
       hotSprite, typektvSprite, typedanceSprite, typejingyueSprite, typejingdianSprite, typetaiguSprite,
       typepaopaoSprite, delButton, rankbgSprite1, rankbgSprite2, rankbgSprite3, shareButton);

void ElementMuseumBase::reset() {
  SCRIPTED(ElementMuseumBase, reset);
  ElementBase::reset();
}

void ElementMuseumBase::setObject(Node* o) {
  SCRIPTED(ElementMuseumBase, setObject, o);
  ElementBase::setObject(o);
}

// Takes a pointer to a window method, so that the check of the parameter is in one place. Nothing
// happens if the list has no parameters or the first is not a MuseumWindow*; ReflashUI passes the
// window there with setData.
void ElementMuseumBase::CallWindow(void (MuseumWindow::*handler)(ElementMuseumBase*, int)) {
  if (extParam.size() && extParam[0].Is<MuseumWindow*>())
    (extParam[0].To<MuseumWindow*>()->*handler)(this, slot);
}

void ElementMuseumBase::update() {
  SCRIPTED(ElementMuseumBase, update);
  CallWindow(&MuseumWindow::UpdateCell);
}

void ElementMuseumBase::OnBgClick(Node* go) {
  SCRIPTED(ElementMuseumBase, OnBgClick, go);
  CallWindow(&MuseumWindow::OnBgClick);
}

void ElementMuseumBase::OnPlayClick(Node* go) {
  SCRIPTED(ElementMuseumBase, OnPlayClick, go);
  CallWindow(&MuseumWindow::OnPlayClick);
}

void ElementMuseumBase::OnPauseClick(Node* go) {
  SCRIPTED(ElementMuseumBase, OnPauseClick, go);
  CallWindow(&MuseumWindow::OnPauseClick);
}

void ElementMuseumBase::OnDelClick(Node* go) {
  SCRIPTED(ElementMuseumBase, OnDelClick, go);
  // The delete button is answered by the window's OnCloseClick; the other click methods keep their
  // names.
  CallWindow(&MuseumWindow::OnCloseClick);
}

void ElementMuseumBase::OnUpClick(Node* go) {
  SCRIPTED(ElementMuseumBase, OnUpClick, go);
  CallWindow(&MuseumWindow::OnUpClick);
}

void ElementMuseumBase::OnDownClick(Node* go) {
  SCRIPTED(ElementMuseumBase, OnDownClick, go);
  CallWindow(&MuseumWindow::OnDownClick);
}

void ElementMuseumBase::OnShareClick(Node* go) {
  SCRIPTED(ElementMuseumBase, OnShareClick, go);
  CallWindow(&MuseumWindow::OnShareClick);
}
