#pragma once
#include "client/config/rows/catalogue.hpp"
#include "engine/device/files.hpp"
#include "server/core/game_server.hpp"

// Edits items, prices and values as an operator can, until the server ends.
template <class Change>
void ChangeCatalogue(GameServer& server, Change change) {
  auto all = Message::Read<Qm::Catalogue>(*Files::Read(server.options.content + "/catalogue.bytes"));
  change(*all);
  server.Do([&] { server.catalogue.Update(*all); });
}
