// Shared rides: a player whose mount has seats takes passengers, by invitation or on request.
#include "server/player/channels.hpp"
#include "server/player/relations.hpp"
#include "server/rooms/social/movement.hpp"
#include "server/rooms/social/rides_kept.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;
using InRooms::SlotOf;

namespace {

constexpr double kOfferHolds = 60;  // seconds

// A new offer to the same passenger replaces the end time of the old one. Expired entries may
// stay; IsInvited ignores them.
struct Offers {                                 // per room
  std::map<std::pair<int, int>, double> until;  // by driver and passenger
};

// An offer also loses its effect when the driver blocks the passenger after making it.
bool IsInvited(Room& room, int driversn, int walkersn) {
  const auto& offers = room.notes.Of<Offers>().until;
  const auto offer = offers.find({driversn, walkersn});
  return offer != offers.end() && offer->second >= Time::Real() &&
         !Relations::HasBlocked(room.server, driversn, walkersn);
}

// Returns the number of passenger seats; none without a mount.
std::optional<int> PassengerSeats(GameServer& server, const PacketSlotUserInfo& driver) {
  // The item's value counts the driver too: a value of 3 gives two passenger seats, and 0 or 1
  // gives none. UpdateRide needs the difference between a mount without seats and no mount at all.
  for (auto& worn : driver.iteminfo)
    if (const auto item = server.catalogue.Item(worn->itemcode);
        worn->inuse && item && item->subType == static_cast<int>(SMALLTYPE::SMALLTYPE_HIDEPET))
      return std::max(item->value - 1, 0);
  return std::nullopt;
}

// Error codes: each of the three ways onto a ride has its own.
struct ErrorCodes {
  ret_error_code gone, full, busy;
};

// Returns ERROR_NONE if the passenger can get on now. It does not look at invitations, blocks or
// wishes; callers check those.
ret_error_code FindObstacle(Room& room, int driversn, int walkersn, ErrorCodes reasons) {
  // Must come first, since SlotOf throws for a player without a slot.
  if (driversn == walkersn || !room.IsDancer(driversn) || !room.IsDancer(walkersn)) return reasons.gone;
  auto &driver = SlotOf(room, driversn), &walker = SlotOf(room, walkersn);
  // The driver may already have passengers but must not be one. The walker must be neither driver
  // nor passenger, so rides never form chains.
  if (!room.IsWaiting() || driver.driversn || InRooms::SharesARide(walker) ||
      driver.pos != SOCIAL_ROOM_POS::POS_NONE || walker.pos != SOCIAL_ROOM_POS::POS_NONE ||
      InRooms::IsInteracting(room, driversn) || InRooms::IsInteracting(room, walkersn))
    return reasons.busy;
  // Without a mount there are 0 seats, which is reported as full. With two seats, one passenger
  // leaves room for another and two do not.
  return std::ssize(driver.passengersn) < PassengerSeats(room.server, driver).value_or(0) ? ERROR_NONE
                                                                                          : reasons.full;
}

void TellRideChange(Room& room, int driversn, int walkersn, bool isOn) {
  room.Tell<CS_PacketHideUpdateRes>([&](auto& push) {
    push.driversn = driversn;
    push.walkersn = {walkersn};
    push.on_off = isOn;
  });
}

// Refuses older offers: the client shows only the latest one, and a passenger can accept only one.
void RefuseOthers(Room& room, int walkersn, double before) {
  // Offers hold equally long, so one that ends earlier was made earlier. Of offers made at seconds
  // 100 and 130, which end at 160 and 190, answering the second refuses the first.
  auto& offers = room.notes.Of<Offers>().until;
  // Loops over a copy, because entries are erased on the way.
  for (auto& [who, until] : std::map(offers)) {
    const auto [driversn, invited] = who;
    if (invited != walkersn || until >= before) continue;
    // Has to be looked up before the entry is erased, as IsInvited reads it. Expired offers, and
    // those of drivers who have left, are dropped without a message.
    Session* driver = IsInvited(room, driversn, walkersn) && room.SlotOf(driversn) >= 0
                          ? room.sessions[room.SlotOf(driversn)]
                          : nullptr;
    offers.erase(who);
    if (!driver) continue;
    driver->Send<CS_PacketInviteHideResponsRes>([&](auto& answer) {
      answer.driversn = driversn;
      answer.walkersn = walkersn;
      answer.respnick = SlotOf(room, walkersn).baseinfo->nick;
    });
  }
}

// Relies on FindObstacle having just found nothing in the way. The driver's list and the
// passenger's driversn describe the same ride and must change together.
void GetOn(Room& room, int driversn, int walkersn) {
  // Erased first, so that RefuseOthers does not send a refusal to the very driver whose ride this
  // is.
  room.notes.Of<Offers>().until.erase({driversn, walkersn});
  SlotOf(room, driversn).passengersn.push_back(walkersn);
  SlotOf(room, walkersn).driversn = driversn;
  SlotOf(room, walkersn).action = 0;
  TellRideChange(room, driversn, walkersn, true);
  // Infinity covers the remaining offers, whatever their age.
  RefuseOthers(room, walkersn, std::numeric_limits<double>::infinity());
}

// Puts a passenger beside the ride, since the passenger's client may be offline and not report it.
void PlaceBesideRide(PacketSlotUserInfo& walker, const PacketSlotUserInfo& driver) {
  constexpr float kAside = 0.62f, kBehind = 0.28f;   // beside the second seat
  if (driver.posx == 0 && driver.posz == 0) return;  // not moved yet: position unknown here
  // A driver who has not turned yet counts as facing north; normalizing a zero vector would give
  // no usable direction.
  const Vector2 way(driver.dirx, driver.dirz),
      ahead = way == Vector2(0) ? Vector2(0, 1) : glm::normalize(way);
  // For a driver at (3, 5) facing (0, 1), the passenger lands at (3 + 0.62, 5 - 0.28) = (3.62,
  // 4.72), to one side and slightly back.
  walker.posx = driver.posx + ahead.y * kAside - ahead.x * kBehind;
  walker.posz = driver.posz - ahead.x * kAside - ahead.y * kBehind;
  walker.posy = driver.posy, walker.dirx = driver.dirx, walker.dirz = driver.dirz;
}

// Takes a passenger off a ride. Either player may have left the room.
void GetOff(Room& room, int driversn, int walkersn) {
  const bool hasDriver = room.SlotOf(driversn) >= 0;
  // Erasing a number that is not in the list does nothing.
  if (hasDriver) std::erase(SlotOf(room, driversn).passengersn, walkersn);
  if (room.SlotOf(walkersn) >= 0) {
    auto& walker = SlotOf(room, walkersn);
    walker.driversn = 0;
    if (hasDriver) PlaceBesideRide(walker, SlotOf(room, driversn));
  }
  // Sent even if one of the two has left, so that the remaining clients separate them.
  TellRideChange(room, driversn, walkersn, false);
}

// Ends the player's rides, as driver or as passenger.
void EndRides(Room& room, int usersn) {
  // Searches the slots of the others, because the player's own slot may no longer be theirs when
  // this runs after they left. One pass finds both roles.
  for (int slot = 0; slot < std::ssize(room.slots); ++slot) {
    const int other = room.PlayerIn(slot);
    if (room.slots[slot]->driversn == usersn) GetOff(room, usersn, other);
    if (std::ranges::count(room.slots[slot]->passengersn, usersn)) GetOff(room, other, usersn);
  }
}

void Invite(Room& room, Session& player, const CS_PacketInviteHidemeReq& request) {
  // Also guarantees that the guest has a slot, which the next lookup of the session needs.
  const auto obstacle =
      FindObstacle(room, player.usersn, request.walkersn,
                   {ERROR_INVITE_HIDEME_OFFLINE, ERROR_INVITE_HIDE_RES_FULL, ERROR_INVITE_HIDEME_NOTAVAIL});
  Require(obstacle == ERROR_NONE, obstacle);
  Session* guest = room.sessions[room.SlotOf(request.walkersn)];
  // A player can hold a slot without a session, for instance while disconnected, and could not see
  // the offer.
  Require(guest, ERROR_INVITE_HIDEME_OFFLINE);
  Require(!guest->My<Kept::RideWishes>().refusesOffers, ERROR_INVITE_HIDEME_REJECT);
  Require(!Relations::HasBlocked(room.server, guest->usersn, player.usersn), ERROR_INVITE_HIDEME_REJECT);
  // Checked last, so that offers refused for other reasons do not use up the limit.
  Require(player.IsWithinRateLimit("offer a ride", 3, 10) &&
              Relations::MayInterrupt(room.server, guest->usersn, player.usersn, "rides"),
          ERROR_ROOM_ACTION_CD);
  room.notes.Of<Offers>().until[{player.usersn, guest->usersn}] = Time::Real() + kOfferHolds;
  guest->Send<CS_PacketInviteHidemeRes>([&](auto& push) {
    push.driversn = player.usersn;
    push.walkersn = guest->usersn;
    push.inviternick = SlotOf(room, player.usersn).baseinfo->nick;
  });
}

// The player gets an answer in each case. The driver hears of it only if the offer still held and,
// for an acceptance, nothing stood in the way.
void AnswerRideInvitation(Room& room, Session& player, const CS_PacketInviteHideResponsReq& request) {
  auto answer = Message::New<CS_PacketInviteHideResponsRes>();
  answer->driversn = request.driversn;
  answer->walkersn = player.usersn;
  answer->agree = request.agree;
  answer->respnick = SlotOf(room, player.usersn).baseinfo->nick;
  // Must be read before the next line removes the offer. Removing it whatever the answer means
  // that it can be used only once.
  const bool wasInvited = IsInvited(room, request.driversn, player.usersn);
  const auto offer = room.notes.Of<Offers>().until.extract({request.driversn, player.usersn});
  // The end time may be read only if an offer was found, which wasInvited ensures. Newer offers
  // stay open, even when this one is declined.
  if (wasInvited) RefuseOthers(room, player.usersn, offer.mapped());
  if (request.agree)
    answer->res = !wasInvited ? ERROR_INVITE_HIDE_RES_OFFLINE
                              : FindObstacle(room, request.driversn, player.usersn,
                                             {ERROR_INVITE_HIDE_RES_OFFLINE, ERROR_INVITE_HIDE_RES_FULL,
                                              ERROR_INVITE_HIDE_RES_NOT_AVAIL});
  player.Send(*answer);
  if (!wasInvited || answer->res != ERROR_NONE || room.SlotOf(request.driversn) < 0) return;
  // The ride starts even if the driver has no session at the moment; only the message is left out.
  if (Session* driver = room.sessions[room.SlotOf(request.driversn)]) driver->Send(*answer);
  if (request.agree) GetOn(room, request.driversn, player.usersn);
}

// The driver is not asked: the player gets on at once, unless the driver takes only invited
// passengers and no offer is open.
void AskToRide(Room& room, Session& player, const CS_PacketHideAppReq& request) {
  const auto obstacle = FindObstacle(room, request.driversn, player.usersn,
                                     {ERROR_HIDE_APP_OFFLINE, ERROR_HIDE_APP_FULL, ERROR_HIDE_APP_NOT_AVAIL});
  Require(obstacle == ERROR_NONE, obstacle);
  Session* driver = room.sessions[room.SlotOf(request.driversn)];
  Require(driver, ERROR_HIDE_APP_OFFLINE);
  Require(
      !driver->My<Kept::RideWishes>().takesOnlyInvited || IsInvited(room, request.driversn, player.usersn),
      ERROR_HIDE_APP_REJECT);
  Require(!Relations::HasBlocked(room.server, driver->usersn, player.usersn), ERROR_HIDE_APP_REJECT);
  Require(player.IsWithinRateLimit("ask for a ride", 3, 10), ERROR_ROOM_ACTION_CD);
  // Also uses up an open offer from this driver and refuses the other ones.
  GetOn(room, request.driversn, player.usersn);
  player.Send<CS_PacketHideAppRes>(
      [&](auto& answer) { answer.driversn = request.driversn, answer.walkersn = player.usersn; });
}

void HopOff(Room& room, Session& player, const CS_PacketHideOffReq&) {
  // Without a ride nothing changes, but the request is still confirmed, so a repeated one does no
  // harm.
  if (const int driver = SlotOf(room, player.usersn).driversn) GetOff(room, driver, player.usersn);
  player.Send<CS_PacketHideOffRes>();
}

void KickPassenger(Room& room, Session& player, const CS_PacketHideKickReq& request) {
  auto& driver = SlotOf(room, player.usersn);
  auto answer = Message::New<CS_PacketHideKickRes>();
  answer->driversn = player.usersn;
  answer->drivernick = driver.baseinfo->nick;
  answer->walkersn = request.usersn;
  // Only the player's own passengers can be removed. They are sure to have a slot, since EndRides
  // takes them off the list when they leave the room.
  if (std::ranges::count(driver.passengersn, request.usersn)) {
    GetOff(room, player.usersn, request.usersn);
    // A passenger without a session is taken off too, but gets no message.
    if (Session* passenger = room.sessions[room.SlotOf(request.usersn)]) passenger->Send(*answer);
  } else {
    answer->res = ERROR_HIDE_KICK_NOTEXIST;
  }
  player.Send(*answer);
}

void SetRideSettings(Session& player, const CS_PacketHideInviteSettingReq& request,
                     CS_PacketHideInviteSettingRes& answer) {
  auto& wishes = player.My<Kept::RideWishes>();
  // Stored the other way round from the message: accepting offers means not refusing them.
  // ResendRideSettings turns it back.
  wishes.refusesOffers = !request.accept_invite_hide;
  wishes.takesOnlyInvited = request.need_invite_tohide;
  answer.accept_invite_hide = request.accept_invite_hide;
  answer.need_invite_tohide = request.need_invite_tohide;
}

// Resends the settings after reconnecting: the client cannot ask, and may show changes that never arrived.
void ResendRideSettings(Session& player, const MissedMessagesRequested&) {
  auto& wishes = player.My<Kept::RideWishes>();
  player.Send<CS_PacketHideInviteSettingRes>([&](auto& push) {
    push.accept_invite_hide = !wishes.refusesOffers;
    push.need_invite_tohide = wishes.takesOnlyInvited;
  });
}

// Removes passengers without a seat on the new mount, and ends the driver's gesture.
void UpdateRide(Session& player, const LooksChanged&) {
  Room* room = Rooms::Of(player);
  if (!room) return;
  auto& driver = SlotOf(*room, player.usersn);
  // Must run before the seats are counted, because PassengerSeats reads the worn items from the
  // slot.
  Rooms::DescribePlayer(player.server, player.usersn, driver);
  const auto seats = PassengerSeats(player.server, driver);
  if (seats) driver.action = 0;
  // The last to get on are the first to go: changing from three seats to one with three passengers
  // removes the latest two. Without a mount everybody gets off. GetOff shortens the list, which
  // ends the loop.
  while (std::ssize(driver.passengersn) > seats.value_or(0))
    GetOff(*room, player.usersn, driver.passengersn.back());
}

void EndAllRides(Room& room, std::vector<std::shared_ptr<PacketRecord>>&) {
  // Clears both sides of the rides without messages and without placing anybody beside the mount.
  for (auto& slot : room.slots) slot->driversn = 0, slot->passengersn.clear();
}

const Handlers kRides{InRoom<CS_PacketInviteHidemeRes>(Invite),
                      InRoom<CS_PacketInviteHideResponsRes>(AnswerRideInvitation),
                      InRoom<CS_PacketHideAppRes>(AskToRide),
                      InRoom<CS_PacketHideOffRes>(HopOff),
                      InRoom<CS_PacketHideKickRes>(KickPassenger),
                      Answer(SetRideSettings),
                      When(ResendRideSettings),
                      When(UpdateRide)};
// Changing places within the room ends rides just as leaving it does.
const RoomListener kRideEnds{{.moves = EndRides, .left = EndRides, .roundEnds = EndAllRides}};

}  // namespace

}  // namespace Server
