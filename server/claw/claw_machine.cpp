// The claw machine. A token pays one grab, each grab is decided once, and a won toy is handed out once: when
// the client claims it, or else at the next grab, visit or disconnect.
#include "client/protocol/messages/claw_machine.hpp"

#include <numeric>

#include "client/config/rows/rankings.hpp"
#include "engine/base/random.hpp"
#include "server/chat/crier.hpp"
#include "server/claw/claw_kept.hpp"
#include "server/core/chance.hpp"
#include "server/core/days.hpp"
#include "server/player/players.hpp"
#include "server/player/prices.hpp"
#include "server/player/spending.hpp"
#include "server/rooms/rooms.hpp"
#include "server/social/rankings.hpp"
#include "server/tasks/deeds.hpp"
#include "server/town/inhabitants.hpp"
#include "server/town/lives.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

constexpr std::size_t kToys = 10;
constexpr int kRefillSeconds = 30 * 60;
constexpr int kFirstTokens = 3, kDailyTokens = 1, kSpentForAToken = 10;
constexpr int kSecondsToDecision = 5;  // another grab within this time is a repeated request
constexpr int kRareSlipChance = 60;    // percent; toys that slip at least this often are announced
constexpr int kCatchesOfTheTown = 6;   // inhabitants' catches a day

constexpr int kSecondsToNotice = 60;  // until a lost connection is noticed

struct InhabitantCatches {
  int day = 0;
};

struct SessionGrab {
  bool hasGrabbed = false;
};

const std::vector<ClawInfo>& ToyKinds(GameServer& server) { return server.Rows<ClawInfo>("claw"); }

int SlipChance(GameServer& server, int toy) {
  auto kind = std::ranges::find(ToyKinds(server), toy, &ClawInfo::item_id);
  return kind == ToyKinds(server).end() ? 100 : kind->downchance;
}

Kept::ClawMachine& MachineOfToday(Session& player) {
  auto& machine = player.My<Kept::ClawMachine>();
  const int tokens = machine.day ? kDailyTokens : kFirstTokens;
  if (SetToToday(machine.day)) {
    machine.tokens += tokens;
    machine.purchases = 0;
  }
  return machine;
}

void RefillToys(GameServer& server, Kept::ClawMachine& machine) {
  machine.refillAt = Now() + kRefillSeconds;
  machine.toys.clear();
  while (machine.toys.size() < kToys) {
    std::vector<int> allowed;
    for (auto& kind : ToyKinds(server))
      if (kind.refresh < 0 || std::ranges::count(machine.toys, kind.item_id) < kind.refresh)
        allowed.push_back(kind.item_id);
    if (allowed.empty()) return;
    machine.toys.push_back(PickRandom(allowed));
  }
}

void AddToCollection(GameServer& server, int usersn, int toy) {
  auto& caught = server.store.Get<Kept::CaughtToys>(usersn);
  const auto place = static_cast<std::size_t>(std::ranges::find(caught.codes, toy) - caught.codes.begin());
  if (place == caught.codes.size()) caught.codes.push_back(toy), caught.counts.push_back(0);
  ++caught.counts[place];
  Rankings::Add(server, RANK_TYPE::RANK_TYPE_WAWA, usersn, server.catalogue.Item(toy)->value);
}

void CountCatch(GameServer& server, int usersn, int toy) {
  AddToCollection(server, usersn, toy);
  Rankings::Add(server, RANK_TYPE::RANK_TYPE_WAWA_WEEK, usersn, server.catalogue.Item(toy)->value);
  Deeds::Count(server, usersn, Deed::WinToy);
}

// Hands out the toy won, if any. Returns its item code, or 0.
int HandOutToy(Session& player) {
  auto& server = player.server;
  auto& machine = player.My<Kept::ClawMachine>();
  const int toy = std::exchange(machine.held, 0);
  if (!toy) return 0;
  machine.given = toy;
  Bag::Reward(server, player.usersn, toy, 1);
  CountCatch(server, player.usersn, toy);
  const auto& nick = Players::Base(server, player.usersn).nick;
  if (Room* room = Rooms::Of(player))
    room->Tell<CS_PacketClawToyBroadcastRes>(
        [&](auto& push) { push.usersn = player.usersn, push.itemid = toy, push.nick = nick; });
  if (SlipChance(server, toy) >= kRareSlipChance)
    Crier::AnnounceWithBanner(server, HENGFU_TYPE::HENGFU_SYSTEM_WAWA, nick,
                              server.catalogue.Item(toy)->name);
  return toy;
}

