#pragma once
#include "server/player/players.hpp"

// Fills the bag by giving BAG_LIMIT items. Items that do not fit arrive by mail.
inline void FillTheBag(GameServer& server, int usersn) {
  const int room = server.catalogue.Value("BAG_LIMIT");
  for (int code = 21000, given = 0; given < room; ++code)
    if (server.catalogue.Item(code)) Server::Bag::Reward(server, usersn, code, 1), ++given;
}
