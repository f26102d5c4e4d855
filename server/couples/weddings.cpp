/*
 * Runs the gardens in which engaged couples marry, from the rent to the gifts. OpenRoom rents a
 * garden or returns to the open one, seats the opener and calls the partner. Marry turns the
 * engagement into a marriage and notes who is owed a gift, and GiveRewards works that list off.
 * Status, rent and owed gifts are in the couple's kept record and so outlast the room; the Garden
 * note belongs to one opening. Seats and host rights are found through that note, so it must be
 * filled before anyone is seated.
 */
#include "server/couples/weddings.hpp"

#include "client/protocol/messages/couples.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "server/chat/crier.hpp"
#include "server/core/damaged_record.hpp"
#include "server/core/days.hpp"
#include "server/core/every.hpp"
#include "server/core/results.hpp"
#include "server/couples/couples.hpp"
#include "server/couples/gardens_kept.hpp"
#include "server/player/boxes.hpp"
#include "server/player/channels.hpp"
#include "server/player/prices.hpp"
#include "server/rooms/choices.hpp"
#include "server/rooms/kinds.hpp"
#include "server/rooms/lobby.hpp"
#include "server/tasks/deeds.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;
using enum COUPLE_STATUS;
using enum WEDDING_STAFF;

namespace {

constexpr int kHosts = 2;
constexpr int kFirstGarden = 100, kLastGarden = 199;         // `jurisdiction` of the garden scenes
constexpr double kOthersFinish = 3, kLongestCeremony = 240;  // seconds

struct Garden {  // per room
  // `couple` is the key to the kept record and stays 0 in rooms that are not gardens. `opener` is
  // the player who opened this room, not always the first partner.
  int couple = 0, opener = 0;
  int married = 0;  // time of the ceremony; 0: not yet
};

// Only for wedding rooms: elsewhere the note holds couple 0.
Kept::Couple& HostCouple(Room& room) { return Couples::Get(room.server, Weddings::CoupleOf(room)); }

// Makes clients that show the list of weddings reload it.
void SendListUpdate(GameServer& server) {
  for (Session* player : server.Players())
    if (!player->isInhabitant) player->Send<CS_PacketWeddingRoomUpdateRes>();
}

const char* SeatsKey(bool isVip) { return isVip ? "MARRIAGE_ROOM_NUM_VIP" : "MARRIAGE_ROOM_NUM_N"; }

int RentSeconds(GameServer& server, bool isVip) {
  // The catalogue gives hours: a value of 2 becomes 7200 seconds.
  return kHour * server.catalogue.Value(isVip ? "MARRIAGE_ROOM_TIME_VIP" : "MARRIAGE_ROOM_TIME_N");
}

void RentGarden(Session& player, Kept::Couple& couple, const CS_PacketRoomCreateReq& request) {
  auto& server = player.server;
  const bool isVip = request.roomkind == ROOMKIND::ROOMKIND_VIP_WEDDING;
  const int cost = server.catalogue.Value(isVip ? "MARRIAGE_ROOM_COST_VIP" : "MARRIAGE_ROOM_COST_N");
  // A price of 0 means that the client took the garden for paid, which happens when the rent ran
  // out meanwhile. That gets a message of its own instead of a complaint about the price.
  Require(request.price != 0 || !cost, kGardenHasClosed);  // the client showed the garden as paid
  Prices::RequireShown(request.price, cost);
  couple.gardenUntil = Now() + RentSeconds(server, isVip);
  server.catalogue.readings.NoteRead(SeatsKey(isVip));
  Wallet::Pay(player, isVip ? MONEYTYPE::MCASH : MONEYTYPE::GCASH, cost,
              ERROR_COUPLE_MARRIAGEREPLY_NO_ITEMMONEY);
  // Kept with the couple because OpenRoom takes the kind from here when the garden is reopened
  // within the paid time.
  couple.gardenKind = static_cast<int>(request.roomkind);
  Crier::AnnounceWithBanner(server, HENGFU_TYPE::HENGFU_SYSTEM_WEDDINGROOM_START,
                            Players::Base(server, couple.partners[0]).nick,
                            Players::Base(server, couple.partners[1]).nick);
}

int GardenEndTime(GameServer& server, Kept::Couple& couple) {
  // The limit is one full rent for the garden's kind, as RentGarden sets the deadline no further
  // ahead than that.
  LimitDeadline(couple.gardenUntil,
                RentSeconds(server, couple.gardenKind == static_cast<int>(ROOMKIND::ROOMKIND_VIP_WEDDING)));
  return couple.gardenUntil;
}

int StageFor(GameServer& server, ROOMKIND kind) {
  std::vector<int> gardens;
  for (auto& scene : server.Rows<SceneInfo>("scene"))
    if (scene.jurisdiction >= kFirstGarden && scene.jurisdiction <= kLastGarden) gardens.push_back(scene.id);
  if (gardens.empty()) return 0;  // clients then show the harbour
  // The second garden scene is for VIP weddings. With scenes 120 and 130 in this order, VIP gets
  // 130 and the others 120; with 120 alone, both get 120.
  return gardens[kind == ROOMKIND::ROOMKIND_VIP_WEDDING && gardens.size() > 1 ? 1 : 0];
}

// Closes the dancer slots beyond the couple's, and the guests' slots beyond the paid number.
void CloseSpareSlots(Room& room) {
  const bool isVip = room.info.roomkind == ROOMKIND::ROOMKIND_VIP_WEDDING;
  const int guests = room.server.catalogue.Value(SeatsKey(isVip));
  // Slots 0 and 1 belong to the couple. From there to kDancerSlots all are closed, and with 20
  // paid seats the next 20 stay open and the rest are closed.
  for (int slot = kHosts; slot < std::ssize(room.slots); ++slot)
    if (slot < kDancerSlots || slot >= kDancerSlots + guests)
      room.slots[slot]->slotstate = SLOT_STATE::STATE_CLOSE;
}

std::function<void(CS_PacketCoupleCreateRoomRes&)> InvitationTo(Room& room) {
  // The function holds a reference to the room, so it must be used at once, as both callers do,
  // and not be kept for later.
  return [&room](auto& push) {
    push.isopen = true;
    push.channelno = room.place.channel;
    push.roomno = room.Number();
  };
}

// Calls the partner into the garden. Rate-limited: this interrupts, and gardens can be reopened at once.
void CallPartner(Room& room, Session& opener) {
  const int number = Couples::PartnerOf(room.server, opener.usersn);
  if (Session* partner = room.server.FindPlayer(number))
    partner->RunRateLimited("garden", kMinute, [couple = Weddings::CoupleOf(room)](Session& partner) {
      // Looks the room up again by couple: when this runs, the garden may have closed or the
      // partner may already be inside.
      Room* room = Weddings::RoomOf(partner.server, couple);
      if (room && Rooms::Of(partner) != room) partner.Send<CS_PacketCoupleCreateRoomRes>(InvitationTo(*room));
    });
  else if (opener.IsWithinRateLimit("letter from the garden", 1, kHour))
    Couples::SendLetter(room.server, number, opener.usersn, "server_couple_garden");
}

// After reconnecting, repeats the call: to the opener's partner, or in the ceremony to both.
void ResendGardenCall(Session& player, const MissedMessagesRequested&) {
  Room* room = Weddings::RoomOf(player.server, Couples::Of(player.server, player.usersn));
  if (!room || Rooms::Of(player) == room) return;
  const auto& garden = room->notes.Of<Garden>();
  const bool hasLostLine = room->invited.contains(player.usersn);  // or was invited
  // Before the ceremony, the call is repeated to whichever partner did not open the garden.
  // Afterwards it goes to either one, but only if still on the list of invited and within 240
  // seconds of the start.
  const bool isMissed = garden.married ? hasLostLine && Now() < garden.married + kLongestCeremony
                                       : garden.opener != player.usersn;
  if (isMissed) player.Send<CS_PacketCoupleCreateRoomRes>(InvitationTo(*room));
}

std::optional<int> SlotFor(Room& room, int usersn) {
  auto& partners = HostCouple(room).partners;
  // A partner's position in the couple is also the slot, so hosts get the same place each time
  // they return. For others the search ends at kHosts and a watcher's slot is looked for, which
  // may yield none.
  const auto place = std::ranges::find(partners, usersn) - partners.begin();
  return place < kHosts ? static_cast<int>(place) : room.FreeWatcherSlot();
}

Room& JoinRoom(Room& room, Session& player) {
  if (room.place.channel != player.channel) Channels::Enter(player, room.place.channel);
  // Only the channel is changed for the player. A garden on another game server is refused.
  Require(room.place == Place::Of(player), ERROR_ROOMENTER_NOT_RIGHT_LOCATION);
  // A host who is still seated keeps the slot. The result of SlotFor can be used unchecked because
  // OpenRoom comes here only with one of the couple, whose slot is fixed.
  if (room.SlotOf(player.usersn) < 0) Rooms::Seat(room, player, *SlotFor(room, player.usersn));
  return room;
}

std::shared_ptr<PacketWeddingRoomInfo> WeddingInfoOf(Room& room) {
  const auto& garden = room.notes.Of<Garden>();
  auto& opener = Players::Base(room.server, garden.opener);
  auto& partner = Players::Base(room.server, Couples::PartnerOf(room.server, garden.opener));
  auto info = std::make_shared<PacketWeddingRoomInfo>();
  info->channelno = room.place.channel;
  info->roomno = room.Number();
  info->coupleid = garden.couple;
  info->passwd = !room.password.empty();
  info->startsec = static_cast<unsigned>(garden.married);
  // Counts guests only, as the couple sits below kDancerSlots. With 20 open slots and 3 guests the
  // list shows 3 of 20.
  for (int slot = kDancerSlots; slot < std::ssize(room.slots); ++slot) {
    info->curuser += room.PlayerIn(slot) != 0;
    info->maxuser += room.slots[slot]->slotstate != SLOT_STATE::STATE_CLOSE;
  }
  info->creatersn = opener.usersn;
  info->creaternick = opener.nick;
  info->createricon = opener.icon;
  info->createrurl = opener.headurl;
  info->createrurlmd5 = opener.headmd5;
  info->createrlevel = opener.level;
  info->couplesn = partner.usersn;
  info->couplenick = partner.nick;
  info->coupleicon = partner.icon;
  info->coupleurl = partner.headurl;
  info->coupleurlmd5 = partner.headmd5;
  info->couplelevel = partner.level;
  return info;
}

void ListWeddings(Session& player, const CS_PacketWeddingRoomlistReq&, CS_PacketWeddingRoomlistRes& answer) {
  constexpr std::size_t kMost = 100;
  // Stops adding at kMost weddings. A damaged record leaves out its own wedding, and the rest of
  // the list still goes out.
  for (Room* room : Rooms::All(player.server))
    if (Weddings::IsWeddingRoom(*room) && room->place.gameServer == player.gameServer &&
        answer.roominfo.size() < kMost && Lobby::IsVisible(*room, player.usersn))
      SkipIfDamaged(player.server, [&] { answer.roominfo.push_back(WeddingInfoOf(*room)); });
}

// Hosts assign roles to guests; guests may take or drop one themselves.
void AssignRole(Room& room, Session& player, const CS_PacketRoomWeddingStaffReq& request) {
  constexpr int kTimes = 10, kSeconds = 10;
  const int slot = room.SlotOf(request.usersn);
  const bool may = request.usersn == player.usersn || Weddings::IsHost(room, player.usersn);
  // Must come before `slot` is used as an index below.
  Require(slot >= 0, ERROR_HONGBAO_NOT_INROOM);
  // Slots below kDancerSlots are the couple's, so a host can never hold a role.
  Require(Weddings::IsWeddingRoom(room) && may && slot >= kDancerSlots, ERROR_OPERATE_FAILED);
  Require(request.staff >= STAFF_NONE && request.staff <= STAFF_BRIDESMAID2, ERROR_OPERATE_FAILED);
  // STAFF_NONE never counts as taken, so a role can always be dropped. The guest's own slot is
  // left out, so asking again for the same role is no conflict.
  const bool isTaken = request.staff != STAFF_NONE && std::ranges::any_of(room.slots, [&](auto& each) {
                         return each->baseinfo && each != room.slots[slot] && each->staff == request.staff;
                       });
  Require(!isTaken, ERROR_WEDDING_STAFF_FULL);
  Require(player.IsWithinRateLimit("wedding staff", kTimes, kSeconds), ERROR_SOCIAL_OPERATE_REPEAT);
  // Replaces the former role, so a guest has one at most.
  room.slots[slot]->staff = request.staff;
  room.Tell<CS_PacketRoomWeddingStaffRes>([&](auto& push) {
    push.usersn = request.usersn;
    push.staff = request.staff;
  });
}

// Gives a player the wedding rewards that are still due.
void GiveRewards(GameServer& server, int couple, int usersn) {
  auto& waiting = Couples::Get(server, couple).unthanked;
  // A copy, because the loop erases from the kept list while it runs.
  const auto parts = waiting;
  for (auto& part : parts) {
    if (part->usersn != usersn) continue;
    // Only the couple is listed without a role. A partner who has married in a garden before gets
    // the same box as the helpers.
    const bool isNewlywed = part->staff == STAFF_NONE && !part->isRemarried;
    const int box = server.catalogue.Value(isNewlywed ? "WEDDING_GIFT_COUPLE" : "WEDDING_GIFT_OTHERS");
    Boxes::Reward(server, part->usersn, box);
    if (part->staff != STAFF_NONE) Deeds::Count(server, part->usersn, Deed::HelpAtWedding);
    Tell<CS_PacketRoomWeddingStaffRewardRes>(server, part->usersn,
                                             [&](auto& push) { push.rewardid = {box}; });
    // Removing the entry is what keeps a gift from being given twice: several timers and requests
    // lead here, and later ones find nothing left.
    std::erase(waiting, part);
  }
}

void GiveRewardsLater(GameServer& server, int couple, double seconds) {
  // The list is read when the time is up, so whoever was rewarded meanwhile is left out. Each
  // player gets a separate job, which also keeps GiveRewards from erasing entries during this
  // loop.
  server.After(seconds, [&server, couple] {
    for (auto& part : Couples::Get(server, couple).unthanked)
      server.After(0, [&server, couple, usersn = part->usersn] { GiveRewards(server, couple, usersn); });
  });
}

// Gives rewards that a shutdown prevented, a minute after the start, so that returned players see them.
void GiveMissedRewards(GameServer& server) {
  ForEachRecord<Kept::Couple>(server, [](GameServer& server, int couple) {
    if (!Couples::Get(server, couple).unthanked.empty()) GiveRewardsLater(server, couple, kMinute);
  });
}

// Rewards the host who has seen the end, and the others soon after.
void RequestRewards(Session& player, const CS_PacketRoomWeddingStaffRewardReq&) {
  const int couple = Couples::Of(player.server, player.usersn);
  if (!couple) return;
  // Before the ceremony the list is empty, so a request that comes too early gives nothing.
  GiveRewards(player.server, couple, player.usersn);
  GiveRewardsLater(player.server, couple, kOthersFinish);
}

void Marry(Room& room, Session& player, const CS_PacketCoupleStartWeddingReq&) {
  auto& server = room.server;
  // Must come first: it makes sure that this is a wedding room, which HostCouple needs.
  Require(Weddings::IsHost(room, player.usersn), ERROR_START_WEDDING_NOT_STATUS);
  auto& couple = HostCouple(room);
  // Also makes the ceremony happen once: the status changes below, so a second request is refused
  // here.
  Require(couple.status == COUPLE_STATUS_WEDDING, ERROR_START_WEDDING_NOT_STATUS);
  Require(room.sessions[0] && room.sessions[1], ERROR_START_WEDDING_NOT_INROOM);
  couple.status = COUPLE_STATUS_MARRIAGE;
  for (auto& slot : room.slots) {
    // Gifts are owed to the two hosts and to guests with a role; guests who only watch are passed
    // over.
    if (!slot->baseinfo || (slot->staff == STAFF_NONE && !Weddings::IsHost(room, slot->baseinfo->usersn)))
      continue;
    auto& part = *couple.unthanked.emplace_back(std::make_shared<Kept::WeddingParticipant>());
    part.usersn = slot->baseinfo->usersn;
    part.staff = slot->staff;
    // Must be read before the loop below adds this garden, or both partners would count as married
    // before.
    part.isRemarried = !server.store.Get<Kept::Gardens>(part.usersn).kinds.empty();
  }
  for (int partner : couple.partners)  // both may use the garden as a stage now
    if (auto& kinds = server.store.Get<Kept::Gardens>(partner).kinds;
        !std::ranges::count(kinds, couple.gardenKind))
      kinds.push_back(couple.gardenKind);
  auto& garden = room.notes.Of<Garden>();
  Couples::Publish(server, garden.couple);
  // CloseWhenOver keeps the room open for kLongestCeremony from this time, and ResendGardenCall
  // goes by it too.
  garden.married = Now();
  room.Tell<CS_PacketCoupleStartWeddingRes>();
  GiveRewardsLater(server, garden.couple, kLongestCeremony);  // in case neither host sees the end
  SendListUpdate(server);
}

// Closes the room after the paid time, but not during the ceremony.
void CloseWhenOver(Room& room) {
  const auto& garden = room.notes.Of<Garden>();
  // If the ceremony starts 60 seconds before the rent ends, the room closes 180 seconds after that
  // end. Without a ceremony `married` is 0, and the rent alone decides.
  const int until = std::max(GardenEndTime(room.server, HostCouple(room)),
                             garden.married + static_cast<int>(kLongestCeremony));
  // Works the end out anew each time it wakes, so a ceremony begun in the meantime still gets its
  // time.
  if (Now() < until)
    room.After(until - Now(), CloseWhenOver);
  else
    Weddings::Close(room.server, garden.couple);
}

// Opens an engaged couple's room, or joins it if already open.
Room& OpenRoom(Session& player, const CS_PacketRoomCreateReq& request) {
  auto& server = player.server;
  auto& couple = Couples::RequireCouple(player, ERROR_START_WEDDING_NOT_STATUS);
  const int number = Couples::Of(server, player.usersn);
  // Comes before the check of the status, so partners who have just married can return to their
  // open garden. It also keeps a couple from having two gardens.
  if (Room* open = Weddings::RoomOf(server, number)) return JoinRoom(*open, player);
  Require(couple.status == COUPLE_STATUS_WEDDING, ERROR_START_WEDDING_NOT_STATUS);
  PacketRoomInfo settings;
  settings.roomname = request.roomname;
  if (Trim(settings.roomname).empty())
    settings.roomname =
        server.catalogue.Text("server_wedding_room", Players::Base(server, couple.partners[0]).nick,
                              Players::Base(server, couple.partners[1]).nick);
  else
    Require(Choices::IsValidRoomName(request.roomname), kTextNotAllowed);
  Require(Choices::IsValidRoomPassword(request.passwd), kTextNotAllowed);
  // Pays only when no paid time is left, and after name and password are checked, so a refused
  // text costs nothing.
  if (GardenEndTime(server, couple) <= Now()) RentGarden(player, couple, request);
  // From the record, not from the request: within the paid time the garden stays of the kind that
  // was rented.
  settings.roomkind = static_cast<ROOMKIND>(couple.gardenKind);
  settings.stageid = StageFor(server, settings.roomkind);

  Room& room = Rooms::Open(server, Place::Of(player), settings);
  // Must come before seating, because SlotFor finds the couple through this note; without it the
  // opener would not be known as a host.
  room.notes.Of<Garden>() = {.couple = number, .opener = player.usersn};
  CloseSpareSlots(room);
  Rooms::SetPassword(room, request.passwd);
  Rooms::Seat(room, player, *SlotFor(room, player.usersn));
  room.After(0, CloseWhenOver);  // after seating: the time may already be over
  CallPartner(room, player);
  SendListUpdate(server);
  return room;
}

// While true, inhabitants stay for players who reconnect.
bool IsCeremonyOn(Room& room) { return !HostCouple(room).unthanked.empty(); }

int SecondsLeft(Room& room) { return std::max(GardenEndTime(room.server, HostCouple(room)) - Now(), 0); }

void ForbidMoving(Room& room, int) {
  // The slot carries a meaning here: the first two make the hosts, and roles are tied to the
  // guests' slots. The listener hears of other rooms too, hence the check.
  if (Weddings::IsWeddingRoom(room)) throw Refusal(ERROR_OPERATE_FAILED);
}

void ReportClosing(Room& room) {
  if (!Weddings::IsWeddingRoom(room)) return;
  // Sent with its fields left as they are, without the `isopen` that InvitationTo sets, so the
  // partners' clients learn that the garden is no longer open.
  for (int partner : HostCouple(room).partners) Tell<CS_PacketCoupleCreateRoomRes>(room.server, partner);
  SendListUpdate(room.server);
}

const Handlers kWeddings{Answer(ListWeddings),
                         When(ResendGardenCall),
                         InRoom<CS_PacketRoomWeddingStaffRes>(AssignRole),
                         InRoom<CS_PacketCoupleStartWeddingRes>(Marry),
                         On<CS_PacketRoomWeddingStaffRewardReq>(RequestRewards),
                         OnServerStart(GiveMissedRewards)};
const RoomKind kGardenRules{{ROOMKIND::ROOMKIND_WEDDING, ROOMKIND::ROOMKIND_VIP_WEDDING},
                            {.open = OpenRoom,
                             .slots = kBigRoom,
                             .slotFor = SlotFor,
                             .hasRounds = false,
                             .isArranged = true,
                             .keepsCompany = IsCeremonyOn,
                             .isHost = Weddings::IsHost,
                             .secondsLeft = SecondsLeft}};
const RoomListener kGardens{{.moves = ForbidMoving, .closes = ReportClosing}};

}  // namespace

