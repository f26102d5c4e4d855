// Inhabitants take shares of red packets, more slowly than players can, and now and then one hands out a
// packet at a wedding.
#include "client/config/rows/presentation.hpp"
#include "client/protocol/messages/blessings.hpp"
#include "engine/base/random.hpp"
#include "server/couples/weddings.hpp"
#include "server/rooms/rooms.hpp"

namespace Server {

using namespace Qm;

namespace {

constexpr int kOneOf = 2, kNoticeAfter = 6, kNoticeWithin = 20;  // odds; seconds of delay
constexpr int kArrivedFor = 15, kWavers = 45;                    // seconds before a gift
constexpr double kPause = 600;

struct LastGift {
  double at = -kPause;
};

void GrabRedPacket(Session& me, const CS_PacketHongbaoSendRes& push) {
  if (push.res != ret_error_code::ERROR_HONGBAO_SEND_NOTICE || push.sourcesn == me.usersn) return;
  if (Random(0, kOneOf)) return;
  me.Ask<CS_PacketHongbaoGetReq>(kNoticeAfter + Random(0, kNoticeWithin),
                                 [&](auto& request) { request.id = push.hongbaoid; });
}

void GiveRedPacket(Session& me) {
  Room* room = Rooms::Of(me);
  auto& last = me.server.notes.Of<LastGift>();
  const auto& choices = me.server.Rows<RedBag>("RedBag");
  if (!room || !Weddings::IsWeddingRoom(*room) || choices.empty() || Time::Real() < last.at + kPause) return;
  last.at = Time::Real();
  const auto& smallest = choices.front();
  Wallet::Give(me.server, me.usersn, MONEYTYPE::MCASH, smallest.value);  // the server pays
  me.Ask<CS_PacketHongbaoSendReq>(0, [&](auto& request) {
    request.mcash = smallest.value;
    request.cnt = smallest.num;
  });
}

void GiveRedPacketLater(Room& room, Session& player) {
  if (player.isInhabitant && Weddings::IsWeddingRoom(room))
    player.After(kArrivedFor + Random(0, kWavers), GiveRedPacket);
}

const Handlers kGuests{OnInhabitantMessage(GrabRedPacket)};
const RoomListener kArrivals{{.entered = GiveRedPacketLater}};

}  // namespace

}  // namespace Server
