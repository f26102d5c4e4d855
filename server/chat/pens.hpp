#pragma once
// Chat pens and bubbles, which are rows of the table "chat".
#include "client/protocol/enums.hpp"
#include "server/core/game_server.hpp"

namespace Server::Pens {

int InUse(GameServer& server, int usersn, Qm::PENBG_TYPE kind);  // the default if expired

// A comment on a song or a recording begins with the number of its pen and "#".
struct Written {
  int pen;
  std::string words;
};
Written Read(Session& player, const std::string& content);  // replaces a pen the player lacks
std::string Write(int pen, const std::string& words);

}  // namespace Server::Pens
