#pragma once
#include "server/core/session.hpp"

namespace Server::Regulars {

// For his partner, an inhabitant leaves any room that gets on without him, and is free then. He stays for a
// song, and where he has a part or is the show.
void ComeAway(Session& inhabitant);
bool IsOnTheWay(Session& inhabitant, int room);

}  // namespace Server::Regulars
