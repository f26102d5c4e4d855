// Creating, entering and leaving rooms, invitations, and lost connections.
#include "client/protocol/guide_units.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/protocol/messages/voice.hpp"
#include "server/core/rate_limits.hpp"
#include "server/core/results.hpp"
#include "server/player/channels.hpp"
#include "server/player/guide.hpp"
#include "server/player/relations.hpp"
#include "server/player/requests_to_resend.hpp"
#include "server/rooms/choices.hpp"
#include "server/rooms/idlers.hpp"
#include "server/rooms/kinds.hpp"
#include "server/rooms/lobby.hpp"
#include "server/rooms/rounds.hpp"
#include "server/rooms/social/movement.hpp"
#include "server/rooms/social/tumblers.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

constexpr std::size_t kMostInvited = 200;  // per request: as many as a player can follow

// A kept seat is given up by a timer that cannot be cancelled here, so each timer carries the
// number of its absence and ignores later ones.
struct Absences {
  std::map<int, int> count;  // by player, to tell absences apart
};

bool IsPrivate(const Room& room) { return RoomKind::Of(room).isPrivate; }

// The lobby sorts rooms by number. When one address opens many, the later ones get high numbers.
int FirstRoomNumberFor(Session& player) {
  constexpr int kRoomsInFront = 20, kBehind = 900;
  auto& accounts = player.server.accounts;
  const std::string home = accounts.LastAddressOf(player.usersn);
  // The new room is not counted yet: with 19 open rooms the next still starts at 1, with 20 it
  // starts at 900. Masters are compared by last address, so a master who is offline counts too.
  const auto rooms = std::ranges::count_if(Rooms::All(player.server), [&](Room* room) {
    return accounts.LastAddressOf(room->info.mastersn) == home;
  });
  return rooms < kRoomsInFront ? 1 : kBehind;
}

// Returns a player to the kept seat. After a reconnect, `password` is kLocked.
// Without it, the client has restarted, and cannot continue the round.
void Rejoin(Room& room, Session& player, const std::string& password) {
  // The second condition spares a session that already holds the seat, as when Enter has just had
  // the room opened and the player seated. SlotOf must not be negative here, so callers make sure
  // that the player has a slot.
  const bool hasRestarted = password != kLocked && room.sessions[room.SlotOf(player.usersn)] != &player;
  if (hasRestarted) Rounds::LeaveRound(room, player);
  room.sessions[room.SlotOf(player.usersn)] = &player;
  player.room = room.Number();
  if (player.channel != room.place.channel) Channels::Enter(player, room.place.channel);
  Idlers::NoteTouch(room, player.usersn);  // a touch is assumed until the next ping
  player.After(0, Rounds::ResendLatest);   // sent after this request's answer
}

// Kinds with `open` do all the work themselves. For the others, the checks and `choose` come
// before Rooms::Open, so that a refused request leaves no empty room behind.
void Create(Session& player, const CS_PacketRoomCreateReq& request, CS_PacketRoomCreateRes& answer) {
  auto& rules = RoomKind::Of(request.roomkind);
  if (rules.open) {
    Room& own = rules.open(player, request);
    // The player has a slot in this room but the session is in none, so the connection was lost
    // earlier and the session must be attached again.
    if (!Rooms::Of(player)) Rejoin(own, player, request.passwd);  // back to the kept seat
    return void(answer.roominfo = Rooms::Info(own));
  }
  const bool isVip = Players::Base(player.server, player.usersn).vip > 0;
  Require(Choices::IsValidRoomName(request.roomname) && Choices::IsValidRoomPassword(request.passwd),
          kTextNotAllowed);
  PacketRoomInfo settings;
  settings.roomno = FirstRoomNumberFor(player);
  settings.roomname = request.roomname;
  settings.roomkind = request.roomkind;
  settings.randstage = request.randstage;
  // Must precede `choose`, which may derive the waiting scene from the stage.
  settings.stageid = Choices::StageFor(player, request);
  Require(isVip || !request.bigktv, ERROR_BUYPEN_VIP);
  Require(rules.choose, ERROR_OPERATE_FAILED);
  rules.choose(player, request, settings);
  Room& room = Rooms::Open(player.server, Place::Of(player), settings, request.bigktv);
  Rooms::SetPassword(room, request.passwd);
  // In such a room Join accepts no password at all, so others get in by invitation only.
  room.isFirstShow = request.passwd == kLocked &&
                     !HasFinishedGuideUnit(player.server, player.usersn, GuideUnits::kFirstShow);
  // Seated before the answer is built, so that the room's description includes its creator.
  Rooms::Seat(room, player, 0);
  answer.roominfo = Rooms::Info(room);
}

