#pragma once
// The rooms that inhabitants keep open wherever people are. Whoever has a kind of its own adds one, at the
// top level of its source:
//
//   const Programmes kParty{{.name = "server_room_social", .kind = ROOMKIND_SNS}};
#include "server/rooms/rooms.hpp"

namespace Server {

struct Programme {
  const char* name;  // a text
  int mode = kClassic, diff = 1, stage = 1;
  int company = 2;  // while no person is there; a full room dances by itself
  int teams = kNoTeams;
  Qm::ROOMKIND kind = Qm::ROOMKIND::ROOMKIND_NORMAL;
  bool (*isFor)(Session& inhabitant) = nullptr;  // whoever it is for hosts nothing else
};

struct Programmes {
  Programmes(std::initializer_list<Programme> programmes);
  // One of each kind, then the others: where few people can be spared, the first of them are kept open.
  static const std::map<std::pair<int, Qm::ROOMKIND>, Programme>& All();
};

}  // namespace Server
