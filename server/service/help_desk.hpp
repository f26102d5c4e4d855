#pragma once
#include "server/core/game_server.hpp"
#include "server/service/questions_kept.hpp"

// The town's customer service: after a short while it answers each question, by the words in it.
namespace Server::HelpDesk {

std::vector<int> QuestionsOf(GameServer& server, int usersn);  // the newest first, answered as far as is due
void WriteLater(GameServer& server, int id);  // a letter with its answer, if that is still unread by then

}  // namespace Server::HelpDesk
