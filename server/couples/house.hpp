#pragma once
// The house of each married couple: who is at home, where they stand, and what they sit or lie on.
#include "server/core/game_server.hpp"

namespace Server::House {

bool Has(Session& player);
int CompanyOf(Session& player);              // the partner who is at home with the player; 0: nobody
void Close(GameServer& server, int couple);  // it has parted

struct CameHome {};  // raised for whoever enters

}  // namespace Server::House
