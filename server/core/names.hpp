#pragma once
// The names of players and guilds. Each has one owner, and names that look alike or differ only in case are
// the same.
#include <array>

#include "engine/base/text.hpp"
#include "server/core/checks.hpp"
#include "server/core/game_server.hpp"

namespace Server::Names {

inline std::array<std::string, 3> Spellings(std::string_view name) {
  return {Lower(name), SmallLetters(name), LookOf(name)};  // the first is an older format
}

template <class Record>
int Owner(Store& store, std::string_view name) {  // 0: none
  for (auto& kept : Spellings(name))
    if (const int owner = store.Named<Record>(kept)) return owner;
  return 0;
}

// Does not take a look-alike from its earlier owner.
template <class Record>
void Give(Store& store, std::string_view name, int owner) {
  for (auto& kept : {LookOf(name), SmallLetters(name)})
    if (!store.Named<Record>(kept)) store.Name<Record>(kept, owner);
}

// Registers the looks of names from older versions, unless taken.
template <class Record>
void GiveLooks(GameServer& server) {
  auto& store = server.store;
  for (auto& name : store.Names<Record>()) {
    const std::string look = LookOf(name);
    if (!store.Named<Record>(look)) store.Name<Record>(look, store.Named<Record>(name));
  }
}

template <class Record>
void Free(Store& store, std::string_view name, int owner) {
  for (auto& kept : Spellings(name))
    if (store.Named<Record>(kept) == owner) store.Name<Record>(kept, 0);
}

// Frees the old name.
template <class Record>
void Change(Store& store, std::string& name, std::string_view to, int owner) {
  Free<Record>(store, name, owner);
  Give<Record>(store, to, owner);
  name = to;
}

}  // namespace Server::Names
