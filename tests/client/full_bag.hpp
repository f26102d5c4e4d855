#pragma once
#include "server/player/players.hpp"

// As many things as the bag holds. Those beside what the player had already come as letters.
inline void FillTheBag(GameServer& server, int usersn) {
  const int room = server.catalogue.Value("BAG_LIMIT");
  for (int code = 21000, given = 0; given < room; ++code)
    if (server.catalogue.Item(code)) Server::Bag::Reward(server, usersn, code, 1), ++given;
}
