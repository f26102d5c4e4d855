#pragma once
// Who is best at what. Features report what a player has reached; each Monday the first get their rewards.
#include "server/core/game_server.hpp"

namespace Qm {
struct CS_PacketRankInfoRes;
}

namespace Server {

struct Room;

namespace Rankings {
struct Asked {  // for a feature that keeps its ranking itself
  Qm::RANK_TYPE type;
  Qm::CS_PacketRankInfoRes& answer;
};
void Report(GameServer& server, Qm::RANK_TYPE type, int usersn, int value);  // his best one counts
void Add(GameServer& server, Qm::RANK_TYPE type, int usersn, int points);    // to what he has
bool IsSung(const Room& room);                                               // its rounds are no dances
}  // namespace Rankings

}  // namespace Server
