#pragma once
// Chat pens and bubbles, which are rows of the table "chat".
#include "client/protocol/enums.hpp"
#include "server/core/game_server.hpp"

namespace Server::Pens {

int ChosenPenOrBubble(GameServer& server, int usersn, Qm::PENBG_TYPE kind);  // the default if none is valid

// A comment on a song or a recording begins with the number of its pen and "#".
struct WrittenComment {
  int pen;
  std::string words;
};
WrittenComment SplitComment(Session& player, const std::string& content);  // replaces a pen the player lacks
std::string JoinComment(int pen, const std::string& words);

}  // namespace Server::Pens
