#pragma once
// Dancers who never get ready keep nobody from dancing: they watch, after half a minute where an inhabitant
// hosts, and after 90 seconds where a player does. A silent host makes way, too, and hands the room on.
#include "server/rooms/rooms.hpp"

namespace Server::Idlers {

// Runs every `seconds` while the room waits for a round. True when a dancer has made way, so that the others
// need not wait any longer.
bool LookAt(Room& room, double seconds);

double Silence(Room& room, int usersn);  // seconds since the player came in or last touched the screen
void ChangesSides(Room& room, int usersn);
void MakeWay(Room& room, Session& player);  // moves an idle dancer, if any, so that `player` can dance

}  // namespace Server::Idlers
