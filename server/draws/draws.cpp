// The lottery and the reels: prizes by the odds of the table "drawprize", and the free draws of a day.
#include "server/draws/draws.hpp"

#include "client/config/rows/draws.hpp"
#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/lottery.hpp"
#include "server/chat/crier.hpp"
#include "server/core/chance.hpp"
#include "server/core/days.hpp"
#include "server/draws/draws_kept.hpp"
#include "server/player/portrait.hpp"
#include "server/player/prices.hpp"
#include "server/tasks/deeds.hpp"
#include "server/town/inhabitants.hpp"
#include "server/town/square.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

// The numbers matter beyond this enum: they are compared with the reels of requests and prize
// rows, index the counts of used free draws, and choose the list of winners. kGames comes last
// because it gives the size of those counts.
enum Game { kLottery, kGoldReels, kDiamondReels, kGames };
constexpr int kBatch = 5, kFreeLotteries = 3;
constexpr std::size_t kWinnersKept = 10;

// Everything that reads or changes free draws goes through here, so the first call of a new day
// resets the counts, whoever makes it.
Kept::FreeDraws& FreeDrawsToday(Session& player) {
  auto& free = player.My<Kept::FreeDraws>();
  if (SetToToday(free.day)) free.used.clear(), free.nextAt = 0;
  LimitDeadline(free.nextAt, player.server.catalogue.Value("LOTTERY_FREE_WAIT"));
  // After a reset this fills the cleared vector with a zero for each game. Callers index it by
  // game without a check, so it must have its full length before it is returned.
  free.used.resize(kGames);
  return free;
}

int FreeDrawsLeft(Session& player, int game) {
  // The limit at zero matters when the catalogue value falls during a day: with 4 reels used and
  // REELS_FREE now 2, the difference is -2, and the player has 0 left.
  const int granted = game == kLottery ? kFreeLotteries : player.server.catalogue.Value("REELS_FREE");
  return std::max(granted - FreeDrawsToday(player).used[game], 0);
}

// Only the lottery has a wait between free draws, so a remaining draw is not enough; the reels
// check nothing but their count.
bool MayDrawFree(Session& player) {
  return FreeDrawsLeft(player, kLottery) && Now() >= FreeDrawsToday(player).nextAt;
}

// Kept with the player's notes, so that repeated updates of the red dot do not start a second
// timer for the same moment.
struct RedDotTimer {
  int until = 0;  // time of the next free draw, for which a timer runs
};

// Updates the red dot now and at the next free draw.
void UpdateRedDot(Session& player) {
  // Inhabitants reach this through PayForLottery as well, and get neither a dot nor a timer.
  if (player.isInhabitant) return;
  (MayDrawFree(player) ? Dots::Light : Dots::Clear)(player.server, player.usersn, REDPOINT::REDPOINT_LOTTERY);
  const int next = FreeDrawsToday(player).nextAt;
  // The exchange stores the new time and returns the old one; if both are equal, a timer for it
  // already runs. The extra second makes sure that the wait is over when the timer calls this
  // method again, which then finds no later time and stops.
  if (next > Now() && std::exchange(player.notes.Of<RedDotTimer>().until, next) != next)
    player.After(next - Now() + 1, UpdateRedDot);
}

template <class Occasion>
void UpdateRedDotOnEvent(Session& player, const Occasion&) {
  UpdateRedDot(player);
}

std::vector<DrawPrize> Prizes(GameServer& server, int game) {
  // This is a copy, so removing the rows of other games leaves the shared table as it is.
  auto prizes = server.Rows<DrawPrize>("drawprize");
  std::erase_if(prizes, [&](auto& prize) { return prize.reels != game; });
  return prizes;
}

void PayForLottery(Session& player, bool isBatch, int shownPrice) {
  auto& values = player.server.catalogue;
  auto& free = FreeDrawsToday(player);
  // A batch is always paid in full and leaves the free draws untouched, even if some remain.
  if (!isBatch && MayDrawFree(player)) {  // free even if the client showed a price
    ++free.used[kLottery];
    free.nextAt = Now() + values.Value("LOTTERY_FREE_WAIT");
    return UpdateRedDot(player);
  }
  const int cost = values.Value(isBatch ? "LOTTERY_COST5" : "LOTTERY_COST1");
  const int points = values.Value(isBatch ? "LOTTERY_POINT5" : "LOTTERY_POINT");
  Prices::RequireShown(shownPrice, cost);
  Wallet::Pay(player, MONEYTYPE::MCASH, cost, ERROR_LOTTERY_NOMONEY);
  Players::Base(player.server, player.usersn).lottery += points;
  Players::SendPlayerValues(player.server, player.usersn);
}

void PayForSpins(Session& player, int game, int spins, int shownPrice) {
  // Free spins are used first and the rest is paid: with 2 left, a batch of 5 uses both and costs
  // 3 times the price of one spin.
  const int free = std::min(FreeDrawsLeft(player, game), spins);
  FreeDrawsToday(player).used[game] += free;
  if (free == spins) return;
  const int cost =
      (spins - free) * player.server.catalogue.Value(game == kGoldReels ? "REELS_GOLD" : "REELS_DIAMONDS");
  Prices::RequireShown(shownPrice, cost);
  Wallet::Pay(player, game == kGoldReels ? MONEYTYPE::GCASH : MONEYTYPE::MCASH, cost, ERROR_LOTTERY_NOMONEY);
}

std::vector<std::shared_ptr<LotteryLog>>& Winners(GameServer& server, int game) {
  // The reference leads into the store, so what NoteWinner inserts is kept. Keys run from 1 to 3.
  return server.store.Get<Kept::Winners>(1 + game).latest;
}

