#pragma once
// Friendship points: tasks of the day earn them, and rewards wait at certain amounts.
#include "server/core/game_server.hpp"

namespace Server::Friendship {

enum Task { kDanceTogether = 1, kGivePresent, kFollowSomebody, kSingTogether };  // rows of "friendtask"
void Advance(GameServer& server, int usersn, Task task);

}  // namespace Server::Friendship
