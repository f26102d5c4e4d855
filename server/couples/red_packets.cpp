// Red packets at weddings: diamonds in shares for the fastest guests, or handed to chosen ones. The giver
// pays at once. Each share goes to one player, and the unclaimed rest is refunded after a while.
#include "client/config/rows/presentation.hpp"
#include "client/protocol/messages/blessings.hpp"
#include "engine/base/random.hpp"
#include "server/chat/crier.hpp"
#include "server/core/damaged_record.hpp"
#include "server/core/days.hpp"
#include "server/core/every.hpp"
#include "server/core/results.hpp"
#include "server/couples/red_packets_kept.hpp"
#include "server/couples/weddings.hpp"
#include "server/player/portrait.hpp"
#include "server/player/spending.hpp"
#include "server/rooms/rooms.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

constexpr int kStays = kHour, kWorthTelling = 500;   // seconds; diamonds
constexpr double kBetweenTwo = 2, kLooksEvery = 30;  // seconds
constexpr std::size_t kMostListed = 15;              // packets whose list, with shares, fits into a message

using Packets = std::vector<std::shared_ptr<HongbaoInfo>>;

// The packets are kept under the couple's number, not in the room, so they outlast a closed garden
// and are there again when it reopens. The reference leads into the store: callers change the kept
// list itself. Refuses when the player is not in a wedding room.
Packets& RedPacketsInRoom(Session& player) {
  Room* room = Rooms::Of(player);
  Require(room && Weddings::IsWeddingRoom(*room), ERROR_HONGBAO_SEND_NOTROOM);
  return player.server.store.Get<Kept::RedPackets>(Weddings::CoupleOf(*room)).packets;
}

// Worked out from the shares each time, so there is no second figure to keep in step. A packet of
// 100 with shares of 30 and 20 has 50 left.
int DiamondsLeft(const HongbaoInfo& packet) {
  int left = packet.mcash;
  for (auto& share : packet.recv) left -= share->mcash;
  return left;
}

// Returns a packet or share with the player's name and the time.
template <class Record>
Record MakePlayersRecord(Session& player) {
  Record record;
  FillPlayerFields(record, Players::Base(player.server, player.usersn));
  record.sec = Now();
  return record;
}

// The receiver is part of the key, so gifts to different guests do not hold each other up; 0
// stands for a packet to the whole room. Callers ask this after their other checks, so a request
// refused earlier does not use up the allowance.
void RefuseDoubleTap(Session& player, int receiver = 0) {
  Require(player.IsWithinRateLimit(Format("red packet to {0}", receiver), 1, kBetweenTwo),
          ERROR_SOCIAL_OPERATE_REPEAT);
}

// Keeps the list at kMostListed or fewer once the new packet is added. New packets go to the end,
// so the first empty one found is the oldest. An empty packet can go without a refund; if all 15
// still hold diamonds, the new one is refused.
void DropAnEmptyPacket(Packets& packets) {
  if (packets.size() < kMostListed) return;
  const auto empty = std::ranges::find_if(packets, [](auto& packet) { return DiamondsLeft(*packet) == 0; });
  Require(empty != packets.end(), kManyRedPackets);
  packets.erase(empty);
}

void OfferRedPacket(Session& player, const CS_PacketHongbaoSendReq& request,
                    CS_PacketHongbaoSendRes& answer) {
  auto& server = player.server;
  answer.mcash = request.mcash;
  answer.cnt = request.cnt;
  answer.sourcesn = player.usersn;
  auto& packets = RedPacketsInRoom(player);
  auto& choices = server.Rows<RedBag>("RedBag");
  // The amount must match a row exactly, and that row then sets the range for the number of
  // shares.
  const auto choice = std::ranges::find(choices, request.mcash, &RedBag::value);
  Require(choice != choices.end() && request.cnt >= choice->min && request.cnt <= choice->max,
          kOtherRedPackets);  // the choices have changed meanwhile
  // The level needed hangs on the row's id, not on the amount: the row with id 2 reads
  // HONGBAO_LEVEL_2. It also goes back to the client in the answer.
  answer.charmlevel = server.catalogue.Value("HONGBAO_LEVEL_" + std::to_string(choice->id));
  Require(Players::Base(server, player.usersn).charmlevel >= answer.charmlevel, ERROR_HONGBAO_SEND_NO_CHARM);
  Spending::PayRefundable(player, MONEYTYPE::MCASH, request.mcash, ERROR_HONGBAO_SEND_NOMONEY);
  DropAnEmptyPacket(packets);
  RefuseDoubleTap(player);

  auto packet = MakePlayersRecord<HongbaoInfo>(player);
  // The counter lies in one record shared by all couples, so an id is never given to two packets,
  // even in different gardens.
  packet.id = answer.hongbaoid = ++server.store.Get<Kept::RedPackets>().last;
  packet.mcash = request.mcash;
  packet.cnt = request.cnt;
  packets.push_back(std::make_shared<HongbaoInfo>(packet));
  if (packet.mcash >= kWorthTelling)
    Crier::AnnounceWithBanner(server, HENGFU_TYPE::HENGFU_SYSTEM_HONGBAO, packet.nick,
                              std::to_string(packet.mcash));
  auto notice = answer;  // also to the giver: clients then request the list
  notice.res = ERROR_HONGBAO_SEND_NOTICE;
  Rooms::Of(player)->Tell(notice);
}

