// Inhabitants in love: some start as couples, and each answers letters and proposals.
#include "client/protocol/messages/couples.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "server/core/days.hpp"
#include "server/couples/couples.hpp"
#include "server/couples/singles.hpp"
#include "server/rooms/lobby.hpp"
#include "server/rooms/regulars.hpp"
#include "server/rooms/rooms.hpp"
#include "server/town/inhabitants.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

constexpr int kFirstRing = 28001;
constexpr double kReadsALetter = 6, kThinksOfAProposal = 5, kAsksAgain = 5;

struct Pair {
  const char *one, *other;
  COUPLE_STATUS status;
  int closeness, ring, days, blessed;
};
constexpr auto kLovers = COUPLE_STATUS::COUPLE_STATUS_LOVER, kMarried = COUPLE_STATUS::COUPLE_STATUS_MARRIAGE;
const Pair kPairs[] = {
    {"Ravolo", "Mikuli", kMarried, 4500, 3, 48, 126},
    {"Kofimbo", "Zolimba", kMarried, 9000, 4, 210, 340},
    {"Omarko", "Runalo", kLovers, 900, 0, 31, 18},
    {"Junjolo", "Inolli", kLovers, 200, 0, 6, 4},
};

// Runs at each server start. Pairs in which either one already belongs to a couple are skipped, so
// couples kept from an earlier run stay as they are.
void MakeFirstCouples(GameServer& server) {
  for (int place = 0; auto& pair : kPairs) {
    // `place` goes up in the capture, ahead of the skip below, so each pair keeps its own texts:
    // the second pair reads server_pair_1_name even if the first is skipped.
    const auto words = [&, place = place++](const char* of) {
      return server.catalogue.Text(Format("server_pair_{0}_{1}", place, of));
    };
    const int one = Inhabitants::Named(server, pair.one).usersn;
    const int other = Inhabitants::Named(server, pair.other).usersn;
    if (Couples::Of(server, one) || Couples::Of(server, other)) continue;
    const int number = Couples::Join(server, one, other, words("name"));
    auto& couple = Couples::Get(server, number);
    couple.notice = words("notice");
    couple.status = pair.status;
    couple.since = Now() - pair.days * kDay;
    couple.blessed = pair.blessed;
    // Ring 3 becomes 28001 + 3 = 28004, set both as the couple's ring and as the only one in
    // `rings`. With 0 there is no ring.
    if (pair.ring) couple.rings = {couple.ring = kFirstRing + pair.ring};
    Couples::Grow(server, number, pair.closeness);
  }
}

void AnswerLetter(Session& me, int from) {
  // The wait is in After, not in the delay of Ask, so that AcceptsAsPartner decides only when the
  // answer goes out. Its note lasts one second and would be over if it were made before a wait of
  // six.
  me.After(kReadsALetter, [from](Session& me) {
    me.Ask<CS_PacketCoupleReplyReq>(0, [&](auto& request) {
      request.sourcesn = from;
      request.accept = Singles::AcceptsAsPartner(me, from);
    });
  });
}

void AnswerProposal(Session& me) {
  me.Ask<CS_PacketCoupleMarriageReplyReq>(kThinksOfAProposal, [](auto& request) { request.accept = true; });
}

void ReadLetter(Session& me, const CS_PacketCoupleConfessionRes& letter) {
  // The same message type also carries other results; only the notice means that a letter has come
  // from someone else.
  if (letter.res == ERROR_COUPLE_CONFESSION_NOTICE) AnswerLetter(me, letter.sourcesn);
}

void HearProposal(Session& me, const CS_PacketCoupleMarriageRes& proposal) {
  if (proposal.res == ERROR_COUPLE_MARRIAGE_NOTICE) AnswerProposal(me);
}

void AcceptParting(Session& me) {
  me.Ask<CS_PacketCoupleSeprateReplyReq>(kThinksOfAProposal, [](auto& request) { request.accept = true; });
}

void HearWishToPart(Session& me, const CS_PacketCoupleSeprateRes& wish) {
  if (wish.res == ERROR_COUPLE_SEPRATE_NOTICE) AcceptParting(me);
}

void AnswerPending(Session& me, const PendingRequests&) {
  const auto& love = me.My<Kept::Love>();
  // Each letter is answered in a job of its own. Once one is accepted, AcceptsAsPartner refuses
  // the others.
  for (auto& letter : love.letters) AnswerLetter(me, letter->from);
  if (!love.couple) return;
  const int partner = Couples::PartnerOf(me.server, me.usersn);
  const auto& couple = Couples::Get(me.server, love.couple);
  // Only the partner's proposal is answered here, not the inhabitant's own; the same goes for the
  // wish to part below.
  if (couple.proposer == partner) AnswerProposal(me);
  if (std::ranges::count(couple.partings, partner, [](auto& wish) { return wish->usersn; }))
    AcceptParting(me);
}

