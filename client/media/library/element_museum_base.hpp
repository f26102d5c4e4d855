/*
 * Declares the list row, whose overrides serve the table and whose click methods serve its
 * buttons.
 */
#pragma once
#include "client/ui/lists/table_view.hpp"
#include "engine/widgets/widgets.hpp"

// A declaration is enough here, since the header only names the class in a pointer to member; the
// calls in the source file need the full class.
class MuseumWindow;

// One row of the library. Scripts find its widgets and fill it; taps go to the window, the list's first
// parameter.
class ElementMuseumBase : public TableView::ElementBase {
 public:
  void reset() override;
  void setObject(Node* o) override;
  void update() override;
  void OnBgClick(Node* go);
  void OnPlayClick(Node* go);
  void OnPauseClick(Node* go);
  void OnDelClick(Node* go);
  void OnUpClick(Node* go);
  void OnDownClick(Node* go);
  void OnShareClick(Node* go);

  // These names are also listed in FIELDS in the source file, so a renamed widget has to change in
  // both places.
  Ref<Label> HotNumLabel;
  Ref<Sprite> bg, genderSprite;
  Ref<Image> headiconTexture;
  Ref<Label> levelLabel, rankLabel, titleLabel, statelongLabel, statenearLabel;
  Ref<ProgressBar> bar;
  Ref<Button> playButton, pauseButton;
  Ref<Label> nameLabel;
  Ref<Button> upButton, downButton;
  Ref<Sprite> hotSprite, typektvSprite, typedanceSprite, typejingyueSprite, typejingdianSprite,
      typetaiguSprite, typepaopaoSprite;
  Ref<Button> delButton;
  Ref<Sprite> rankbgSprite1, rankbgSprite2, rankbgSprite3;
  Ref<Button> shareButton;

 private:
  void CallWindow(void (MuseumWindow::*handler)(ElementMuseumBase*, int));
};
