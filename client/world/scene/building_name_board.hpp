#pragma once
#include "client/core/ui_names.hpp"
#include "client/world/scene/floating_words.hpp"
#include "engine/widgets/widgets.hpp"

// The sign of a building in the community: its name, open or locked.
class BuildingNameBoard : public FloatingWords {
 public:
  Ref<Widget> board;
  Ref<Label> label, labelgray;  // for an open building; for a locked one, with a sprite inside
  Ref<Node> normalbg, specbg;
  UINames action{};  // the window that the building opens
  Ref<Node> mark;    // place in the scene, below the sign
  void SetData(std::string name, UINames ui, bool isvalid);

  void Wake() override;
  float PlacementRank(Vector3) override;
  bool ShouldBeShown() const override { return mark && mark->IsActive(); }
  void FindPlace(FreePlaces& places) override;
  void Vanish() override { node->SetActive(false); }

 private:
  Vector3 Home() const;  // place over the building
  Routine ShowLock();
};

// A label that can be tapped.
class NameBoard : public LuaBehaviour {
 public:
  Ref<Label> label;
  Ref<Button> button;
  std::string mAction;
  Ref<Node> Building;
  void SetName(std::string name, Node* building, std::string action);
  void OnClicked();
  void Wake() override;
};
