#pragma once
// Who sits among the dancers and never gets ready keeps nobody from dancing, where an inhabitant hosts: after
// half a minute he watches. So does a person who hosts an open room and never starts.
#include "server/rooms/rooms.hpp"

namespace Server::Idlers {

// Again and again, so many seconds after the last time, while the room waits for a round. True when one of
// them has made way, so that the others need not wait any longer.
bool LookAt(Room& room, double seconds);
void HostActs(Room& room);  // a person
void MakeWay(Room& room);   // one of them, if there is one, for somebody who wants to dance

}  // namespace Server::Idlers
