#pragma once
// Gives players the contents of boxes, not the boxes.
#include "server/player/players.hpp"

namespace Server::Boxes {

struct Part {
  int code = 0, count = 0;  // as for Bag::Give
};

std::vector<Part> Contents(GameServer& server, int code, int count);  // `code` itself if it is no box
void Reward(GameServer& server, int usersn, int code, int count = 1);

}  // namespace Server::Boxes
