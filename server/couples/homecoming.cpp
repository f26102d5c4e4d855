// An inhabitant follows the partner home, does the same things there, and leaves after the partner.
#include "client/protocol/messages/couple_house.hpp"
#include "server/couples/couples.hpp"
#include "server/couples/house.hpp"
#include "server/rooms/regulars.hpp"
#include "server/town/inhabitants.hpp"

namespace Server {

using namespace Qm;
using enum SOCIAL_ROOM_POS;

namespace {

constexpr double kOnTheWay = 4, kAsksAgain = 5, kNotices = 1.5, kGetsUp = 0.5, kWalks = 4.5;  // seconds

struct Spot {
  float x, z;
};
constexpr Spot kBeforeChairs[] = {{-1.3f, -0.55f}, {-2.5f, -0.5f}},  // at the table for two
    kBeforeBed = {1.2f, -0.9f}, kBehindTheRug = {-0.5f, -0.3f};      // clear of the babies

// Calls a partner who is an inhabitant. Retries until the partner is free.
void FetchPartner(Session& player) {
  Session* partner = player.server.FindPlayer(Couples::PartnerOf(player.server, player.usersn));
  if (!partner || !partner->isInhabitant || !House::IsInside(player) || House::IsInside(*partner)) return;
  Regulars::LeaveRoom(*partner);
  if (!Inhabitants::Reserve(*partner)) return player.After(kAsksAgain, FetchPartner);
  partner->Ask<CS_PacketBabyInRoomReq>(0, [](auto& request) {
    request.inRoom = true;
    request.posx = kBehindTheRug.x, request.posz = kBehindTheRug.z;
  });
}

void CallPartner(Session& player, const House::CameHome&) { player.After(kOnTheWay, FetchPartner); }

void WalkTo(Session& me, double seconds, Spot spot) {
  me.Ask<CS_PacketBabyWalkReq>(seconds, [&](auto& request) {
    request.posx = spot.x, request.posz = spot.z;
    request.finalstep = true;
  });
}

void FollowPartnerOut(Session& me, const CS_PacketBabyInRoomRes& news) {
  if (news.inRoom) return;
  if (news.usersn == me.usersn) return Inhabitants::Release(me);
  me.Ask<CS_PacketBabyInRoomReq>(0);
}

struct PartnerMoves {  // per inhabitant: how often the partner has moved
  int times = 0;
};

// Sits down, lies down or gets up after the partner; stays up if the partner has moved again by then.
void ImitatePartner(Session& me, const CS_PacketHouseEnterPosRes& news) {
  if (news.res != ret_error_code::ERROR_NONE || news.usersn == me.usersn) return;
  const int latest = ++me.notes.Of<PartnerMoves>().times;
  if (news.pos == POS_NONE) {
    me.Ask<CS_PacketHouseEnterPosReq>(kNotices);
    return WalkTo(me, kNotices + kGetsUp, kBehindTheRug);
  }
  const int chair = news.point == 0 ? 1 : 0;
  const bool sits = news.pos == POS_HOUSE_CHAIR;
  WalkTo(me, kNotices, sits ? kBeforeChairs[chair] : kBeforeBed);
  me.After(kNotices + kWalks, [latest, pos = news.pos, point = sits ? chair : 0](Session& me) {
    if (me.notes.Of<PartnerMoves>().times == latest)
      me.Ask<CS_PacketHouseEnterPosReq>(0, [&](auto& request) { request.pos = pos, request.point = point; });
  });
}

const Handlers kHomecoming{When(CallPartner), OnInhabitantMessage(FollowPartnerOut),
                           OnInhabitantMessage(ImitatePartner)};

}  // namespace

}  // namespace Server