// Draws up to twice the average, but leaves a diamond for each later share. The last share is the rest.
int PickRandomShare(const HongbaoInfo& packet) {
  // Needs at least one open share, which TakeShare checks before calling.
  const int left = DiamondsLeft(packet), shares = packet.cnt - static_cast<int>(packet.recv.size());
  if (shares == 1) return left;
  // The upper bound of Random is left out. With 100 left for 4 shares the bound is min(50, 97), so
  // the share is 1 to 50. With 5 left for 4 shares it is min(2, 2), so the share is 1 or 2, and at
  // least 3 remain for the other three.
  return 1 + Random(0, std::min(2 * left / shares, left - shares + 1));
}

// Received diamonds that are passed on do not count as spent: friends could pass them to and fro.
void TransferDiamonds(GameServer& server, int giver, int receiver, int diamonds) {
  Wallet::Give(server, receiver, MONEYTYPE::MCASH, diamonds);
  // A giver who takes a share of the own packet just gets diamonds back: nothing counts as spent
  // or as received.
  if (giver == receiver) return;
  SkipIfDamaged(server, [&] {
    int& own = server.store.Get<Kept::FromRedPackets>(giver).diamonds;
    // Diamonds received earlier are used up first. A giver with 30 of them who gives 50 has 0 left
    // on this count, and only the other 20 count as spent.
    const int returned = std::min(own, diamonds);
    own -= returned;
    int& got = server.store.Get<Kept::FromRedPackets>(receiver).diamonds;
    // Stops at INT32_MAX instead of overflowing.
    got += std::min(diamonds, INT32_MAX - got);
    Spending::Count(server, giver, MONEYTYPE::MCASH, diamonds - returned);
  });
}

void TakeShare(Session& player, const CS_PacketHongbaoGetReq& request, CS_PacketHongbaoGetRes& answer) {
  answer.id = request.id;
  auto& packets = RedPacketsInRoom(player);
  const auto found = std::ranges::find(packets, request.id, &HongbaoInfo::id);
  // An id that is no longer listed, because the packet was refunded or dropped, gets the same
  // answer as a packet with no shares left.
  Require(found != packets.end(), ERROR_HONGBAO_GET_NOCNT);
  auto& packet = **found;
  // Comes before the check for open shares, so a player who already has a share is told so even
  // when the packet is empty.
  Require(!std::ranges::count(packet.clickedsn, player.usersn), ERROR_HONGBAO_GET_ALREADY);
  Require(std::ssize(packet.recv) < packet.cnt, ERROR_HONGBAO_GET_NOCNT);
  auto share = MakePlayersRecord<HongbaoRecv>(player);
  // The share must not be in `recv` yet: PickRandomShare counts the open shares and the diamonds
  // left from that list.
  share.mcash = answer.mcash = PickRandomShare(packet);
  packet.recv.push_back(std::make_shared<HongbaoRecv>(share));
  packet.clickedsn.push_back(player.usersn);
  // The giver's spending is counted here, share by share, so the part that Refund returns is not
  // counted.
  TransferDiamonds(player.server, packet.usersn, player.usersn, share.mcash);
  auto notice = answer;
  notice.res = ERROR_HONGBAO_GET_NOTICE;
  Rooms::Of(player)->Tell(notice, &player);
}

// Packets and shares hold the player fields from the moment they were made, so both levels are
// renewed: the givers first, then the takers in each packet.
Packets WithCurrentNames(GameServer& server, const Packets& packets) {
  auto shown = Renewed(server, packets);
  for (auto& packet : shown) packet->recv = Renewed(server, packet->recv);
  return shown;
}

void List(Session& player, const CS_PacketHongbaoInfoReq&, CS_PacketHongbaoInfoRes& answer) {
  // Checked here first because RedPacketsInRoom would refuse; outside a wedding the client gets an
  // empty list instead.
  if (Room* room = Rooms::Of(player); room && Weddings::IsWeddingRoom(*room))
    answer.hongbao = WithCurrentNames(player.server, RedPacketsInRoom(player));
}

