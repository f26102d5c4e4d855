#pragma once
#include "client/protocol/records/players.hpp"
#include "client/ui/child_window.hpp"

// One pet in the list of the pets' window; the piece content/ui/items/pet_cell.tmpl.
class ItemPetInfo : public ChildWindow {
 public:
  using ChildWindow::ChildWindow;
  void SetData(std::shared_ptr<Qm::PetInfo> data);
  void checkEquiped(bool isEquiped);

  std::shared_ptr<Qm::PetInfo> Data;
};