void NoteWinner(Session& player, const DrawPrize& prize) {
  auto entry = std::make_shared<LotteryLog>();
  FillPlayerFields(*entry, Players::Base(player.server, player.usersn));
  entry->itemcode = prize.itemcode;
  entry->itemcnt = prize.itemcnt;
  entry->sec = Now();
  auto& latest = Winners(player.server, prize.reels);
  // The newest winner stands first, so the one dropped beyond ten is the oldest.
  latest.insert(latest.begin(), entry);
  if (latest.size() > kWinnersKept) latest.pop_back();
}

// Announces a rare prize to all players, once the winner's wheel has stopped.
void AnnounceRarePrize(Session& player, const std::vector<DrawPrize>& prizes, const DrawPrize& prize) {
  constexpr int kOneOf = 60;
  constexpr double kWheelTurns = 8;
  int odds = 0;
  for (auto& each : prizes) odds += each.weight;
  // Rare means a chance of at most 1 in 60, blanks included in the odds. If all weights add up to
  // 6000, a weight of 100 is announced and 101 is not.
  if (prize.weight * kOneOf > odds) return;
  auto& server = player.server;
  // The names are copied now because the winner's session may be gone when the job runs.
  server.After(kWheelTurns, [&server, nick = Players::Base(server, player.usersn).nick,
                             thing = server.catalogue.Item(prize.itemcode)->name] {
    Crier::AnnounceWithBanner(server, HENGFU_TYPE::HENGFU_SYSTEM_LUCKY, nick, thing);
  });
}

void Draw(Session& player, const CS_PacketLotteryReq& request, CS_PacketLotteryRes& answer) {
  auto& server = player.server;
  const auto prizes = Prizes(server, request.reels);
  // Must come before the payment: it keeps the game within the counts of free draws, and nobody
  // pays for a game without prizes.
  Require(request.reels >= kLottery && request.reels < kGames && !prizes.empty(), ERROR_OPERATE_FAILED);
  const int draws = request.batch ? kBatch : 1;
  request.reels == kLottery ? PayForLottery(player, request.batch, request.price)
                            : PayForSpins(player, request.reels, draws, request.price);

  for (int i = 0; i < draws; ++i) {
    auto& prize = PickByOdds(prizes, &DrawPrize::weight);
    // A row without an item is a blank. It was paid for and counts as a draw, but is not listed,
    // so the answer can hold fewer prizes than draws.
    if (!prize.itemcode) continue;
    Bag::Reward(server, player.usersn, prize.itemcode, prize.itemcnt);
    // The bag is searched after the reward; an item that is not there is reported to the client as
    // a full bag.
    if (!Bag::Find(server, player.usersn, prize.itemcode)) answer.bagfull = true;
    answer.lotteryid.push_back(prize.itemcode);
    answer.lotterycnt.push_back(prize.itemcnt);
    NoteWinner(player, prize);
    AnnounceRarePrize(player, prizes, prize);
  }
  // This count also makes LetInhabitantsDraw pass over an inhabitant who has drawn today.
  Deeds::Count(server, player.usersn, Deed::Draw, draws);
  answer.freelottery = FreeDrawsLeft(player, request.reels);
}

// A few inhabitants use their free draws when a player opens the lottery, so that it lists winners.
void LetInhabitantsDraw(GameServer& server) {
  constexpr int kAtATime = 3;
  int drawn = 0;
  for (Session* somebody : Inhabitants::All(server)) {
    if (Deeds::Today(server, somebody->usersn, Deed::Draw) || !MayDrawFree(*somebody)) continue;
    CS_PacketLotteryRes unheard;
    // The empty request stands for a single lottery draw. MayDrawFree has just been checked, so
    // PayForLottery takes its free branch and charges nothing.
    Draw(*somebody, {}, unheard);
    if (++drawn == kAtATime) return;
  }
}

void DescribeLottery(Session& player, const CS_PacketLotteryInfoReq& request,
                     CS_PacketLotteryInfoRes& answer) {
  // An unknown game is not refused here as in Draw, but moved to the nearest known one: 7 is
  // answered as 2.
  answer.reels = std::clamp<int>(request.reels, kLottery, kDiamondReels);
  answer.freelottery = FreeDrawsLeft(player, answer.reels);
  for (auto& prize : Prizes(player.server, answer.reels)) {
    if (!prize.itemcode) continue;
    answer.lotteryid.push_back(prize.itemcode);
    answer.lotterycnt.push_back(prize.itemcnt);
  }
  if (answer.reels != kLottery) {
    answer.lotterylog = Renewed(player.server, Winners(player.server, answer.reels));
    return;
  }
  constexpr int kSecondsBetweenCrowds = 300;
  // Runs before the winners are read below, so that the fresh ones are already in this answer. The
  // limit holds for each player, once in 300 seconds.
  if (player.IsWithinRateLimit("onlookers", 1, kSecondsBetweenCrowds)) LetInhabitantsDraw(player.server);
  answer.nextfreesec = std::max(FreeDrawsToday(player).nextAt - Now(), 0);
  answer.lotterylog = Renewed(player.server, Winners(player.server, kLottery));
}

void SendBalance(Session& player, const CS_PacketUpdateMoneyReq&) {
  Players::SendPlayerValues(player.server, player.usersn);
}

const Handlers kDraws{Answer(Draw), Answer(DescribeLottery), On<CS_PacketUpdateMoneyReq>(SendBalance),
                      When<Square::Arrived>(UpdateRedDotOnEvent), When<NewDay>(UpdateRedDotOnEvent)};

}  // namespace

// Counts what is left today without regard to the wait, so it can be positive while MayDrawFree is
// still false.
int Draws::FreeLotteriesLeft(Session& player) { return FreeDrawsLeft(player, kLottery); }

}  // namespace Server
