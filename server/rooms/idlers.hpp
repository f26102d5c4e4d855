#pragma once
// Who sits among the dancers and never gets ready keeps nobody from dancing, where an inhabitant hosts: after
// half a minute he watches.
#include "server/rooms/rooms.hpp"

namespace Server::Idlers {

constexpr double kPatience = 30;  // seconds

void LookAt(Room& room);   // again and again, while it waits for a round
void MakeWay(Room& room);  // one of them, if there is one, for somebody who wants to dance

}  // namespace Server::Idlers
