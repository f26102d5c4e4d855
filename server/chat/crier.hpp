#pragma once
// What the game itself tells everybody who is there, and the banners that cross their screens.
#include "server/core/game_server.hpp"

namespace Qm {
struct CS_PacketChatHengfuRes;
}

namespace Server::Crier {

void Announce(GameServer& server, const std::string& text);  // a line of the chat's news; it may have mark-up
// As news, and across every screen, unless too many wait for that already. The words are those of the kind's
// row in the table "banner".
void Banner(GameServer& server, Qm::HENGFU_TYPE kind, const std::string& first,
            const std::string& second = "", const std::string& third = "");

// Banners fly one after the other. This one goes to the end of their line; gives how many are ahead of it.
int Fly(GameServer& server, std::shared_ptr<Qm::CS_PacketChatHengfuRes> banner);
int InLine(GameServer& server);                // with the one that flies
std::vector<int> Waiting(GameServer& server);  // whose banners are behind that one; 0: the game's own

}  // namespace Server::Crier