void HandOutUnclaimedToy(Session& player) {
  const int toy = HandOutToy(player);
  if (!toy) return;
  auto& server = player.server;
  PacketNoteInfoLite head;
  head.titile = server.catalogue.Text("server_claw_title");
  Mail::Send(server, player.usersn, head,
             server.catalogue.Text("server_claw_unclaimed", server.catalogue.Item(toy)->name));
}

// Keeps a grab open, for a refund, only if the connection may have been lost during it.
void HandleDisconnect(Session& player) {
  auto& machine = player.My<Kept::ClawMachine>();
  if (Now() - machine.grabbedAt > kSecondsToNotice) machine.grabbedAt = 0;
  HandOutUnclaimedToy(player);
}

// Refunds an undecided grab only if a disconnect cut it short and a toy was below the claw. Otherwise,
// players could disconnect to undo a miss.
void RefundInterruptedGrab(Session& player) {
  auto& machine = player.My<Kept::ClawMachine>();
  const bool wasCut = !player.notes.Of<SessionGrab>().hasGrabbed;
  if (std::exchange(machine.grabbedAt, 0) && machine.aim && wasCut) {
    ++machine.tokens;
    machine.spent -= kSpentForAToken;
  }
  HandOutUnclaimedToy(player);
  machine.given = 0;
  machine.isClaimed = false;
}

void LetInhabitantsPlay(GameServer& server) {
  auto& town = Inhabitants::All(server);
  if (town.empty() || !SetToToday(server.notes.Of<InhabitantCatches>().day)) return;
  for (int i = 0; i < kCatchesOfTheTown; ++i)
    CountCatch(server, PickRandom(town)->usersn, PickRandom(ToyKinds(server)).item_id);
}

void SimulatePastCatches(Session& me, const Life& life) {
  auto& kinds = ToyKinds(me.server);
  for (int i = 0; i < life.toys && !kinds.empty(); ++i)
    AddToCollection(me.server, me.usersn,
                    kinds[static_cast<std::size_t>(me.usersn + i) % kinds.size()].item_id);
  auto& counts = me.My<Kept::CaughtToys>().counts;
  const int won = std::accumulate(counts.begin(), counts.end(), 0);  // Deed::WinToy may have missed some
  Deeds::Count(me.server, me.usersn, Deed::WinToy, won - Deeds::Total(me.server, me.usersn, Deed::WinToy));
}

void DescribeMachine(Session& player, const CS_PacketClawToyInfoReq&, CS_PacketClawToyInfoRes& answer) {
  RefundInterruptedGrab(player);
  auto& machine = MachineOfToday(player);
  LimitDeadline(machine.refillAt, kRefillSeconds);
  std::erase_if(machine.toys, [&](int toy) {  // no longer offered, so it could not be won
    return !std::ranges::count(ToyKinds(player.server), toy, &ClawInfo::item_id);
  });
  if (machine.refillAt <= Now() || machine.toys.empty()) RefillToys(player.server, machine);
  answer.tokens = machine.tokens;
  answer.itemId = machine.toys;
  answer.buys = machine.purchases;
  answer.refreshtime = machine.refillAt;
  LetInhabitantsPlay(player.server);
}

void BuyTokens(Session& player, const CS_PacketClawToyTokenBuyReq& request,
               CS_PacketClawToyTokenBuyRes& answer) {
  auto& machine = MachineOfToday(player);
  auto& offers = player.server.Rows<ClawBuyCoin>("clawcoin");
  auto& offer = offers.at(std::min<std::size_t>(machine.purchases++, offers.size() - 1));
  Prices::RequireShown(request.price, offer.price);
  Spending::Buy(player, offer.moneytype, offer.price, ERROR_CLAWTOY_ERROR);
  answer.tokens = machine.tokens += offer.coin;
}

