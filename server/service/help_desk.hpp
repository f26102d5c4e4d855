#pragma once
#include "server/core/game_server.hpp"
#include "server/service/questions_kept.hpp"

// The town's customer service: after a short while it answers each question, by the words in it.
namespace Server::HelpDesk {

std::vector<int> QuestionsOf(GameServer& server, int usersn);  // the newest first, answered as far as is due
void WriteLater(GameServer& server,
                int usersn);  // a letter with the newest answer, if it is still unread then

}  // namespace Server::HelpDesk
