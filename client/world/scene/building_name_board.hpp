#pragma once
#include "client/core/lua_behaviour.hpp"
#include "client/core/ui_names.hpp"
#include "engine/widgets/widgets.hpp"

// The sign of a building in the community: its name, open or locked.
class BuildingNameBoard : public LuaBehaviour {
 public:
  Ref<Label> label, labelgray;  // open; locked, with a sprite inside it
  Ref<Node> normalbg, specbg;
  UINames action{};  // the window that the building opens
  void SetData(std::string name, UINames ui, bool isvalid);

 private:
  Routine ShowLock();
};

// A simple label that can be tapped.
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
