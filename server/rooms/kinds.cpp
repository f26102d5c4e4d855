/*
 * Keeps one table of rules by kind of room, filled by RoomKind objects as they are constructed;
 * kinds without an entry get the defaults.
 */
#include "server/rooms/kinds.hpp"

#include "client/protocol/messages/rooms.hpp"

namespace Server {

namespace {
// Created on first use, since RoomKind objects in other sources may be constructed before this
// one's globals.
std::map<Qm::ROOMKIND, KindRules>& All() {
  static std::map<Qm::ROOMKIND, KindRules> all;
  return all;
}
}  // namespace

RoomKind::RoomKind(std::initializer_list<Qm::ROOMKIND> kinds, KindRules rules) {
  for (auto kind : kinds) All()[kind] = rules;
}

const KindRules& RoomKind::Of(Qm::ROOMKIND kind) {
  static const KindRules dancing;
  auto found = All().find(kind);
  return found == All().end() ? dancing : found->second;
}

Room* RoomKind::OpenOnEntry(Session& player) {
  for (auto& [kind, rules] : All())
    if (rules.opensOnEntry) return &rules.open(player, {});
  return nullptr;
}

}  // namespace Server
