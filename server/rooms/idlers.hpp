#pragma once
// Who sits among the dancers and never gets ready keeps nobody from dancing, where an inhabitant hosts: after
// half a minute he watches. So does a person who hosts an open room and never starts.
#include "server/rooms/rooms.hpp"

namespace Server::Idlers {

// Again and again, so many seconds after the last time, while the room waits for a round. True when one of
// them has made way, so that the others need not wait any longer.
bool LookAt(Room& room, double seconds);

// A person who hosts, and for whom others wait: since he last said or did something.
struct HostsSilence {
  double seconds = 0;
};
void HostActs(Room& room);
void MakeWay(Room& room);  // one of them, if there is one, for somebody who wants to dance

}  // namespace Server::Idlers
