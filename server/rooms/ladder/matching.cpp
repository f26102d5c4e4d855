// Who looks for a rival gets the person in his channel who looks too, else the inhabitant nearest in points,
// and rather one whom he has not just met.
#include "client/protocol/messages/matches.hpp"
#include "server/rooms/ladder/fights.hpp"
#include "server/rooms/ladder/standings.hpp"
#include "server/rooms/rivals.hpp"
#include "server/town/inhabitants.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

// Seconds until an inhabitant steps in: later while there are people who might.
constexpr double kWaitAlone = 3, kWaitInCompany = 10;

struct Search {
  bool isOn = false;
  int count = 0;  // tells one search from the next
};

bool Searches(Session& player) { return player.notes.Of<Search>().isOn && !player.room; }

// Friends at one address still meet each other, however often one of them has left.
bool AreKeptApart(Session& one, Session& other) {
  auto& accounts = one.server.accounts;
  return (Ladder::RunsAway(one) || Ladder::RunsAway(other)) &&
         accounts.HomeOf(one.usersn) != accounts.HomeOf(other.usersn);
}

std::vector<Session*> PeopleAround(Session& player) {
  auto people = player.server.Players();
  std::erase_if(people, [&](Session* other) {
    return other == &player || other->isInhabitant || other->room || Place::Of(*other) != Place::Of(player) ||
           AreKeptApart(player, *other);
  });
  return people;
}

Session* TakeInhabitant(Session& player) {
  if (!Rivals::HaveTime(player)) return nullptr;
  GameServer& server = player.server;
  const int points = Ladder::Points(server, player.usersn);
  auto all = Inhabitants::All(server);
  std::ranges::stable_sort(all, {}, [&](Session* each) {
    return std::pair(Ladder::HaveMetLately(server, player.usersn, each->usersn),
                     std::abs(Ladder::Points(server, each->usersn) - points));
  });
  auto taken = std::ranges::find_if(all, [](Session* each) { return Inhabitants::Take(*each); });
  if (taken == all.end()) return nullptr;
  (*taken)->gameServer = player.gameServer;
  (*taken)->channel = player.channel;
  return *taken;
}

void MeetInhabitant(Session& player) {
  player.notes.Of<Search>().isOn = false;
  Session* rival = TakeInhabitant(player);
  try {
    Require(rival, ERROR_LADDER_PP_FAILED);
    Ladder::BeginFight(player, *rival);
  } catch (const Refusal&) {
    if (rival) Inhabitants::Release(*rival);
    player.Send<CS_PacketLadderPPRes>([](auto& push) {
      push.ready = true;
      push.res = ERROR_LADDER_PP_FAILED;
    });
  }
}

void LookForRival(Session& player, const CS_PacketLadderPPReq& request, CS_PacketLadderPPRes& answer) {
  answer.ready = request.ready;
  auto& search = player.notes.Of<Search>();
  Require(!player.room && Players::Exists(player.server, player.usersn), ERROR_LADDER_PP_FAILED);
  Require(!request.ready || !search.isOn, ERROR_LADDER_PP_ALREADY);
  search.isOn = false;
  if (!request.ready) return;

  const auto people = PeopleAround(player);
  if (auto other = std::ranges::find_if(people, [](Session* each) { return Searches(*each); });
      other != people.end())
    return Ladder::BeginFight(**other, player);
  search.isOn = true;
  player.After(people.empty() ? kWaitAlone : kWaitInCompany, [count = ++search.count](Session& player) {
    if (Searches(player) && player.notes.Of<Search>().count == count) MeetInhabitant(player);
  });
}

void StopLooking(Session& player) { player.notes.Of<Search>().isOn = false; }

const Handlers kMatching{Answer(LookForRival), Leaves(StopLooking)};
const RoomListener kInARoom{{.entered = [](Room&, Session& player) { StopLooking(player); }}};

}  // namespace

}  // namespace Server