// Only pays and writes the letter. The caller must remove the packet afterwards, or the next look
// would refund it again. If 320 of 500 diamonds were claimed, 180 go back; a packet claimed in
// full brings no letter.
void Refund(GameServer& server, const HongbaoInfo& packet) {
  const int left = DiamondsLeft(packet);
  if (!left) return;
  Wallet::Give(server, packet.usersn, MONEYTYPE::MCASH, left);
  PacketNoteInfoLite head;
  head.titile = server.catalogue.Text("server_red_packet");
  Mail::Send(server, packet.usersn, head,
             server.catalogue.Text("server_red_packet_back", left, packet.mcash));
}

// Refunds each old packet in a separate job: a failure does not stop the others.
void RefundOldPackets(GameServer& server, int couple) {
  for (auto& old : server.store.Get<Kept::RedPackets>(couple).packets) {
    LimitDeadline(old->sec, 0);
    if (old->sec + kStays <= Now())
      server.After(0, [&server, couple, id = old->id] {
        // The list can change before this job runs, so it keeps only the couple and the id and
        // searches again. A packet that is already gone is left alone, so two jobs for one packet
        // refund it once.
        auto& packets = server.store.Get<Kept::RedPackets>(couple).packets;
        const auto packet = std::ranges::find(packets, id, &HongbaoInfo::id);
        if (packet == packets.end()) return;
        Refund(server, **packet);
        packets.erase(packet);
        if (Room* room = Weddings::RoomOf(server, couple))  // updates the count on the button
          room->Tell<CS_PacketHongbaoInfoRes>(
              [&](auto& news) { news.hongbao = WithCurrentNames(server, packets); });
      });
  }
}

// Goes through the kept records, not the open rooms, so packets are also refunded when the garden
// has closed.
void RefundAllOldPackets(GameServer& server) { ForEachRecord<Kept::RedPackets>(server, RefundOldPackets); }

// Gives diamonds to chosen guests who are still in the room.
void GiveToGuests(Room& room, Session& player, const CS_PacketCoupleHongBaoReq& request) {
  auto& catalogue = room.server.catalogue;
  Require(Weddings::IsWeddingRoom(room), ERROR_HONGBAO_NOT_INROOM);
  // Leaves out the giver, absent players and repeats, and only those who remain are paid for. If
  // player 5 names 5, 7, 7 and 9, and 9 has left, only 7 receives.
  std::vector<int> receivers;
  for (int usersn : request.usersn)
    if (usersn != player.usersn && room.SlotOf(usersn) >= 0 && !std::ranges::count(receivers, usersn))
      receivers.push_back(usersn);
  // Also makes the reads of `request.mcash[0]` and `receivers[0]` below valid.
  Require(!receivers.empty() && !request.mcash.empty(), ERROR_HONGBAO_NOT_INROOM);
  const unsigned amount = request.mcash[0];
  const bool isOffered = std::ranges::any_of(
      std::array{"RED_PACKET1", "RED_PACKET2", "RED_PACKET3"},
      [&](const char* size) { return amount == static_cast<unsigned>(catalogue.Value(size)); });
  // The price is one amount times the receivers, so a request with differing amounts is refused.
  const bool areAlike = std::ranges::all_of(request.mcash, [&](unsigned each) { return each == amount; });
  Require(isOffered && areAlike, ERROR_OPERATE_FAILED);
  // Widened to 64 bits before multiplying, so the total cannot wrap around at 32 bits.
  Spending::PayRefundable(player, MONEYTYPE::MCASH, std::int64_t{amount} * std::ssize(receivers),
                          ERROR_HONGBAO_NO_MONEY);
  constexpr int kAll = -1;
  // A gift to everyone has its own key. A gift to several chosen guests is limited by the first of
  // them.
  RefuseDoubleTap(player, request.allpeople ? kAll : receivers[0]);
  for (int usersn : receivers) TransferDiamonds(room.server, player.usersn, usersn, static_cast<int>(amount));
  room.Tell<CS_PacketCoupleHongBaoRes>([&](auto& push) {
    push.sourcesn = player.usersn;
    push.usersn = receivers;
    push.mcash.assign(receivers.size(), amount);
    push.allpeople = request.allpeople;
  });
}

const Handlers kRedPackets{
    Answer(OfferRedPacket), Answer(TakeShare), Answer(List), InRoom<CS_PacketCoupleHongBaoRes>(GiveToGuests),
    OnServerStart([](GameServer& server) { Every(server, kLooksEvery, RefundAllOldPackets); })};

}  // namespace

}  // namespace Server
