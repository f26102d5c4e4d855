#pragma once
// The rooms that inhabitants keep open in channels with players. A feature adds its own at the top level of
// its source:
//
//   const Programmes kParty{{.name = "server_room_social", .kind = ROOMKIND_SNS}};
#include "server/rooms/rooms.hpp"

namespace Server {

struct Programme {
  const char* name;  // text id
  int mode = kClassic, diff = 1, stage = 1;
  int company = 2;  // inhabitants in it without players; only a full room dances
  int teams = kNoTeams;
  Qm::ROOMKIND kind = Qm::ROOMKIND::ROOMKIND_NORMAL;
  bool (*isFor)(Session& inhabitant) = nullptr;  // for inhabitants who host nothing else
};

struct Programmes {
  Programmes(std::initializer_list<Programme> programmes);
  // Lists one room of each kind before others: if there are few inhabitants, only the first rooms stay open.
  static const std::map<std::pair<int, Qm::ROOMKIND>, Programme>& All();
};

}  // namespace Server
