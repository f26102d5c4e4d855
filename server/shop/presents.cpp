/*
 * Hands presents from one player to another and keeps a record of them for the receiver.
 * GivePresent checks the request, takes the item from the bag or sells it, adds popularity, and
 * lets StorePresent write the record before it tells those concerned. DescribeLog later reads that
 * same record for its owner.
 */
#include "server/shop/presents.hpp"

#include "client/protocol/messages/shop.hpp"
#include "server/player/news.hpp"
#include "server/player/portrait.hpp"
#include "server/player/relations.hpp"
#include "server/rooms/rooms.hpp"
#include "server/shop/till.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

constexpr std::size_t kLongestLog = 50;
constexpr int kMostInARow = 5, kRowSeconds = 5;  // each present plays an effect for the whole room

void StorePresent(GameServer& server, const PacketBaseInfo& giver,
                  const CS_PacketItemSendPresentReq& request) {
  auto& got = server.store.Get<Kept::Presents>(request.targetsn);
  // The reference is to the present and not to its place in the list, so it stays valid while the
  // list changes.
  auto& present = *got.latest.emplace_back(std::make_shared<ItemPresent>());
  FillPlayerFields(present, giver);
  present.exp = giver.exp;
  present.itemcode = request.itemcode;
  present.itemcnt = request.itemcnt;
  present.sendsec = Now();
  // One present is added at a time, so dropping the oldest is enough to keep 50. The totals below
  // still count it.
  if (got.latest.size() > kLongestLog) got.latest.erase(got.latest.begin());

  if (!std::ranges::count(got.codes, request.itemcode)) got.codes.push_back(request.itemcode);
  // Codes and counts run in parallel, and a new code gets a count of 0 here. With codes 7 and 9
  // and counts 3 and 1, two presents of code 12 give counts 3, 1 and 2.
  got.counts.resize(got.codes.size());
  int& count = got.counts[std::ranges::find(got.codes, request.itemcode) - got.codes.begin()];
  // Adds no more than still fits, so the total stops at INT32_MAX instead of overflowing.
  count += std::min(request.itemcnt, INT32_MAX - count);
}

// In a room, the receiver must be there, and all players see the present. Elsewhere only the two see it.
void GivePresent(Session& player, const CS_PacketItemSendPresentReq& request,
                 CS_PacketItemSendPresentRes& answer) {
  auto& server = player.server;
  const auto thing = server.catalogue.Item(request.itemcode);
  Room* room = Rooms::Of(player);
  Require(thing && thing->type == static_cast<int>(BIGTYPE::BIGTYPE_LIWU), ERROR_SEND_PRESENT_NOITEM);
  Require(request.targetsn != player.usersn && Players::Exists(server, request.targetsn),
          ERROR_SEND_PRESENT_OFFLINE);
  Require(!room || room->SlotOf(request.targetsn) >= 0, ERROR_SEND_PRESENT_NOROOM);
  Require(!Relations::HasBlocked(server, request.targetsn, player.usersn), ERROR_SOCIAL_BLACKLIST_EXIST);
  Till::UseOrBuy(player, thing->id, request.itemcnt, ERROR_SEND_PRESENT_NOITEM, request.price);
  Require(player.IsWithinRateLimit("present", kMostInARow, kRowSeconds), ERROR_ROOM_ACTION_CD);
  const int popularity = thing->value * request.itemcnt;
  Experience::GivePopularity(server, request.targetsn, popularity);
  StorePresent(server, Players::Base(server, player.usersn), request);
  News::Write(server, request.targetsn, MessageType::MessageType_Present, player.usersn, thing->id);
  Raise(player, PresentGiven{request.targetsn, popularity});
  Raise(player, PresentHandedOver{request.targetsn, thing->id, request.itemcnt});

  answer.sourcesn = player.usersn;
  answer.itemcode = thing->id;
  answer.itemcnt = request.itemcnt;
  answer.targetsn = request.targetsn;
  answer.targetnick = Players::Base(server, request.targetsn).nick;
  // A copy, so that the notice's code does not replace the result in the giver's own answer.
  auto notice = Message::Copy(answer);
  notice->res = ERROR_SEND_PRESENT_NOTICE;
  if (room)
    room->Tell(*notice);
  else if (Session* receiver = server.FindPlayer(request.targetsn))
    receiver->Send(*notice);
}

void DescribeLog(Session& player, const CS_PacketItemPresentLogReq&, CS_PacketItemPresentLogRes& answer) {
  auto& got = player.My<Kept::Presents>();
  // The record holds the moment of giving, but the answer holds the seconds since: given at 1000
  // and read at 1090, it says 90. A clock that was set back gives 0.
  for (auto& present : got.latest)
    answer.presentlog.emplace_back(Renewed(player.server, present->usersn, *present))->sendsec =
        std::max(0, Now() - present->sendsec);
  // The record grows at its end, so turning the list round puts the newest first.
  std::ranges::reverse(answer.presentlog);
  answer.itemcode = got.codes;
  answer.itemcnt = got.counts;
}

const Handlers kPresents{Answer(GivePresent), Answer(DescribeLog)};

}  // namespace

}  // namespace Server
