#pragma once
#include "server/core/game_server.hpp"
#include "server/service/questions_kept.hpp"

// The town's customer service: after a short while it answers each question, by the words in it.
namespace Server::HelpDesk {

std::vector<int> QuestionsOf(GameServer& server, int usersn);  // the newest first, answered as far as is due
// A letter with the newest answer, if it is still unread by then.
void WriteLater(GameServer& server, int usersn);

}  // namespace Server::HelpDesk