// A partner in this set has one running chain of FetchPartner calls. AwaitPartner starts a chain
// only for a new entry, and FetchPartner removes the entry when it ends, so a later call can start
// again.
struct AwaitedPartners {  // per room: partners who are to come
  std::set<int> people;
};

// A partner who is dancing comes after the round, if still welcome.
void FetchPartner(Room& room, int usersn, int partner) {
  Session* me = room.server.FindPlayer(partner);
  // Ends the chain once the partner is seated here, the player has left, the two have parted or
  // the invitation is withdrawn.
  if (!me || Couples::PartnerOf(room.server, usersn) != partner || room.SlotOf(usersn) < 0 ||
      room.SlotOf(partner) >= 0 || !room.invited.contains(partner)) {
    room.notes.Of<AwaitedPartners>().people.erase(partner);
    return;
  }
  if (room.IsWaiting())
    me->After(0, [usersn](Session& me) {
      Regulars::LeaveRoom(me);
      Session* player = me.server.FindPlayer(usersn);
      if (player && Inhabitants::IsFree(me))
        player->Ask<CS_PacketInviteReq>(0, [&](auto& request) { request.targetsn = {me.usersn}; });
    });
  // Tried again every five seconds, also after an invitation, until the check above ends the
  // chain.
  room.After(kAsksAgain, [usersn, partner](Room& room) { FetchPartner(room, usersn, partner); });
}

void AwaitPartner(Room& room, int usersn, int partner) {
  if (room.notes.Of<AwaitedPartners>().people.insert(partner).second) FetchPartner(room, usersn, partner);
}

// Dancing together adds closeness, so inhabitants follow their partners into open dance rooms. Once kicked,
// they wait for an invitation.
void FollowPartner(Room& room, Session& player) {
  const int partner = Couples::PartnerOf(room.server, player.usersn);
  // Only a player's arrival in a normal room without a password makes an inhabitant follow, and
  // only if this player has not kicked the inhabitant.
  Session* me = room.server.FindPlayer(partner);
  if (player.isInhabitant || !me || !me->isInhabitant || room.info.roomkind != ROOMKIND::ROOMKIND_NORMAL ||
      !room.password.empty() || me->notes.Of<Lobby::HostsWhoKicked>().hosts.contains(player.usersn))
    return;
  // Must come before AwaitPartner: FetchPartner gives up at once on a partner who is not in
  // `invited`.
  room.invited.insert(partner);
  AwaitPartner(room, player.usersn, partner);
}

void HearInvitation(Session& me, const InvitedToRoom& invitation) {
  if (!me.isInhabitant || invitation.by != Couples::PartnerOf(me.server, me.usersn)) return;
  // An invitation from the partner makes up for an earlier kick, so FollowPartner works again.
  me.notes.Of<Lobby::HostsWhoKicked>().hosts.erase(invitation.by);
  Regulars::LeaveRoom(me);
  Room* room = Rooms::Find(me.server, invitation.room);
  // If leaving has not made the inhabitant free, the chain of FetchPartner calls waits for that
  // moment.
  if (room && !Inhabitants::IsFree(me)) AwaitPartner(*room, invitation.by, me.usersn);
}

// If the room is full, the inhabitant stays away until invited again.
void StayAwayIfFull(Session& me, const CS_PacketRoomEnterRes& answer) {
  Session* partner = me.server.FindPlayer(Couples::PartnerOf(me.server, me.usersn));
  if (!partner || answer.res != ERROR_ROOMENTER_OVERFLOW) return;
  // Taking the partner off `invited` also ends a running chain: FetchPartner sees it at its next
  // turn.
  if (Room* room = Rooms::Of(*partner)) room->invited.erase(me.usersn);
}

const Handlers kSweethearts{OnServerStart(MakeFirstCouples),
                            When(AnswerPending),
                            OnInhabitantMessage(ReadLetter),
                            OnInhabitantMessage(HearProposal),
                            OnInhabitantMessage(HearWishToPart),
                            OnInhabitantMessage(StayAwayIfFull),
                            When(HearInvitation)};
const RoomListener kCompany{{.entered = FollowPartner}};

}  // namespace

}  // namespace Server
