#pragma once
#include "client/protocol/records/players.hpp"
#include "client/ui/child_window.hpp"
#include "engine/base/held.hpp"

// One pet in the list of the pets' window; its template is content/ui/items/PetCell.tmpl.
class ItemPetInfo : public ChildWindow {
 public:
  using ChildWindow::ChildWindow;
  void SetData(std::shared_ptr<Qm::PetInfo> data);
  void checkEquiped(bool isEquiped);

  Held<Qm::PetInfo> Data;
};
