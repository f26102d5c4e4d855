#pragma once
#include "server/rooms/rooms.hpp"

namespace Server::Regulars {

// For his partner, an inhabitant leaves any room that gets on without him, and is free then. He stays for a
// song, and where he has a part or is the show.
void ComeAway(Session& inhabitant);
// After her first show the guide leads a newcomer out to her present: this once, no new company detains her.
void StayAway(Room& room);
bool IsOnTheWay(Session& inhabitant, int room);
bool HasPlaceFor(Room& room, int usersn = 0);  // a person, for whom one of the town makes way

}  // namespace Server::Regulars