// Limits guesses, since short passwords are quickly found. A player who has not guessed lately gets a try
// even when the address is over its limit.
void LimitGuesses(Session& player, bool isRight) {
  constexpr int kOwn = 5, kFromAddress = 20;
  constexpr double kRemembered = 60, kFirstOneRemembered = 600;  // seconds
  auto& counts = player.server.notes.Of<RateLimits>();
  const std::string own = Format("{0} guesses", player.usersn), first = own + " at all",
                    address = "guesses from " + player.server.accounts.LastAddressOf(player.usersn);
  // With 20 wrong guesses from the address, a player is refused only if one of them, or another
  // within ten minutes, was their own.
  const bool isLate = counts.IsLimitReached(address, kFromAddress) && counts.IsLimitReached(first, 1);
  // Comes before the result is looked at: after five wrong guesses even the right password is
  // refused, so the answer does not reveal it.
  Require(!isLate && !counts.IsLimitReached(own, kOwn), kTooManyTries);
  if (isRight) return;
  counts.Take(own, kOwn, kRemembered);
  counts.Take(first, 1, kFirstOneRemembered);
  counts.Take(address, kFromAddress, kRemembered);
}

// Checks visibility, place, key and state in this order, then looks for a slot. Players who still
// have a slot go through Rejoin instead.
void Join(Room& room, Session& player, const std::string& password) {
  const bool isInvited = Lobby::MayEnterWithoutPassword(room, player.usersn);
  // Clients return with kLocked. It needs an invitation: the number may belong to a stranger's room by now.
  const bool hasKey =
      !room.isFirstShow && (room.password.empty() ? password != kLocked : password == room.password);
  Players::Base(player.server, player.usersn);
  Require(Lobby::MayEnter(room, player.usersn), ERROR_ROOMENTER_FIELD_NOT_EXIST);
  const bool returns = isInvited && password == kLocked;  // reconnected, perhaps in another channel
  // The place check below would refuse a player who came back in another channel, so move them
  // first.
  if (returns && player.channel != room.place.channel) Channels::Enter(player, room.place.channel);
  Require(room.place == Place::Of(player), ERROR_ROOMENTER_NOT_RIGHT_LOCATION);
  // An empty password or kLocked is no guess, and a room without a password has nothing to guess.
  const bool isGuess = !room.password.empty() && !password.empty() && password != kLocked;
  // Must come before the key is required, or wrong passwords would be refused without being
  // counted.
  if (isGuess && !isInvited) LimitGuesses(player, hasKey);
  Require(isInvited || hasKey, room.isFirstShow ? kFirstShow : ERROR_ROOMENTER_PASSWORD_ERROR);
  Require(room.IsOpen(), ERROR_ROOMENTER_NOT_STATE);
  Rooms::KeepOpenWhile(room, [&] {
    // Listeners come first, so that a seat they free can be found by `slotFor`.
    RoomListener::Call(&RoomHooks::wantsSeat, room, player);
    const auto slot = RoomKind::Of(room).slotFor(room, player.usersn);
    Require(slot.has_value(), ERROR_ROOMENTER_OVERFLOW);
    Rooms::Seat(room, player, *slot);
  });
}

