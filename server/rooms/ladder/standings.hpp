#pragma once
// The ladder's points, seasons and rewards.
#include "client/config/rows/rankings.hpp"
#include "server/rooms/outcome.hpp"

namespace Server::Ladder {

int Points(GameServer& server, int usersn);
Qm::LadderLevellist Rung(GameServer& server, int points);
bool HaveMetLately(GameServer& server, int usersn, int rival);

int CountFight(GameServer& server, int usersn, int rival, Outcome outcome);  // returns the change in points

}  // namespace Server::Ladder
