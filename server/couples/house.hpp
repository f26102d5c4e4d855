#pragma once
// The house of each married couple: who is at home, where they stand, and what they sit or lie on.
#include "server/core/game_server.hpp"

namespace Server::House {

bool IsInside(Session& player);
int PartnerInside(Session& player);          // the partner at home with the player; 0: none
void Close(GameServer& server, int couple);  // called when the couple parts

struct CameHome {};  // raised when a player comes home, or reconnects there

}  // namespace Server::House
