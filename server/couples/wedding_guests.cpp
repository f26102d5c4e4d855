// Inhabitants at weddings: the partner comes when the garden opens, others come to watch and help, and now
// and then two of them marry there themselves.
#include "client/protocol/messages/couples.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "server/core/every.hpp"
#include "server/couples/couples.hpp"
#include "server/couples/weddings.hpp"
#include "server/player/relations.hpp"
#include "server/town/inhabitants.hpp"

namespace Server {

using namespace Qm;
using enum WEDDING_STAFF;

namespace {

constexpr int kMostCalled = 6, kMostHelpers = 3;  // inhabitants invited; roles taken before they stop helping
constexpr double kCallsEvery = 5, kLooksAround = 4, kOnTheWay = 2;  // seconds

struct GuestsState {  // per room
  bool hasBegun = false;
  // Counts guests called, not guests who came, and never goes down: a garden that six were called
  // to calls no more, even if some stay away.
  int guests = 0;
  std::map<int, WEDDING_STAFF> helpers;  // volunteers, and their roles
};

// Invites as players do; free inhabitants accept (regulars.cpp).
void Invite(Room& room, Session& me) {
  // CallGuest passes over everyone in `invited`, so nobody is called twice.
  room.invited.insert(me.usersn);
  me.Send<CS_PacketInviteRes>([&](auto& push) {
    push.channelno = room.place.channel;
    push.roominfo = Rooms::Info(room);
  });
}

// Invites the partner, or fetches a partner who is busy.
void FetchPartner(Room& room, Session& partner) {
  if (Inhabitants::IsFree(partner)) return Invite(room, partner);
  room.invited.insert(partner.usersn);  // keeps the partner here
  // The request to enter names only the room's number, so the partner must be on the same game
  // server and channel before it is sent.
  partner.gameServer = room.place.gameServer;
  partner.channel = room.place.channel;
  partner.Ask<CS_PacketRoomEtnerReq>(kOnTheWay, [&](auto& request) { request.roomno = room.Number(); });
}

// Runs again with each CallGuests, so a partner who leaves or did not arrive is called anew.
// Partners who are players are not called here.
void CallMissingPartner(Room& room, Session& host) {
  Session* partner = room.server.FindPlayer(Couples::PartnerOf(room.server, host.usersn));
  if (partner && partner->isInhabitant && room.SlotOf(partner->usersn) < 0) FetchPartner(room, *partner);
}

void CallGuest(Room& room, int& called) {
  auto mayCome = [&](Session& me) {
    return !room.invited.contains(me.usersn) &&
           !Relations::HasBlocked(room.server, room.info.mastersn, me.usersn);
  };
  for (Session* me : Inhabitants::Reserve(room.server, 1, mayCome)) {
    // Reserve is used only to pick someone. The inhabitant must be free again before Invite, since
    // only free ones accept.
    Inhabitants::Release(*me);
    Invite(room, *me);
    ++called;
  }
}

// Roles of one kind can stand in for each other in IsRoleWanted. The master of ceremonies has no
// second.
std::vector<WEDDING_STAFF> SimilarRoles(WEDDING_STAFF part) {
  if (part == STAFF_MC) return {part};
  if (part == STAFF_BESTMAN || part == STAFF_BESTMAN2) return {STAFF_BESTMAN, STAFF_BESTMAN2};
  return {STAFF_BRIDESMAID, STAFF_BRIDESMAID2};
}

// True if a player watches and no other role of this kind is free.
bool IsRoleWanted(Room& room, WEDDING_STAFF part) {
  auto parts = SimilarRoles(part);
  // What is left are the other roles of this kind, and each one found on a guest is struck off.
  // For STAFF_BESTMAN only STAFF_BESTMAN2 remains, so the role is wanted once that one is taken
  // and a player watches. For STAFF_MC nothing remains, so a watching player is enough.
  std::erase(parts, part);
  bool hasWatcher = false;
  for (int slot = 0; slot < std::ssize(room.slots); ++slot) {
    const int usersn = room.PlayerIn(slot);
    // Hosts have no role either and would otherwise pass for watchers.
    if (!usersn || Weddings::IsHost(room, usersn)) continue;
    std::erase(parts, room.slots[slot]->staff);
    hasWatcher |=
        room.slots[slot]->staff == STAFF_NONE && room.sessions[slot] && !room.sessions[slot]->isInhabitant;
  }
  return hasWatcher && parts.empty();
}

void TakeRole(Session& me, WEDDING_STAFF part) {
  // Goes the same way as a player's request, so the role can still be refused, for example because
  // someone was faster.
  me.Ask<CS_PacketRoomWeddingStaffReq>(0, [&](auto& request) {
    request.usersn = me.usersn;
    request.staff = part;
  });
}

// Inhabitants who help leave their roles to players, unless the couple chose them.
void LeaveRolesToPlayers(Room& room) {
  // Once the ceremony has begun the status is no longer WEDDING, and everyone keeps their role.
  if (Couples::Get(room.server, Weddings::CoupleOf(room)).status != COUPLE_STATUS::COUPLE_STATUS_WEDDING)
    return;
  // The test also acts: it returns true for helpers to forget, and has those whose role is wanted
  // drop it first.
  std::erase_if(room.notes.Of<GuestsState>().helpers, [&](auto& each) {
    auto [usersn, part] = each;
    const int slot = room.SlotOf(usersn);
    // A helper who left, did not get the role or was given another one is forgotten. So a role
    // that the couple assigned instead is never given up here.
    if (slot < 0 || room.slots[slot]->staff != part) return true;
    if (!IsRoleWanted(room, part)) return false;
    TakeRole(*room.sessions[slot], STAFF_NONE);
    return true;
  });
}

// Calls nobody while no host is present, and only the partner into a locked garden.
void CallGuests(Room& room) {
  // Either of the two places for hosts will do, whichever has a connected player.
  Session* host = room.sessions[0] ? room.sessions[0] : room.sessions[1];
  auto& calls = room.notes.Of<GuestsState>();
  if (host) {
    CallMissingPartner(room, *host);
    if (room.password.empty() && calls.guests < kMostCalled) CallGuest(room, calls.guests);
  }
  LeaveRolesToPlayers(room);
}

void OfferHelp(Session& me) {
  // Some seconds have passed since the arrival, so the inhabitant may be elsewhere by now.
  Room* room = Rooms::Of(me);
  if (!room || !Weddings::IsWeddingRoom(*room)) return;
  // Counts roles held by anyone, players included, so inhabitants stop helping when three are
  // filled.
  std::set<WEDDING_STAFF> taken;
  for (auto& slot : room->slots)
    if (slot->baseinfo && slot->staff != STAFF_NONE) taken.insert(slot->staff);
  if (std::ssize(taken) >= kMostHelpers) return;
  const bool isGirl = Players::Base(me.server, me.usersn).gender == GENDER::GENDER_FEMALE;
  // Takes the first role that is free and not wanted by a player: the first of the own kind, then
  // STAFF_MC, then the second of the own kind. While a player watches, STAFF_MC is always wanted
  // and so passed over.
  for (auto part :
       {isGirl ? STAFF_BRIDESMAID : STAFF_BESTMAN, STAFF_MC, isGirl ? STAFF_BRIDESMAID2 : STAFF_BESTMAN2})
    if (!taken.contains(part) && !IsRoleWanted(*room, part)) {
      // Marks the role as taken by choice; LeaveRolesToPlayers gives up only roles noted here.
      room->notes.Of<GuestsState>().helpers[me.usersn] = part;
      return TakeRole(me, part);
    }
}

void HandleArrival(Room& room, Session& player) {
  if (!Weddings::IsWeddingRoom(room)) return;
  // Only the first arrival starts the calls. Without this, each guest would add another repeating
  // round.
  if (!std::exchange(room.notes.Of<GuestsState>().hasBegun, true)) {
    room.After(kOnTheWay, CallGuests);
    room.Every([](Room&) { return kCallsEvery; }, CallGuests);
  }
  if (player.isInhabitant && !Weddings::IsHost(room, player.usersn)) player.After(kLooksAround, OfferHelp);
}

const RoomListener kArrivals{{.entered = HandleArrival}};

// The inhabitants' own wedding, held repeatedly.

constexpr const char *kGroom = "Brunko", *kBride = "Nadiri";
constexpr double kFirstAfter = 240, kEvery = 900;                        // seconds
// Counted from the opening of the garden: the ceremony starts at 120 seconds, the rewards are
// asked for at 197, and the groom leaves at 300. All of this fits into the 600 seconds for which
// the garden is theirs.
constexpr double kGuestsGather = 120, kCeremony = 77, kPartyEnds = 300;  // seconds
constexpr int kGardenIsTheirs = 600, kRing = 28003;

Kept::Couple& EngageCouple(GameServer& server, int groom, int bride) {
  int number = Couples::Of(server, groom);
  // Joined only the first time; later weddings use the same couple again.
  if (!number) number = Couples::Join(server, groom, bride, server.catalogue.Text("server_town_couple"));
  auto& couple = Couples::Get(server, number);
  // The last wedding left the couple married, and Marry accepts only this status, so it is set
  // back each time.
  couple.status = COUPLE_STATUS::COUPLE_STATUS_WEDDING;
  couple.rings = {couple.ring = kRing};
  couple.gardenKind = static_cast<int>(ROOMKIND::ROOMKIND_WEDDING);
  // A garden that is already paid for makes OpenRoom skip the rent.
  couple.gardenUntil = Now() + kGardenIsTheirs;
  Couples::Publish(server, number);
  return couple;
}

void GoHome(Session& me) {
  me.Ask<CS_PacketRoomLeaveReq>(0);
  // Released a little later, so that the request to leave is dealt with first. This ends the
  // reservation made in HoldWedding.
  me.After(kOnTheWay, Inhabitants::Release);
}

// Holds the wedding in a player's channel, so that players can come.
void HoldWedding(GameServer& server) {
  auto players = server.Players();
  auto person =
      std::ranges::find_if(players, [](Session* one) { return !one->isInhabitant && one->channel; });
  Session &groom = Inhabitants::Named(server, kGroom), &bride = Inhabitants::Named(server, kBride);
  const int couple = Couples::Of(server, groom.usersn);
  // Equal numbers mean that the two are a couple or that both are single. If either has found
  // someone else, the numbers differ and there is no wedding.
  const bool areFree =
      Inhabitants::IsFree(groom) && Inhabitants::IsFree(bride) && couple == Couples::Of(server, bride.usersn);
  // Without a player in a channel, or with one of the two busy, this round is skipped; the next
  // try comes after kEvery.
  if (person == players.end() || !areFree) return;
  EngageCouple(server, groom.usersn, bride.usersn);
  // Only the groom is reserved and moved. When he is seated, HandleArrival starts the calls that
  // bring the bride and the guests.
  Inhabitants::Reserve(groom);
  groom.gameServer = (*person)->gameServer;
  groom.channel = (*person)->channel;
  groom.Ask<CS_PacketRoomCreateReq>(0, [](auto& request) { request.roomkind = ROOMKIND::ROOMKIND_WEDDING; });
  groom.Ask<CS_PacketCoupleStartWeddingReq>(kGuestsGather);
  groom.Ask<CS_PacketRoomWeddingStaffRewardReq>(kGuestsGather + kCeremony);
  groom.After(kPartyEnds, GoHome);
}

const Handlers kTownWeddings{OnServerStart([](GameServer& server) {
  server.After(kFirstAfter, [&server] { Every(server, kEvery, HoldWedding); });
})};

}  // namespace

}  // namespace Server
