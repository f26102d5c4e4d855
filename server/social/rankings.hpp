#pragma once
// Rankings. Features report what a player has reached; each Monday the best get rewards.
#include "server/core/game_server.hpp"

namespace Qm {
struct CS_PacketRankInfoRes;
}

namespace Server {

struct Room;

namespace Rankings {
struct ListRequested {  // raised for features with their own ranking
  Qm::RANK_TYPE type;
  Qm::CS_PacketRankInfoRes& answer;
};
void Report(GameServer& server, Qm::RANK_TYPE type, int usersn, int value);  // keeps the player's best value
void Add(GameServer& server, Qm::RANK_TYPE type, int usersn, int points);    // adds to the player's value
bool IsKaraokeRoom(const Room& room);
}  // namespace Rankings

}  // namespace Server
