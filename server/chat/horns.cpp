/*
 * Sells messages that reach beyond one channel. Text and limits are checked before anything is
 * paid, so a refused message costs nothing. Horns are sent at once, while banners go to the
 * Crier's queue. Big horns are also stored along with a running count, and comparing it with the
 * player's saved hornsHeard tells how many were missed. ListMissedHorns marks the session as up to
 * date, and StoreHornsHeard saves the count on leaving, but only for such a session.
 */
#include "server/chat/horns.hpp"

#include "client/config/rows/events.hpp"
#include "client/protocol/messages/chat_skins.hpp"
#include "server/chat/chat_kept.hpp"
#include "server/chat/crier.hpp"
#include "server/chat/talk.hpp"
#include "server/shop/till.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

constexpr int kSmallHorn = 100051, kBigHorn = 100004;
constexpr std::size_t kKeptHorns = 20;
constexpr int kMostBanners = 30;                                    // queued: about 15 minutes
// Half the queue at most goes to one address, so the others can still get in.
constexpr int kMostOfOne = 2, kMostOfAnAddress = kMostBanners / 2;  // queued banners per player, per address

struct HornState {
  bool isUpToDate = false;  // has received all horns so far
};

void SendSmallHornMessage(Session& player, const CS_PacketChatXiaolabaReq& request,
                          CS_PacketChatXiaolabaRes& answer) {
  Talk::CheckRequest(player, request, answer, Talk::kHornLength);
  Talk::LimitByAddress(player);
  Bag::Take(player, kSmallHorn, 1, ERROR_CHAT_XIAOLABA_NOMONEY);
  const auto line = Talk::MakeLine<CS_PacketChatXiaolabaRes>(player, request);
  // Only sessions with the sender's gameServer get the small horn; the big one has no such
  // condition.
  for (Session* other : player.server.Players())
    if (other->gameServer == player.gameServer && Talk::CanReach(player.usersn, *other)) other->Send(*line);
}

void SendBigHornMessage(Session& player, const CS_PacketChatDalabaReq& request,
                        CS_PacketChatDalabaRes& answer) {
  Talk::CheckRequest(player, request, answer, Talk::kHornLength);
  Talk::LimitByAddress(player);
  Bag::Take(player, kBigHorn, 1, ERROR_CHAT_DALABA_NOMONEY);
  const auto line = Talk::MakeLine<CS_PacketChatDalabaRes>(player, request);
  const auto banner = Talk::MakeLine<CS_PacketChatDalabaHenguRes>(player, request);
  banner->res = ERROR_NONE;  // makes clients show the banner
  for (Session* other : player.server.Players()) {
    if (!Talk::CanReach(player.usersn, *other)) continue;
    other->Send(*line);
    other->Send(*banner);
  }
  auto& horns = player.server.store.Get<Kept::Horns>();
  // Makes room before adding, so no more than 20 lines are kept.
  if (horns.lines.size() >= kKeptHorns) horns.lines.erase(horns.lines.begin());
  horns.lines.push_back(line);
  // Goes on counting after old lines are dropped, so it can be far above the number of lines kept.
  ++horns.blown;
}

void ListMissedHorns(Session& player, const CS_PacketLeaveDalabaReq&, CS_PacketLeaveDalabaRes& answer) {
  // The list is given once per visit. A second request gets an empty answer, as later horns arrive
  // live.
  if (std::exchange(player.notes.Of<HornState>().isUpToDate, true)) return;
  const auto& horns = player.server.store.Get<Kept::Horns>();
  // With 50 blown and 45 heard, the last 5 lines are sent; with 10 heard, 40 were missed but only
  // the 20 kept can be sent. The exchange saves the new count in the same step.
  const int missed = horns.blown - std::exchange(player.My<Kept::Talker>().hornsHeard, horns.blown);
  answer.dalaba.assign(horns.lines.end() - std::clamp<std::ptrdiff_t>(missed, 0, std::ssize(horns.lines)),
                       horns.lines.end());
  // Runs after the cut, so fewer lines than were missed may arrive. Those left out are not offered
  // again, as the count is already saved.
  std::erase_if(answer.dalaba, [&](auto& line) { return !Talk::CanReach(line->sourcesn, player); });
  for (auto& line : answer.dalaba) line = Renewed(player.server, line->sourcesn, *line);
}

// A player who never got the list keeps the old count, so the missed horns are still offered at
// the next visit.
void StoreHornsHeard(Session& player) {
  if (std::exchange(player.notes.Of<HornState>().isUpToDate, false))
    player.My<Kept::Talker>().hornsHeard = player.server.store.Get<Kept::Horns>().blown;
}

// The total includes the banner now showing, but the limits per player and address count only
// waiting ones. A player whose banner is showing may thus have two more in the queue.
bool MayQueueBanner(Session& player) {
  auto& server = player.server;
  const auto waiting = Crier::WaitingBannerSenders(server);
  const std::string home = server.accounts.LastAddressOf(player.usersn);
  const auto isNeighbour = [&](int usersn) {
    // A sender of 0 is the system, which has no address to compare.
    return usersn && server.accounts.LastAddressOf(usersn) == home;
  };
  return Crier::CountBanners(server) < kMostBanners &&
         std::ranges::count(waiting, player.usersn) < kMostOfOne &&
         std::ranges::count_if(waiting, isNeighbour) < kMostOfAnAddress;
}

void BuyBanner(Session& player, const CS_PacketChatHengfuReq& request, CS_PacketChatHengfuRes& answer) {
  answer.sourcesn = player.usersn;
  answer.itemcode = request.itemcode;
  answer.remainsec = Talk::SecondsBanned(player);
  // The item code comes from the client and is charged below, so it must belong to a banner for
  // sale. Otherwise any cheap item would pay for one.
  Require(std::ranges::any_of(player.server.Rows<BannerInfo>("banner"),
                              [&](auto& row) {
                                return row.type == HENGFU_TYPE::HENGFU_ITEM &&
                                       row.itemcode == request.itemcode;
                              }),
          ERROR_OPERATE_FAILED);
  Talk::Check(player, request.content, 0, Talk::kHornLength);
  Require(MayQueueBanner(player), kTooManyBanners);
  Till::UseOrBuy(player, request.itemcode, 1, ERROR_CHAT_HENGFU_NOMONEY, request.price);
  const auto& base = Players::Base(player.server, player.usersn);
  // Copied after the sender and item are filled in, so the banner has them too. The fields set
  // below change only the banner, not the buyer's answer.
  const auto banner = Message::Copy(answer);
  banner->res = ERROR_CHAT_NOTICE;
  FillPlayerFields(*banner, base);
  banner->content = request.content;
  banner->channelno = player.channel;
  answer.listcnt = Crier::QueueBanner(player.server, banner);
}

const Handlers kHorns{Answer(SendSmallHornMessage), Answer(SendBigHornMessage), Answer(ListMissedHorns),
                      Answer(BuyBanner), OnPlayerLeaving(StoreHornsHeard)};

}  // namespace

// Shares the once-per-visit mark with the client's own request: whichever comes first gets the
// list. The session is marked even if nothing was missed.
void Horns::SendMissed(Session& player) {
  const auto missed = Message::New<CS_PacketLeaveDalabaRes>();
  ListMissedHorns(player, {}, *missed);
  if (!missed->dalaba.empty()) player.Send(*missed);
}

}  // namespace Server
