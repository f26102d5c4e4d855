/*
 * Keeps track of who is in each couple's home and where they stand, walk or sit, and passes
 * changes to the partner. Houses holds the people by couple for the whole server, while Stay tells
 * which house a session is in. EnterOrLeave sets both and GoOut clears both; a disconnect clears
 * only Stay at first, so that the place can be taken up again. Walk and Sit change the player's
 * own slot and then inform the partner, whose presence House::PartnerInside decides.
 */
#include "server/couples/house.hpp"

#include "client/protocol/messages/couple_house.hpp"
#include "server/babies/babies.hpp"
#include "server/chat/talk.hpp"
#include "server/core/checks.hpp"
#include "server/couples/couples.hpp"
#include "server/rooms/lobby.hpp"
#include "server/town/square.hpp"

namespace Server {

using namespace Qm;
using enum SOCIAL_ROOM_POS;
using enum ret_error_code;

namespace {

constexpr float kFarthest = 10;  // largest coordinate, well beyond the walls
constexpr int kChairs = 3, kSidesOfBed = 2;
constexpr std::size_t kMostCorners = 32;  // per path
constexpr double kShortestPause = 0.15;   // seconds between a player's updates

using People = std::vector<std::shared_ptr<PacketSlotUserInfo>>;
struct Houses {
  std::map<int, People> people;  // by couple
  std::map<int, int> absences;   // by player: counts disconnects and returns
};
struct Stay {  // per session
  int couple = 0;
};

// Call it only for a player who is inside: with Stay at 0, operator[] would create a house for
// couple 0.
People& PeopleInHouseOf(Session& player) {
  return player.server.notes.Of<Houses>().people[player.notes.Of<Stay>().couple];
}

std::shared_ptr<PacketSlotUserInfo> FindPerson(const People& people, int usersn) {
  auto found = std::ranges::find(people, usersn, [](auto& person) { return person->baseinfo->usersn; });
  return found == people.end() ? nullptr : *found;
}

// Null if the player is outside. The pointer belongs to the house's list and is valid only while
// that list holds the person.
PacketSlotUserInfo* SlotOf(Session& player) {
  return House::IsInside(player) ? FindPerson(PeopleInHouseOf(player), player.usersn).get() : nullptr;
}

void TellPartner(Session& player, const Message& news) {
  if (Session* partner = player.server.FindPlayer(House::PartnerInside(player))) partner->Send(news);
}

// Coming and going

void LeaveHouse(GameServer& server, int couple, int usersn) {
  auto& houses = server.notes.Of<Houses>().people;
  // Tests with contains, because operator[] would add an empty house. The early return also makes
  // a second call harmless, as when a timer fires after the player has already gone.
  if (!houses.contains(couple) || !FindPerson(houses[couple], usersn)) return;
  auto& people = houses[couple];
  // FindPerson returns a copy of the pointer. A reference into the vector would change while erase
  // moves the elements.
  std::erase(people, FindPerson(people, usersn));
  auto news = Message::New<CS_PacketBabyInRoomRes>();
  news->usersn = usersn;
  news->userinfo = people;
  for (auto& person : people)
    if (Session* partner = server.FindPlayer(person->baseinfo->usersn)) partner->Send(*news);
  if (people.empty()) houses.erase(couple);
}

// Removes the player from the house, even if the player was disconnected there and reconnects elsewhere.
void GoOut(Session& player) {
  const int couple = std::exchange(player.notes.Of<Stay>().couple, 0);
  LeaveHouse(player.server, couple ? couple : Couples::Of(player.server, player.usersn), player.usersn);
}

void LeaveForSquare(Session& player, const Square::Arrived&) { GoOut(player); }

// Clears Stay at once, so that the player no longer counts as inside, but keeps the slot for
// Lobby::kPlaceIsKept. The timer remembers the absence number: if this disconnect makes it 5 and a
// return makes it 6, the timer finds 6 and does nothing. Without the count it would throw out a
// player who has come back.
void HandleDisconnect(Session& player) {
  const int couple = std::exchange(player.notes.Of<Stay>().couple, 0), usersn = player.usersn;
  if (!couple) return;
  auto& server = player.server;
  server.After(Lobby::kPlaceIsKept,
               [&server, couple, usersn, absence = ++server.notes.Of<Houses>().absences[usersn]] {
                 if (server.notes.Of<Houses>().absences[usersn] == absence)
                   LeaveHouse(server, couple, usersn);
               });
}

// If refused, the answer's `inRoom` is false. Reconnecting players keep their place.
void EnterOrLeave(Session& player, const CS_PacketBabyInRoomReq& request) {
  GameServer& server = player.server;
  const int couple = Couples::Of(server, player.usersn);
  const bool isMarried =
      couple && Couples::Get(server, couple).status == COUPLE_STATUS::COUPLE_STATUS_MARRIAGE;
  auto answer = Message::New<CS_PacketBabyInRoomRes>();
  answer->usersn = player.usersn;
  // A refusal also puts the player out, for example when the couple is not married or the player
  // is in a room.
  if (!request.inRoom || !isMarried || player.room) {
    GoOut(player);
    return player.Send(*answer);
  }
  auto person = FindPerson(server.notes.Of<Houses>().people[couple], player.usersn);
  const bool isBack = person != nullptr;
  if (!isBack) person = std::make_shared<PacketSlotUserInfo>();
  Rooms::DescribePlayer(server, player.usersn, *person);  // may fail: change state only after it
  ++server.notes.Of<Houses>().absences[player.usersn];
  player.notes.Of<Stay>().couple = couple;
  Square::Leave(player);
  // A start position out of range is ignored, but the entry still succeeds. Someone coming back
  // keeps the old position.
  if (!isBack && IsWithin(kFarthest, {request.posx, request.posy, request.posz}))
    person->posx = request.posx, person->posy = request.posy, person->posz = request.posz;
  if (!isBack) PeopleInHouseOf(player).push_back(person);
  answer->inRoom = true;
  answer->userinfo = PeopleInHouseOf(player);
  TellPartner(player, *answer);
  player.Send(*answer);
  // Raised last, when the player is already in the list: homecoming.cpp reacts by calling a
  // partner who is an inhabitant, and checks House::IsInside for both.
  Raise(player, House::CameHome{});
}

void LeaveForRoom(Room&, Session& player) { GoOut(player); }

// Moving and sitting

void Walk(Session& player, const CS_PacketBabyWalkReq& request) {
  auto* me = SlotOf(player);
  if (!me || me->pos != POS_NONE ||
      !IsWithin(kFarthest,
                {request.posx, request.posy, request.posz, request.dirx, request.diry, request.dirz}))
    return;
  me->posx = request.posx, me->posy = request.posy, me->posz = request.posz;
  me->dirx = request.dirx, me->diry = request.diry, me->dirz = request.dirz;
  auto news = Message::New<CS_PacketBabyWalkRes>();
  news->usersn = player.usersn;
  news->posx = request.posx, news->posy = request.posy, news->posz = request.posz;
  news->dirx = request.dirx, news->diry = request.diry, news->dirz = request.dirz;
  news->finalstep = request.finalstep;
  news->tick = request.tick;
  // A path needs one direction per corner, at most 32 corners, and coordinates within range.
  // Otherwise only the path is left out; the new position still counts.
  const bool isWay =
      request.pos.size() == request.dir.size() && request.pos.size() <= kMostCorners &&
      std::ranges::all_of(request.pos, [](auto& at) { return IsWithin(kFarthest, {at->x, at->y, at->z}); }) &&
      std::ranges::all_of(request.dir, [](auto& to) { return IsWithin(kFarthest, {to->x, to->y, to->z}); });
  if (isWay) news->pos = request.pos, news->dir = request.dir;
  // Sends the partner only the latest position, however fast the player moves.
  player.RunRateLimited("house walk", kShortestPause,
                        [news = std::shared_ptr(std::move(news))](Session& player) {
                          // Looks the slot up again, because this may run later, when the player
                          // has sat down or left the house and the old step no longer applies.
                          auto* me = SlotOf(player);
                          if (me && me->pos == POS_NONE) TellPartner(player, *news);
                        });
}

// Ignores the player's own slot, so that a repeated request for the same place succeeds.
bool IsFree(Session& player, SOCIAL_ROOM_POS pos, int point) {
  return std::ranges::none_of(PeopleInHouseOf(player), [&](auto& other) {
    return other->baseinfo->usersn != player.usersn && other->pos == pos && other->point == point;
  });
}

// In bed, returns the other side if `point` is taken.
int FreePointFor(Session& player, SOCIAL_ROOM_POS pos, int point) {
  if (pos != POS_HOUSE_BED) return point;
  const int side = point ? 1 : 0;
  // The subtraction turns side 0 into 1 and 1 into 0. The other side is returned unchecked: if
  // both are taken, Sit finds out with IsFree and answers that the place is full.
  return IsFree(player, pos, side) ? side : kSidesOfBed - 1 - side;
}

void Sit(Session& player, const CS_PacketHouseEnterPosReq& request, CS_PacketHouseEnterPosRes& answer) {
  answer.usersn = player.usersn;
  auto* me = SlotOf(player);
  Require(me, ERROR_HOUSE_POS_NOTINHOUSE);
  const bool isChair = request.pos == POS_HOUSE_CHAIR && request.point >= 0 && request.point < kChairs;
  // Chairs are numbered 0 to 2. For the bed any point is accepted, because FreePointFor turns it
  // into side 0 or 1.
  Require(request.pos == POS_NONE || request.pos == POS_HOUSE_BED || isChair, ERROR_OPERATE_FAILED);
  Require(player.IsWithinRateLimit("house seat", 10, 5), ERROR_ROOM_ACTION_CD);
  const int point = request.pos == POS_NONE ? 0 : FreePointFor(player, request.pos, request.point);
  Require(request.pos == POS_NONE || IsFree(player, request.pos, point), ERROR_HOUSE_POS_FULL);
  const bool isNews = me->pos != request.pos || me->point != point;  // false for a repeated request
  answer.pos = me->pos = request.pos;
  answer.point = me->point = point;
  answer.posx = me->posx, answer.posy = me->posy, answer.posz = me->posz;
  answer.dirx = me->dirx, answer.diry = me->diry, answer.dirz = me->dirz;
  if (isNews) TellPartner(player, answer);
}

// Events of other features

void ShowNewLooks(Session& player, const LooksChanged&) {
  auto* me = SlotOf(player);
  if (!me) return;
  Rooms::DescribePlayer(player.server, player.usersn, *me);
  auto news = Message::New<CS_PacketBabyInRoomRes>();
  news->usersn = player.usersn;
  news->inRoom = true;
  news->userinfo = PeopleInHouseOf(player);
  TellPartner(player, *news);
}

void AddChatListeners(Session& player, const HouseListeners& talk) {
  if (!House::IsInside(player)) return;
  talk.players.push_back(player.usersn);
  if (const int partner = House::PartnerInside(player)) talk.players.push_back(partner);
}

void FindPartnerForToy(Session& player, const Babies::PartnerPresenceQuery& toy) {
  toy.isHere = House::PartnerInside(player);
}

void ReportWhetherInside(Session& player, const Lobby::AtHomeQuery& visit) {
  visit.isAtHome = House::IsInside(player);
}

const Handlers kHouse{On<CS_PacketBabyInRoomReq>(EnterOrLeave),
                      On<CS_PacketBabyWalkReq>(Walk),
                      Answer(Sit),
                      When(ShowNewLooks),
                      When(AddChatListeners),
                      When(FindPartnerForToy),
                      When(ReportWhetherInside),
                      When(LeaveForSquare),
                      OnPlayerLeaving(HandleDisconnect)};
const RoomListener kRooms{{.entered = LeaveForRoom}};

}  // namespace

bool House::IsInside(Session& player) { return player.notes.Of<Stay>().couple != 0; }

// The list alone doesn't prove presence, since the slot of a disconnected partner stays for a
// while. So the partner must also have a session whose Stay is set. Returns 0 if there is none or
// the player is outside.
int House::PartnerInside(Session& player) {
  if (!IsInside(player)) return 0;
  for (auto& person : PeopleInHouseOf(player)) {
    const int usersn = person->baseinfo->usersn;
    Session* partner = usersn == player.usersn ? nullptr : player.server.FindPlayer(usersn);
    if (partner && IsInside(*partner)) return usersn;  // IsInside is false for a disconnected partner
  }
  return 0;
}

void House::Close(GameServer& server, int couple) {
  auto& houses = server.notes.Of<Houses>().people;
  if (!houses.contains(couple)) return;
  // Loops over a copy, because GoOut removes people from the list and drops the house with the
  // last one.
  for (auto& person : People(houses[couple])) {
    Session* player = server.FindPlayer(person->baseinfo->usersn);
    if (!player) continue;
    GoOut(*player);
    player->Send<CS_PacketBabyInRoomRes>([&](auto& news) { news.usersn = player->usersn; });
  }
  // Takes away the places still kept for disconnected players, whom the loop skips.
  houses.erase(couple);
}

}  // namespace Server
