// The stars that players win with songs, and the rewards for them.
#include "client/protocol/messages/matches.hpp"
#include "server/player/players.hpp"
#include "server/rooms/stars_kept.hpp"

namespace Server {

using namespace Qm;

namespace {

void ListStars(Session& player, const CS_PacketStarInfoReq&, CS_PacketStarInfoRes& answer) {
  answer.starinfo = player.My<Kept::Stars>().won;
  answer.gotstarrewardid = player.My<Kept::Stars>().rewards;
}

const Handlers kStars{Answer(ListStars)};

}  // namespace

}  // namespace Server
