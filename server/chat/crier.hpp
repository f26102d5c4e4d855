#pragma once
// News from the game to all online players, and the banners that cross their screens.
#include "server/core/game_server.hpp"

namespace Qm {
struct CS_PacketChatHengfuRes;
}

namespace Server::Crier {

void Announce(GameServer& server, const std::string& text);  // a system line in the chat; may have markup
// Announces the text of the kind's row in the table "banner", and shows it as a banner unless too many wait.
void AnnounceWithBanner(GameServer& server, Qm::HENGFU_TYPE kind, const std::string& first,
                        const std::string& second = "", const std::string& third = "");

// Appends a banner to the queue; they are shown one at a time. Returns the number ahead of it.
int QueueBanner(GameServer& server, std::shared_ptr<Qm::CS_PacketChatHengfuRes> banner);
int CountBanners(GameServer& server);                       // current one included
std::vector<int> WaitingBannerSenders(GameServer& server);  // without the current one's; 0: the system

}  // namespace Server::Crier
