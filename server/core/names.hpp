#pragma once
// The names of players and guilds. Each has one owner, and names that look alike or differ only in case are
// the same.
#include <array>

#include "engine/base/text.hpp"
#include "server/core/checks.hpp"
#include "server/core/game_server.hpp"

namespace Server::Names {

inline std::array<std::string, 3> KeysOf(std::string_view name) {
  return {Lower(name), LowerUnicode(name), LookalikeKey(name)};  // older versions stored Lower(name)
}

template <class Record>
int FindOwner(Store& store, std::string_view name) {  // 0: none
  for (auto& kept : KeysOf(name))
    if (const int owner = store.FindByName<Record>(kept)) return owner;
  return 0;
}

// Leaves a look-alike name to its earlier owner.
template <class Record>
void Reserve(Store& store, std::string_view name, int owner) {
  for (auto& kept : {LookalikeKey(name), LowerUnicode(name)})
    if (!store.FindByName<Record>(kept)) store.SetName<Record>(kept, owner);
}

// Adds the look-alike keys of names that older versions have stored, unless taken.
template <class Record>
void ReserveLookalikes(GameServer& server) {
  auto& store = server.store;
  for (auto& name : store.Names<Record>()) {
    const std::string look = LookalikeKey(name);
    if (!store.FindByName<Record>(look)) store.SetName<Record>(look, store.FindByName<Record>(name));
  }
}

template <class Record>
void Release(Store& store, std::string_view name, int owner) {
  for (auto& kept : KeysOf(name))
    if (store.FindByName<Record>(kept) == owner) store.SetName<Record>(kept, 0);
}

// Changes an owner's name, and frees the old one.
template <class Record>
void Change(Store& store, std::string& name, std::string_view to, int owner) {
  Release<Record>(store, name, owner);
  Reserve<Record>(store, to, owner);
  name = to;
}

}  // namespace Server::Names