void Enter(Session& player, const CS_PacketRoomEtnerReq& request, CS_PacketRoomEnterRes& answer) {
  // Room number 0 asks for the kind that opens on entry. If there is none, the null is refused
  // below.
  Room* room = request.roomno ? Rooms::Find(player.server, request.roomno) : RoomKind::OpenOnEntry(player);
  Require(room && room->place.gameServer == player.gameServer, ERROR_ROOMENTER_FIELD_NOT_EXIST);
  // A player with a slot skips Join's checks, so the way back works without a password and while a
  // round is running.
  if (room->SlotOf(player.usersn) >= 0)
    Rejoin(*room, player, request.passwd);
  else
    Join(*room, player, request.passwd);
  answer.roominfo = Rooms::Info(*room);
}

// Succeeds even if the player is in no room.
void Leave(Session& player, const CS_PacketRoomLeaveReq&, CS_PacketRoomLeaveRes&) {
  // Searches by player number, not by session, so that a seat kept for a lost connection can be
  // given up too.
  if (Room* room = Rooms::FindByPlayer(player.server, player.usersn))
    Rooms::Unseat(*room, room->SlotOf(player.usersn));
}

// Detaches the session but leaves the slot taken, so that Enter can bring the player back through
// Rejoin until the time is over.
void KeepSeat(Session& player) {
  Room* room = Rooms::Of(player);
  if (!room) return;
  const int usersn = player.usersn;
  if (!IsPrivate(*room)) room->invited.insert(usersn);  // may return without the password
  room->sessions[room->SlotOf(usersn)] = nullptr;
  player.room = 0;
  // If a player drops out, returns and drops out again, the first timer carries 1 while the count
  // is 2. It does nothing, and the second absence gets its full time.
  room->After(Lobby::kPlaceIsKept,
              [usersn, absence = ++room->notes.Of<Absences>().count[usersn]](Room& room) {
                int slot = room.SlotOf(usersn);
                if (slot >= 0 && !room.sessions[slot] && room.notes.Of<Absences>().count[usersn] == absence)
                  Rooms::Unseat(room, slot);
              });
}

void ListSlots(Session& player, const CS_PacketRoomSlotlistReq&, CS_PacketRoomSlotlistRes& answer) {
  Room* room = Rooms::Of(player);
  if (!room) return;
  player.notes.Of<InRooms::Arrival>().isThere = true;
  // The player has arrived somewhere, so an older invitation must not be sent again.
  player.server.notes.Of<RequestsToResend>().Forget<CS_PacketInviteRes>(player.usersn);
  // Slots without `baseinfo` hold nobody. The slots are shared pointers, so this refreshes the
  // room's own data as well as the answer.
  for (auto& slot : room->slots)
    if (slot->baseinfo) Rooms::DescribePlayer(player.server, slot->baseinfo->usersn, *slot);
  answer.userinfo = room->slots;
  InRooms::ListTumblers(*room, answer);
}

void TellOwnSlot(Session& player, const CS_PacketRoomSlotUserInfoReq&, CS_PacketRoomSlotUserInfoRes& answer) {
  Room* room = Rooms::Of(player);
  // Outside a room, a fresh object is filled in, so the client gets its own description anyway.
  answer.userinfo = room ? room->slots[room->SlotOf(player.usersn)] : std::make_shared<PacketSlotUserInfo>();
  Rooms::DescribePlayer(player.server, player.usersn, *answer.userinfo);
}

constexpr int kInvitationHolds = 30;  // seconds

struct FriendsInvitation {
  double until = 0;  // when it expires
};

