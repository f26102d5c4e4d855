/*
 * Decides whether an inhabitant takes a player as partner, and holds back the last singles of a
 * gender. AcceptsAsPartner notes its choice in the inhabitant's session for a second, because the
 * couple is recorded only afterwards. PartnerOf reads both the record and this note, so the
 * inhabitant counts as taken in between.
 */
#include "server/couples/singles.hpp"

#include "server/couples/couples.hpp"
#include "server/town/inhabitants.hpp"

namespace Server {

namespace {

struct AcceptedPlayer {  // a player just accepted, until they are a couple
  int player = 0;
  double until = 0;
};

int PartnerOf(Session& inhabitant) {  // also a player just accepted; 0: single
  const int partner = Couples::PartnerOf(inhabitant.server, inhabitant.usersn);
  const auto& choice = inhabitant.notes.Of<AcceptedPlayer>();
  // A recorded partner comes first. Without one, the note counts until it runs out, and then the
  // result is 0 again.
  return partner || choice.until < Time::Real() ? partner : choice.player;
}

}  // namespace

bool Singles::AreEnoughSingle(Session& inhabitant) {
  constexpr int kFew = 5;
  auto& server = inhabitant.server;
  const auto gender = Players::Base(server, inhabitant.usersn).gender;
  // Counts the asking inhabitant too, if single.
  return std::ranges::count_if(Inhabitants::All(server), [&](Session* one) {
           return Players::Base(server, one->usersn).gender == gender && !PartnerOf(*one);
         }) >= kFew;
}

bool Singles::AcceptsAsPartner(Session& inhabitant, int player) {
  constexpr double kSoon = 1;  // seconds
  auto& server = inhabitant.server;
  const std::string home = server.accounts.LastAddressOf(player);
  const auto isNeighbours = [&](Session* one) {
    const int partner = PartnerOf(*one);
    return partner && server.accounts.LastAddressOf(partner) == home;
  };
  // With five singles of this gender, any player is accepted. With four, a player is refused if
  // some inhabitant's partner, of either gender, last came from the same address.
  if (PartnerOf(inhabitant) ||
      (!AreEnoughSingle(inhabitant) && std::ranges::any_of(Inhabitants::All(server), isNeighbours)))
    return false;
  inhabitant.notes.Of<AcceptedPlayer>() = {player, Time::Real() + kSoon};
  return true;
}

}  // namespace Server
