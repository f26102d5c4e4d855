#pragma once
// Letters and results show what a box holds in its place, and so that is what comes.
#include "server/player/players.hpp"

namespace Server::Boxes {

struct Line {
  int code = 0, count = 0;  // as Bag::Give has them
};

std::vector<Line> Unpacked(GameServer& server, int code, int count);  // itself, if it is no box
void Reward(GameServer& server, int usersn, int code, int count = 1);

}  // namespace Server::Boxes
