#pragma once
#include "client/model/items/item.hpp"

// Trying things on the preview avatar, RoleManager::Extra. The player's own record is only read.
class FittingRoom : public Object {
 public:
  using Thing = std::shared_ptr<Item>;
  static bool ShowsOwnGender();
  // Whether the preview shows it in place of what the player has; nothing for what cannot be tried on.
  static std::optional<bool> IsTriedOn(Thing item);
  static void PutOn(Thing item, bool withGesture);
  static void TakeOff(Thing item);  // puts back the player's own, or for the other gender the common things
  static bool Wears(Thing item);
};