void Grab(Session& player, const CS_PacketClawToyGrabReq& request, CS_PacketClawToyGrabRes&) {
  auto& machine = player.My<Kept::ClawMachine>();
  if (Now() - machine.grabbedAt < kSecondsToDecision) return;  // a repeated request
  RefundInterruptedGrab(player);
  Require(machine.tokens > 0, ERROR_CLAWTOY_NOTOKEN);
  --machine.tokens;
  machine.spent += kSpentForAToken;
  machine.grabbedAt = Now();
  machine.aim = std::ranges::count(machine.toys, request.aim) ? request.aim : 0;
  player.notes.Of<SessionGrab>().hasGrabbed = true;
  Deeds::Count(player.server, player.usersn, Deed::Grab, 1);
}

// Decides the latest grab, and repeats the answer if the client asks again. But a question after a claim is
// about a new grab, whose request was lost.
void DecideGrab(Session& player, const CS_PacketClawToyIsGetReq& request, CS_PacketClawToyIsGetRes& answer) {
  auto& machine = player.My<Kept::ClawMachine>();
  const auto toy = std::ranges::find(machine.toys, request.itemId);
  if (std::exchange(machine.grabbedAt, 0) && toy != machine.toys.end() &&
      Random(0, 100) >= SlipChance(player.server, *toy)) {
    machine.held = *toy;
    machine.toys.erase(toy);
  }
  answer.itemId = request.itemId;
  answer.bGet = machine.held || (machine.given && !machine.isClaimed);
}

// The prize is the toy that DecideGrab chose, whatever the client shows. It is given once, but returned as
// often as the client asks.
void ClaimToy(Session& player, const CS_PacketClawToyGetItemReq&, CS_PacketClawToyGetItemRes& answer) {
  HandOutToy(player);
  auto& machine = player.My<Kept::ClawMachine>();
  answer.itemId = machine.given;
  machine.isClaimed = machine.given != 0;
}

void ListCaughtToys(Session& player, const CS_PacketWawaInfoReq& request, CS_PacketWawaInfoRes& answer) {
  answer.usersn = request.usersn;
  if (!Players::Exists(player.server, request.usersn)) return;
  auto& caught = player.server.store.Get<Kept::CaughtToys>(request.usersn);
  answer.itemcode = caught.codes;
  answer.itemcnt = caught.counts;
}

void ListRewards(Session& player, const CS_PacketWawaRewardInfoReq&, CS_PacketWawaRewardInfoRes& answer) {
  answer.dcashconsumed = player.My<Kept::ClawMachine>().spent;
  answer.getid = player.My<Kept::ClawMachine>().rewards;
}

void TakeReward(Session& player, const CS_PacketWawaRewardGetReq& request,
                CS_PacketWawaRewardGetRes& answer) {
  answer.getid = request.getid;
  auto& server = player.server;
  auto& machine = player.My<Kept::ClawMachine>();
  auto& rewards = server.Rows<WawaRewardInfo>("wawarewardinfo");
  const auto reward = std::ranges::find(rewards, request.getid, &WawaRewardInfo::wcash);
  Require(reward != rewards.end() && machine.spent >= reward->wcash, ERROR_WAWA_REWARD_NOENOUGH);
  Require(!std::ranges::count(machine.rewards, reward->wcash), ERROR_WAWA_REWARD_ALREADY);
  machine.rewards.push_back(reward->wcash);
  const bool isMale = Players::Base(server, player.usersn).gender == GENDER::GENDER_MALE;
  const int code = isMale ? reward->malerewardid : reward->femalerewardid;
  Bag::Reward(server, player.usersn, code, server.catalogue.Item(code)->isTimed ? Bag::kForEver : 1);
}

const Handlers kClawMachine{Answer(DescribeMachine),  Answer(BuyTokens),  Answer(Grab),
                            Answer(DecideGrab),       Answer(ClaimToy),   Answer(ListCaughtToys),
                            Answer(ListRewards),      Answer(TakeReward), OnPlayerLeaving(HandleDisconnect),
                            When(SimulatePastCatches)};

}  // namespace

}  // namespace Server
