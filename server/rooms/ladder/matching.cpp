// Matches players searching in the same channel, else a player with an inhabitant: one not met lately, if
// possible, and nearest in points.
#include "client/protocol/messages/matches.hpp"
#include "server/rooms/ladder/fights.hpp"
#include "server/rooms/ladder/standings.hpp"
#include "server/rooms/rivals.hpp"
#include "server/town/inhabitants.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

// Seconds until an inhabitant steps in; longer while other players are near.
constexpr double kWaitAlone = 3, kWaitInCompany = 10;

struct Search {
  bool isOn = false;
  double ends = 0;  // when an inhabitant steps in
};

bool IsSearching(Session& player) { return player.notes.Of<Search>().isOn && !player.room; }

// Players at one address may still meet, even if they keep leaving fights.
bool AreKeptApart(Session& one, Session& other) {
  auto& accounts = one.server.accounts;
  return (Ladder::KeepsLeaving(one) || Ladder::KeepsLeaving(other)) &&
         accounts.LastAddressOf(one.usersn) != accounts.LastAddressOf(other.usersn);
}

std::vector<Session*> FreePlayersInChannel(Session& player) {
  auto people = player.server.Players();
  std::erase_if(people, [&](Session* other) {
    return other == &player || other->isInhabitant || other->room || Place::Of(*other) != Place::Of(player) ||
           AreKeptApart(player, *other);
  });
  return people;
}

Session& NearestInhabitant(Session& player) {
  Require(Rivals::IsRivalAvailable(player), ERROR_LADDER_PP_FAILED);
  GameServer& server = player.server;
  const int points = Ladder::Points(server, player.usersn);
  auto free = Inhabitants::All(server);
  std::erase_if(free, [](Session* each) { return !Inhabitants::IsFree(*each); });
  return **std::ranges::min_element(free, {}, [&](Session* each) {
    return std::pair(Ladder::HaveMetLately(server, player.usersn, each->usersn),
                     std::abs(Ladder::Points(server, each->usersn) - points));
  });
}

void LookForRival(Session& player, const CS_PacketLadderPPReq& request, CS_PacketLadderPPRes& answer) {
  answer.ready = request.ready;
  auto& search = player.notes.Of<Search>();
  Require(!player.room && Players::Exists(player.server, player.usersn), ERROR_LADDER_PP_FAILED);
  const bool hasWaited = search.isOn && Time::Real() >= search.ends;
  Require(!request.ready || !search.isOn || hasWaited, ERROR_LADDER_PP_ALREADY);
  search.isOn = false;
  if (!request.ready) return;
  if (hasWaited) return Ladder::BeginFight(player, NearestInhabitant(player));

  const auto people = FreePlayersInChannel(player);
  if (auto other = std::ranges::find_if(people, [](Session* each) { return IsSearching(*each); });
      other != people.end())
    return Ladder::BeginFight(**other, player);
  const double wait = people.empty() ? kWaitAlone : kWaitInCompany;
  search = {.isOn = true, .ends = Time::Real() + wait};
  player.After(wait, [](Session& player) {  // repeats the request, so that a failure is reported
    if (IsSearching(player) && Time::Real() >= player.notes.Of<Search>().ends)
      player.Ask<CS_PacketLadderPPReq>(0, [](auto& request) { request.ready = true; });
  });
}

void StopRivalSearch(Session& player) { player.notes.Of<Search>().isOn = false; }

const Handlers kMatching{Answer(LookForRival), OnPlayerLeaving(StopRivalSearch)};
const RoomListener kInARoom{{.entered = [](Room&, Session& player) { StopRivalSearch(player); }}};

}  // namespace

}  // namespace Server
