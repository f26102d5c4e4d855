#pragma once
// The names of players and guilds. Each has one owner, and names that look alike are the same.
#include "engine/base/text.hpp"
#include "server/core/checks.hpp"
#include "server/core/game_server.hpp"

namespace Server::Names {

template <class Record>
int Owner(Store& store, std::string_view name) {       // 0: nobody
  const int owner = store.Named<Record>(Lower(name));  // as they were once kept
  return owner ? owner : store.Named<Record>(LookOf(name));
}

template <class Record>
void Give(Store& store, std::string_view name, int owner) {
  store.Name<Record>(LookOf(name), owner);
}

// Those that were given before look-alikes counted get their look instead, unless somebody has it by now.
template <class Record>
void GiveLooks(GameServer& server) {
  auto& store = server.store;
  for (auto& name : store.Names<Record>()) {
    const std::string look = LookOf(name);
    if (look == name || store.Named<Record>(look)) continue;
    store.Name<Record>(look, store.Named<Record>(name));
    store.Name<Record>(name, 0);
  }
}

template <class Record>
void Free(Store& store, std::string_view name, int owner) {
  for (auto& kept : {LookOf(name), Lower(name)})
    if (store.Named<Record>(kept) == owner) store.Name<Record>(kept, 0);
}

// The old name is free from then on.
template <class Record>
void Change(Store& store, std::string& name, std::string_view to, int owner) {
  Free<Record>(store, name, owner);
  Give<Record>(store, to, owner);
  name = to;
}

}  // namespace Server::Names
