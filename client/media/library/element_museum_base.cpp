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

void ElementMuseumBase::Tell(void (MuseumWindow::*handler)(ElementMuseumBase*, int)) {
  if (extParam.size() && extParam[0].Is<MuseumWindow*>())
    (extParam[0].To<MuseumWindow*>()->*handler)(this, slot);
}

void ElementMuseumBase::update() {
  SCRIPTED(ElementMuseumBase, update);
  Tell(&MuseumWindow::UpdateCell);
}

void ElementMuseumBase::OnBgClick(Node* go) {
  SCRIPTED(ElementMuseumBase, OnBgClick, go);
  Tell(&MuseumWindow::OnBgClick);
}

void ElementMuseumBase::OnPlayClick(Node* go) {
  SCRIPTED(ElementMuseumBase, OnPlayClick, go);
  Tell(&MuseumWindow::OnPlayClick);
}

void ElementMuseumBase::OnPauseClick(Node* go) {
  SCRIPTED(ElementMuseumBase, OnPauseClick, go);
  Tell(&MuseumWindow::OnPauseClick);
}

void ElementMuseumBase::OnDelClick(Node* go) {
  SCRIPTED(ElementMuseumBase, OnDelClick, go);
  Tell(&MuseumWindow::OnCloseClick);
}

void ElementMuseumBase::OnUpClick(Node* go) {
  SCRIPTED(ElementMuseumBase, OnUpClick, go);
  Tell(&MuseumWindow::OnUpClick);
}

void ElementMuseumBase::OnDownClick(Node* go) {
  SCRIPTED(ElementMuseumBase, OnDownClick, go);
  Tell(&MuseumWindow::OnDownClick);
}

void ElementMuseumBase::OnShareClick(Node* go) {
  SCRIPTED(ElementMuseumBase, OnShareClick, go);
  Tell(&MuseumWindow::OnShareClick);
}
