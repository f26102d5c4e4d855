#pragma once
// Who sits among the dancers and never gets ready keeps nobody from dancing: after half a minute he watches.
// Where a person hosts, the host decides that, unless the room is open and he does nothing himself. Then he
// makes way, too.
#include "server/rooms/rooms.hpp"

namespace Server::Idlers {

// Again and again, so many seconds after the last time, while the room waits for a round. True when one of
// them has made way, so that the others need not wait any longer.
bool LookAt(Room& room, double seconds);

double HostsSilence(Room& room);  // seconds since he last said or did something
void HostActs(Room& room);
void ChangesSides(Room& room, int usersn);
void MakeWay(Room& room, Session& player);  // one of them, if there is one, for somebody who wants to dance

}  // namespace Server::Idlers
