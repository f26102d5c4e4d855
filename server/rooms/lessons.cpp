// A player has taken the lesson of a dance mode.
#include "client/protocol/messages/quests.hpp"
#include "server/player/players.hpp"

namespace Server {

namespace {

void TakeLesson(Session&, const Qm::CS_PacketIntroReplayReq& request, Qm::CS_PacketIntroReplayRes& answer) {
  answer.gamemode = request.gamemode;
}

const Handlers kLessons{Answer(TakeLesson)};

}  // namespace

}  // namespace Server
