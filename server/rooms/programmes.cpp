/*
 * Gathers programmes in one map whose keys rank them by place, then by kind.
 */
#include "server/rooms/programmes.hpp"

namespace Server {

namespace {
auto& AddedProgrammes() {  // sorted, since features start in any order
  static std::map<std::pair<int, Qm::ROOMKIND>, Programme> added;
  return added;
}
}  // namespace

Programmes::Programmes(std::initializer_list<Programme> programmes) {
  for (auto& programme : programmes) {
    // Tries places until one is free, so a kind's third programme gets place 2.
    int place = 0;
    while (!AddedProgrammes().emplace(std::pair(place, programme.kind), programme).second) ++place;
  }
}

const std::map<std::pair<int, Qm::ROOMKIND>, Programme>& Programmes::All() { return AddedProgrammes(); }

}  // namespace Server
