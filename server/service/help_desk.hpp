#pragma once
#include "server/core/game_server.hpp"
#include "server/service/questions_kept.hpp"

// Customer service: answers each question after a few seconds, by keywords.
namespace Server::HelpDesk {

std::vector<int> QuestionsOf(GameServer& server, int usersn);  // the newest first; writes the reply if due
void ScheduleLetter(GameServer& server, int id);  // schedules a letter with the answer, if still unread then

}  // namespace Server::HelpDesk