bool Weddings::IsWeddingRoom(const Room& room) {
  return room.info.roomkind == ROOMKIND::ROOMKIND_WEDDING ||
         room.info.roomkind == ROOMKIND::ROOMKIND_VIP_WEDDING;
}

// Gives 0 for a room that is not a garden, as its note is then a fresh one.
int Weddings::CoupleOf(Room& room) { return room.notes.Of<Garden>().couple; }

// One result is enough, since OpenRoom joins an open garden instead of opening a second. Null if
// the couple has none open.
Room* Weddings::RoomOf(GameServer& server, int couple) {
  for (Room* room : Rooms::All(server))
    if (IsWeddingRoom(*room) && CoupleOf(*room) == couple) return room;
  return nullptr;
}

bool Weddings::IsHost(Room& room, int usersn) {
  // The kind is checked first, so that other rooms do not look up couple 0.
  return IsWeddingRoom(room) && std::ranges::count(HostCouple(room).partners, usersn);
}

void Weddings::Close(GameServer& server, int couple) {
  // Gives the owed gifts before the room goes, even if no garden is open. Loops over a copy, as
  // GiveRewards erases from the list.
  for (auto& part : std::vector(Couples::Get(server, couple).unthanked))
    GiveRewards(server, couple, part->usersn);
  Room* open = Weddings::RoomOf(server, couple);
  if (!open) return;
  const int number = open->Number();
  // Goes from the last slot down, so guests leave before the hosts. The room is found anew by
  // number for each slot, because a kick may bring it to an end and a kept pointer would then be
  // stale.
  for (int slot = static_cast<int>(open->slots.size()); slot-- > 0;)
    if (Room* room = Rooms::Find(server, number); room && room->PlayerIn(slot)) Rooms::Kick(*room, slot);
}

}  // namespace Server
