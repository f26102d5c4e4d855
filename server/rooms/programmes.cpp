#include "server/rooms/programmes.hpp"

namespace Server {

namespace {
std::multimap<Qm::ROOMKIND, Programme>& Added() {  // by kind, as features start in any order
  static std::multimap<Qm::ROOMKIND, Programme> added;
  return added;
}
}  // namespace

Programmes::Programmes(std::initializer_list<Programme> programmes) {
  for (auto& programme : programmes) Added().emplace(programme.kind, programme);
}

const std::multimap<Qm::ROOMKIND, Programme>& Programmes::All() { return Added(); }

}  // namespace Server
