// Frees inhabitants whose partners have been absent for weeks, the least close first, but only while few are
// single. Otherwise, returning players find their partner as before.
#include <ranges>

#include "server/core/every.hpp"
#include "server/couples/couples.hpp"
#include "server/couples/singles.hpp"
#include "server/player/mail.hpp"
#include "server/town/inhabitants.hpp"
#include "server/town/square.hpp"

namespace Server {

using namespace Qm;

namespace {

void NoteVisit(Session& player) {
  if (auto& love = player.My<Kept::Love>(); love.couple) love.seen = Now();
}

void LeaveAbsentPartner(Session& me) {
  auto& server = me.server;
  const int partner = Couples::PartnerOf(server, me.usersn);
  if (!partner || server.FindPlayer(partner)) return;
  auto& love = server.store.Get<Kept::Love>(partner);
  if (!love.seen) love.seen = Now();  // old versions did not store it
  if (Now() - love.seen < Inhabitants::kWait || Singles::AreEnoughSingle(me)) return;
  Couples::Separate(server, love.couple);
  Mail::Send(server, partner, Mail::MakeLetterHead(server, me.usersn, NOTE_TYPE::NOTE_TYPE_COUPLE_BREAK),
             server.catalogue.Text("server_couple_let_go", Players::Base(server, partner).nick));
}

void LeaveAbsentPartners(GameServer& server) {
  for (int couple : Couples::CouplesByCloseness(server) | std::views::reverse)
    for (int usersn : Couples::Get(server, couple).partners)
      if (Session* one = server.FindPlayer(usersn); one && one->isInhabitant)
        one->After(0, LeaveAbsentPartner);
}

void NoteArrival(Session& player, const Square::Arrived&) { NoteVisit(player); }

const Handlers kAbsences{When(NoteArrival), OnPlayerLeaving(NoteVisit), OnServerStart([](GameServer& server) {
                           Every(server, kHour, LeaveAbsentPartners);
                         })};

}  // namespace

}  // namespace Server
