#pragma once
// Moves unready dancers to the watchers when others wait: after 30 seconds if an inhabitant is master, after
// 90 if a player is. A silent master has to make way, too.
#include "server/rooms/rooms.hpp"

namespace Server::Idlers {

// Call regularly while the room waits for a round, with the seconds since the previous call. True when a
// dancer has made way, so that the others can start.
bool MoveIdleDancers(Room& room, double seconds);

// Returns how many of the last `wait` seconds the player was silent. Pings report touches, so this counts up
// to the latest ping; or the time since then, if that is longer: a phone in the background does not ping.
double SecondsSilent(Room& room, int usersn, double wait);
void NoteTouch(Room& room, int usersn, double secondsAgo = 0);
void NoteTeamChange(Room& room, int usersn);
void FreeUpSeatFor(Room& room, Session& player);  // moves an idle dancer, if any, so that `player` can dance

}  // namespace Server::Idlers