// An invitation interrupts the guest and replaces an older one. So strangers share one rate limit, and never
// replace a friend's invitation.
bool MayInvite(Session& host, Session& guest) {
  constexpr int kTimes = 6;
  // A reference into the guest's notes, so the assignment below is remembered. It starts at 0,
  // which lets the first stranger through.
  double& until = guest.notes.Of<FriendsInvitation>().until;
  // What counts is that the guest follows the host, not the reverse. If a friend invites at second
  // 100, strangers are refused until 130, but another friend is not.
  if (!Relations::Follows(host.server, guest.usersn, host.usersn))
    return Time::Real() >= until &&
           Relations::MayInterrupt(host.server, guest.usersn, host.usersn, "invitations") &&
           guest.IsWithinRateLimit("invitation by strangers", kTimes, kInvitationHolds);
  // Counted per host and guest, so one friend's invitations do not use up another's.
  if (!host.IsWithinRateLimit(Format("invitation of {0}", guest.usersn), kTimes, kInvitationHolds))
    return false;
  until = Time::Real() + kInvitationHolds;
  return true;
}

void Invite(Session& player, const CS_PacketInviteReq& request) {
  Room* room = Rooms::Of(player);
  if (!room || IsPrivate(*room)) return;
  const bool hasKey =
      room->info.mastersn == player.usersn || RoomKind::Of(*room).isHost(*room, player.usersn);
  if (!room->password.empty() && !hasKey) return;  // inviting would bypass the password
  std::set<int> told;
  for (int usersn : request.targetsn) {
    Session* guest = player.server.FindPlayer(usersn);
    // The insertion comes last, so guests who are offline or already seated do not count towards
    // the limit, and repeated numbers are skipped.
    if (!guest || room->SlotOf(usersn) >= 0 || !told.insert(usersn).second) continue;
    if (told.size() > kMostInvited) break;
    // Tested before MayInvite, so that invitations which cannot be delivered do not use up the
    // rate limits.
    if (Relations::HasBlocked(player.server, usersn, player.usersn) || !Lobby::IsVisible(*room, usersn))
      continue;
    if (!MayInvite(player, *guest)) continue;
    // `invited` opens the door without the password, while the note below records when the
    // invitation expires.
    room->invited.insert(usersn);
    room->notes.Of<Lobby::OpenInvitations>().until[usersn] = Time::Real() + kInvitationHolds;
    Raise(*guest, InvitedToRoom{player.usersn, room->Number()});
    auto question = Message::New<CS_PacketInviteRes>();
    question->channelno = room->place.channel;
    question->roominfo = Rooms::Info(*room);
    guest->Send(*question);
    // Kept so that ResendInvitation can repeat it if the guest missed it.
    player.server.notes.Of<RequestsToResend>().Remember(usersn, player.usersn, question);
  }
}

void ResendInvitation(Session& player, const MissedMessagesRequested&) {
  const auto question =
      player.server.notes.Of<RequestsToResend>().Latest<CS_PacketInviteRes>(player.usersn, kInvitationHolds);
  // The number may belong to another room by now, hence the second check of the invitation below.
  Room* room = question ? Rooms::Find(player.server, question->roominfo->roomno) : nullptr;
  if (room && Lobby::MayEnterWithoutPassword(*room, player.usersn)) player.Send(*question);
}

void TellAppInBackground(Session& player, const CS_PacketHoutaiReq& request) {
  if (Room* room = Rooms::Of(player))
    room->Tell<CS_PacketHoutaiRes>([&](auto& push) {
      push.usersn = player.usersn;
      push.houtai = request.houtai;
    });
}

// A lost connection goes to KeepSeat, which holds the slot for a while. An explicit request goes
// to Leave, which frees it at once.
const Handlers kDoors{Answer(Create),
                      Answer(Enter),
                      Answer(Leave),
                      OnPlayerLeaving(KeepSeat),
                      Answer(ListSlots),
                      Answer(TellOwnSlot),
                      On<CS_PacketInviteReq>(Invite),
                      When(ResendInvitation),
                      On<CS_PacketHoutaiReq>(TellAppInBackground)};

}  // namespace

}  // namespace Server
