#pragma once
// What the game itself tells everybody who is there.
#include "server/core/game_server.hpp"

namespace Server::Crier {

void Announce(GameServer& server, const std::string& text);  // a line of the chat's news; it may have mark-up
// Across every screen, and as news. The words are those of the kind's row in the table "banner".
void Banner(GameServer& server, Qm::HENGFU_TYPE kind, const std::string& first,
            const std::string& second = "", const std::string& third = "");

}  // namespace Server::Crier
