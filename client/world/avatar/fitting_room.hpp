#pragma once
#include "client/model/items/item.hpp"

// Tries items on the preview avatar, RoleManager::Extra. Never changes the player's own record.
class FittingRoom : public Object {
 public:
  using Thing = std::shared_ptr<Item>;
  static bool ShowsOwnGender();
  // True if the preview wears `item` on trial; nullopt if it cannot be tried on.
  static std::optional<bool> IsTriedOn(Thing item);
  static void PutOn(Thing item, bool withGesture);
  static void TakeOff(Thing item);  // restores the player's own item, or a default; removes pets
  static bool Wears(Thing item);
};
