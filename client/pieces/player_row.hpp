#pragma once
#include "engine/objects/node.hpp"

// Fills the piece "who": a player's icon, name and level.
class PlayerRow : public Object {
 public:
  static void Show(Node* who, int usersn, std::string nick, int level, int icon, std::string url,
                   std::string md5);
};
