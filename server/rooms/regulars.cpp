// Inhabitants in rooms. They keep rooms open where players are, fill players' rooms, get ready, start their
// own rounds, follow invitations and make way. They check once a second what to do, so that no event in
// between can leave them stuck.
#include "server/rooms/regulars.hpp"

#include <ranges>

#include "client/protocol/messages/matches.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/protocol/messages/rounds.hpp"
#include "server/core/every.hpp"
#include "server/player/channels.hpp"
#include "server/player/relations.hpp"
#include "server/rooms/choices.hpp"
#include "server/rooms/idlers.hpp"
#include "server/rooms/kinds.hpp"
#include "server/rooms/programmes.hpp"
#include "server/town/inhabitants.hpp"

namespace Server {

using namespace Qm;
using enum ROOMKIND;

namespace {

const Programmes kDancing{
    {"server_room_easy", kClassic, 1, 1, 3},       {"server_room_falling", kFalling, 1, 2, 3},
    {"server_room_drum", kDrum, 1, 1, 2},          {"server_room_bubbles", kBubble, 1, 2, 2},
    {"server_room_teams", kDrum, 2, 1, 2, kTeams}, {"server_room_couples", kClassic, 2, 2, 2, kCouples},
    {"server_room_fast", kFalling, 3, 1, 4},
};

constexpr int kHardestForBeginners = Choices::kHard - 1;
constexpr int kLastOnes = 7;  // inhabitants reserved for players' rooms and duels

// Seconds.
constexpr double kUpdatesEvery = 1, kReadsResults = 8, kFetchesPresent = 90, kAvoidsAfterKick = 20,
                 kWaitsForReturn = 10, kBetweenOwnRounds = 25;
constexpr double kConsiders = 2, kOnTheWay = 5, kChoosesSides = 5;

struct Errand {  // task of a busy inhabitant
  const Programme* hosts = nullptr;
  int room = 0;
  double since = 0;
};
struct RegularsState {
  std::map<Session*, Errand> errands;
  std::size_t offered = 0;  // programmes per channel with players
};
auto& Errands(GameServer& server) { return server.notes.Of<RegularsState>().errands; }
auto OfferedProgrammes(GameServer& server) {
  return Programmes::All() | std::views::take(server.notes.Of<RegularsState>().offered);
}

struct RoomTimes {  // per room: times of the latest events
  double danced = -kBetweenOwnRounds, sawPeople = 0, kicked = -kAvoidsAfterKick, notReady = 0, choseSides = 0;
  bool hasResults = false, wasFirstShow = false;
};
double SecondsSince(double time) { return Time::Real() - time; }

struct Occupants {
  explicit Occupants(Room& room) {
    for (int slot = 0; slot < std::ssize(room.slots); ++slot) {
      if (!room.PlayerIn(slot)) continue;
      auto errand = Errands(room.server).find(room.sessions[slot]);
      if (errand == Errands(room.server).end()) {
        people.push_back(slot);
      } else if (room.slots[slot]->ismaster) {
        master = room.sessions[slot];
        programme = errand->second.hosts;
      } else {
        guests.push_back(slot);
      }
    }
  }
  std::vector<int> people, guests;  // slots; guests are inhabitants other than the master
  Session* master = nullptr;        // if an inhabitant
  const Programme* programme = nullptr;
};

GENDER GenderOf(Session& player) { return Players::Base(player.server, player.usersn).gender; }
GENDER GenderInSlot(Room& room, int slot) { return room.slots[slot]->baseinfo->gender; }
int CountDancers(Room& room, GENDER gender) {
  return static_cast<int>(
      std::ranges::count(room.DancerSlots(), gender, [&](int slot) { return GenderInSlot(room, slot); }));
}

void SendOnErrand(Session& me, Place place, Errand errand) {
  me.gameServer = place.gameServer;
  me.channel = place.channel;
  errand.since = Time::Real();
  Errands(me.server)[&me] = errand;
}

void Visit(Session& me, Room& room, double seconds) {
  SendOnErrand(me, room.place, {.room = room.Number()});
  me.Ask<CS_PacketRoomEtnerReq>(seconds, [&](auto& request) { request.roomno = room.Number(); });
}

// True if players are in a room without a free seat: quick join skips it even if an inhabitant would make
// way. A dance room with a free seat counts as full during a round, too.
bool IsFull(Room& room) { return room.FreeSeat() ? !room.IsOpen() : !Occupants(room).people.empty(); }

// Opens a room for the programme when there is none, or when all of them are full.
void OpenRoomFor(GameServer& server, Place place, const Programme& programme) {
  bool areFull = false;
  for (auto& [host, errand] : Errands(server)) {
    if (errand.hosts != &programme || Place::Of(*host) != place) continue;
    Room* room = Rooms::Of(*host);
    if (!room || !IsFull(*room)) return;
    areFull = true;
  }
  if (areFull && Inhabitants::CountFree(server) <= kLastOnes) return;
  auto fits = [&](Session& me) {
    if (programme.isFor) return programme.isFor(me);
    return std::ranges::none_of(Programmes::All(), [&](auto& each) {
      auto isFor = each.second.isFor;
      return isFor && isFor(me);
    });
  };
  for (Session* me : Inhabitants::Reserve(server, 1, fits)) {
    SendOnErrand(*me, place, {.hosts = &programme});
    me->Ask<CS_PacketRoomCreateReq>(0, [&](auto& request) {
      request.roomname = server.catalogue.Text(programme.name);
      request.roomkind = programme.kind;
      request.gamemode = static_cast<GAMEMODE>(programme.mode);
      request.teammode = programme.teams;
      request.musicdiff = Channels::IsForBeginners(place.channel)
                              ? std::min(programme.diff, kHardestForBeginners)
                              : programme.diff;
      request.stage = programme.stage;
      request.randmusic = false;
    });
  }
}

// Free inhabitants that may join rooms hosted by inhabitants. The more players there are, the more stay free
// to open further rooms.
int CountFreeCompanions(GameServer& server) {
  constexpr int kFew = 4, kMostHosts = 10;
  const auto people = static_cast<int>(std::ranges::count_if(
      server.Players(), [](Session* player) { return !player->isInhabitant && player->channel; }));
  return Inhabitants::CountFree(server) - kLastOnes - std::clamp(people - kFew, 0, kMostHosts);
}

void CallOneInhabitant(Room& room) {
  auto fits = [&](Session& me) {
    return !Relations::HasBlocked(room.server, room.info.mastersn, me.usersn) &&
           (room.info.teammode != kCouples ||
            2 * CountDancers(room, GenderOf(me)) <= std::ssize(room.DancerSlots()));  // only the rarer gender
  };
  for (Session* me : Inhabitants::Reserve(room.server, 1, fits)) Visit(*me, room, 0);
}

// Keeps the last free inhabitants for addresses that have none yet. Rooms hosted by inhabitants run out
// earlier.
bool CanSpareInhabitants(Room& room) {
  GameServer& server = room.server;
  if (Occupants(room).programme && room.TeamsAreFair()) return CountFreeCompanions(server) > 0;
  if (Inhabitants::CountFree(server) > kLastOnes) return true;
  const std::string home = server.accounts.LastAddressOf(room.info.mastersn);
  return std::ranges::none_of(Rooms::All(server), [&](Room* other) {
    return other != &room && !Occupants(*other).guests.empty() &&
           server.accounts.LastAddressOf(other->info.mastersn) == home;
  });
}

// Without players, inhabitants gather only while many are free, and leave when few are.
int CountWantedWithoutPlayers(Room& room, int company) {
  constexpr int kFew = 3, kMany = 8;
  const int companions = CountFreeCompanions(room.server);
  if (companions < kFew) return 1;  // the master
  return companions < kMany ? std::min(company, static_cast<int>(room.DancerSlots().size())) : company;
}

int CountWantedDancers(Room& room, const Occupants& company) {
  if (company.people.empty()) return CountWantedWithoutPlayers(room, company.programme->company);
  if (const int wanted = RoomKind::Of(room).company) return static_cast<int>(company.people.size()) + wanted;
  return room.info.teammode == kNoTeams ? room.info.maxuser : room.info.maxuser / 2 * 2;
}

// Invited inhabitants stay, unless they make teams uneven or no player is left in an inhabitant's room.
bool IsInTheWay(Room& room, const Occupants& company, int slot) {
  const bool isWelcome =
      room.invited.contains(room.PlayerIn(slot)) && (!company.people.empty() || !company.programme);
  const bool dances = slot < room.SeatCount();
  if (isWelcome && (!dances || room.info.teammode == kNoTeams)) return false;
  return !dances || std::ssize(room.DancerSlots()) > CountWantedDancers(room, company);
}

// Returns the slot of the inhabitant of that gender who leaves first; invited ones leave last.
std::optional<int> FirstToLeave(Room& room, const Occupants& company, GENDER gender) {
  std::optional<int> invited;
  for (int slot : company.guests) {
    if (slot >= room.SeatCount() || GenderInSlot(room, slot) != gender) continue;
    if (!room.invited.contains(room.PlayerIn(slot))) return slot;
    invited = slot;
  }
  if (company.master && GenderOf(*company.master) == gender) return room.SlotOf(company.master->usersn);
  return invited;
}

// Returns the slot of a guest who dances, to replace an inhabitant as master.
std::optional<int> NextMaster(Room& room, const Occupants& company) {
  const auto heir = std::ranges::find_if(company.guests, [&](int slot) { return slot < room.SeatCount(); });
  return heir == company.guests.end() ? std::nullopt : std::optional(*heir);
}

// Makes an inhabitant leave when more than two of a gender dance as couples, counting `joins`. A master
// hands the room on, if possible. True when one has left.
bool EvenOutCouples(Room& room, const Occupants& company, std::optional<GENDER> joins = {}) {
  if (room.info.teammode != kCouples) return false;
  for (GENDER gender : {GENDER::GENDER_MALE, GENDER::GENDER_FEMALE}) {
    if (CountDancers(room, gender) + (joins == gender) <= kOfEachGender) continue;
    const auto slot = FirstToLeave(room, company, gender);
    if (!slot || (room.sessions[*slot] == company.master && !NextMaster(room, company) && room.FreeSeat()))
      continue;
    Regulars::LeaveRoom(*room.sessions[*slot]);
    return true;
  }
  return false;
}

// Moves one dancer per call. Players choose their own team, and are moved only when all are ready and the
// teams stay uneven, which blocks the start.
void EvenOutTeams(Room& room, const Occupants& company, RoomTimes& mood) {
  const bool isFair = room.TeamsAreFair();
  if (isFair || !room.AllAreReady()) mood.choseSides = Time::Real();
  if (isFair) return;
  const bool isStuck = SecondsSince(mood.choseSides) >= kChoosesSides;
  const auto dancers = room.DancerSlots();
  // If couples mode was chosen while three of a gender danced, one has to watch.
  if (const auto place = room.FreeWatcherSlot(); isStuck && place && room.password.empty())
    for (int slot : dancers | std::views::reverse)
      if (!room.slots[slot]->ismaster && !room.MayDance(room.PlayerIn(slot)))
        return Rooms::Move(room, slot, *place);
  for (int slot : dancers)
    if ((isStuck || !std::ranges::count(company.people, slot)) &&
        room.TeamFor(slot) != room.slots[slot]->teamidx)
      return Rooms::SetTeam(room, slot, room.TeamFor(slot));
}

// The guests get ready, or one of them leaves.
void ActAsGuests(Room& room, const Occupants& company) {
  for (int slot : company.guests) {
    Session& me = *room.sessions[slot];
    if (IsInTheWay(room, company, slot)) return me.Ask<CS_PacketRoomLeaveReq>(0);
    if (slot >= room.SeatCount() || room.info.roomkind != ROOMKIND_NORMAL) continue;
    if (!room.slots[slot]->ready)
      me.Ask<CS_PacketRoomReadyReq>(slot * kUpdatesEvery / kDancerSlots,
                                    [](auto& request) { request.ready = true; });
  }
}

void ActAsMaster(Room& room, const Occupants& company, RoomTimes& mood) {
  Session& me = *company.master;
  const bool personDances = !company.people.empty() && company.people.front() < room.SeatCount();
  if (!company.programme && personDances)
    return me.Ask<CS_PacketChangeMasterReq>(0, [&](auto& request) { request.slot = company.people.front(); });
  if (room.info.roomkind != ROOMKIND_NORMAL) return;
  if (std::exchange(mood.hasResults, false)) {
    me.Ask<CS_PacketRoomMasterCloseReq>(0);
    return me.Ask<CS_PacketChangeMusicReq>(0, [&](auto& request) {
      request.musicid = Choices::PickRandomSong(room.server, room.Mode());
      request.diff = room.info.diff;
      request.speed = room.info.speed;
    });
  }
  if (!room.AllAreReady() || !room.TeamsAreFair()) mood.notReady = Time::Real();
  const bool isTime = personDances || (!room.FreeSeat() && SecondsSince(mood.danced) >= kBetweenOwnRounds);
  if (isTime && SecondsSince(mood.notReady) >= kConsiders) me.Ask<CS_PacketGameStartReq>(0);
}

// True for a room opened while another was full, or while fewer channels had players.
bool IsSpareRoom(Room& room, const Programme* programme) {
  if (std::ranges::none_of(OfferedProgrammes(room.server),
                           [&](auto& each) { return &each.second == programme; }))
    return true;
  return std::ranges::any_of(Errands(room.server), [&](auto& each) {
    Room* other = each.second.hosts == programme ? Rooms::Of(*each.first) : nullptr;
    return other && other->place == room.place && other->Number() < room.Number() && !IsFull(*other);
  });
}

void UpdateRoom(Room& room, bool peopleAreNear) {
  auto& rules = RoomKind::Of(room);
  if (rules.isPrivate) return;
  const Occupants company(room);
  RoomTimes& mood = room.notes.Of<RoomTimes>();
  if (!company.people.empty() || rules.keepsCompany(room) ||
      (company.programme && peopleAreNear && !IsSpareRoom(room, company.programme))) {
    mood.sawPeople = Time::Real();
  } else {
    if (SecondsSince(mood.sawPeople) < kWaitsForReturn) return;
    for (Session* me : room.sessions)
      if (me) me->Ask<CS_PacketRoomLeaveReq>(0);
    return;
  }
  if (!room.IsWaiting()) {
    mood.danced = Time::Real();
    mood.hasResults = true;
    mood.wasFirstShow = false;
  }
  if (SecondsSince(mood.danced) < kReadsResults) return;

  const bool isOpen =
      room.password.empty() && SecondsSince(mood.kicked) >= kAvoidsAfterKick && !rules.isArranged &&
      (!mood.wasFirstShow || SecondsSince(mood.danced) >= kFetchesPresent || !room.TeamsAreFair());
  if (isOpen && room.FreeSeat() && std::ssize(room.DancerSlots()) < CountWantedDancers(room, company) &&
      CanSpareInhabitants(room))
    CallOneInhabitant(room);
  if (room.info.roomkind == ROOMKIND_NORMAL && Idlers::MoveIdleDancers(room, kUpdatesEvery))
    mood.notReady = Time::Real() - kConsiders;  // starts before the idlers return
  if (EvenOutCouples(room, company)) return;
  EvenOutTeams(room, company, mood);
  ActAsGuests(room, company);
  if (company.master) ActAsMaster(room, company, mood);
}

void ReleaseIdle(GameServer& server) {
  std::erase_if(Errands(server), [](auto& each) {
    auto& [me, errand] = each;
    if (me->room || SecondsSince(errand.since) < kOnTheWay) return false;
    Inhabitants::Release(*me);
    return true;
  });
}

void UpdateAll(GameServer& server) {
  constexpr std::size_t kHosts = 40;
  std::set<Place> lively;
  for (Session* player : server.Players())
    if (!player->isInhabitant && player->channel) lively.insert(Place::Of(*player));
  ReleaseIdle(server);
  if (!lively.empty())
    server.notes.Of<RegularsState>().offered = std::max(kHosts / lively.size(), std::size_t{1});
  for (Room* room : Rooms::All(server)) UpdateRoom(*room, lively.contains(room->place));
  for (Place place : lively)
    for (auto& [order, programme] : OfferedProgrammes(server)) OpenRoomFor(server, place, programme);
}

// Frees a seat for a player, or for an invited inhabitant. At a wedding, guests without a part leave first;
// an idle dancer moves to the watchers. Nobody moves during a song.
void FreeASeat(Room& room, Session& player) {
  auto& rules = RoomKind::Of(room);
  const bool isFull = rules.isArranged ? !rules.slotFor(room, player.usersn) : !room.FreeSeat();
  if (!isFull || !room.IsWaiting() || (player.isInhabitant && !room.invited.contains(player.usersn))) return;
  Occupants company(room);
  auto& guests = company.guests;
  std::erase_if(guests, [&](int slot) {
    return (rules.isArranged ? rules.isHost(room, room.PlayerIn(slot)) : slot >= room.SeatCount()) ||
           (player.isInhabitant && room.invited.contains(room.PlayerIn(slot)));
  });
  if (room.info.teammode == kCouples) {
    if (room.MayDance(player.usersn) && EvenOutCouples(room, company, GenderOf(player))) return;
    guests.clear();  // no other guest's leaving would help
  }
  if (guests.empty()) {
    if (!player.isInhabitant && room.info.roomkind == ROOMKIND_NORMAL) Idlers::FreeUpSeatFor(room, player);
    return;
  }
  auto goesFirst = std::ranges::find_if(guests, [&](int slot) {
    return rules.isArranged ? room.slots[slot]->staff == WEDDING_STAFF::STAFF_NONE
                            : GenderInSlot(room, slot) == GenderOf(player);
  });
  Rooms::Unseat(room, goesFirst != guests.end() ? *goesFirst : guests.back());
}

void AcceptInvitation(Session& me, const CS_PacketInviteRes& push) {
  Room* room = Rooms::Find(me.server, push.roominfo->roomno);
  if (room && Inhabitants::Reserve(me)) Visit(me, *room, kConsiders);
}

// Keeps inhabitants away for a while after a kick.
void NoteKick(Session& me, const CS_PacketOperateSlotRes& push) {
  auto errand = Errands(me.server).find(&me);
  if (push.operate != static_cast<int>(OPERATION::OPERATION_KICK_USER) || errand == Errands(me.server).end())
    return;
  if (Room* room = Rooms::Find(me.server, errand->second.room); room && !me.room)
    room->notes.Of<RoomTimes>().kicked = Time::Real();
}

// One inhabitant repeats "ready" after each choice of the master, which restarts the countdown.
template <class Choice>
void RepeatReady(Session& me, const Choice&) {
  Room* room = Rooms::Of(me);
  const auto guests = room ? Occupants(*room).guests : std::vector<int>();
  if (guests.empty() || room->PlayerIn(guests.front()) != me.usersn || !room->slots[guests.front()]->ready)
    return;
  me.Ask<CS_PacketRoomReadyReq>(0, [](auto& request) { request.ready = true; });
}

const Handlers kRegulars{OnServerStart([](GameServer& server) { Every(server, kUpdatesEvery, UpdateAll); }),
                         OnInhabitantMessage(AcceptInvitation),
                         OnInhabitantMessage(NoteKick),
                         OnInhabitantMessage(RepeatReady<CS_PacketChangeMusicRes>),
                         OnInhabitantMessage(RepeatReady<CS_PacketChangeStageRes>),
                         OnInhabitantMessage(RepeatReady<CS_PacketChangeGamemodeRes>)};
const RoomListener kMakingWay{{.wantsSeat = FreeASeat}};

}  // namespace

void Regulars::StopFilling(Room& room) { room.notes.Of<RoomTimes>().wasFirstShow = true; }

bool Regulars::HasPlaceFor(Room& room, int usersn) {
  return RoomKind::Of(room).slotFor(room, usersn) || !Occupants(room).guests.empty();
}

bool Regulars::IsOnTheWay(Session& me, int room) {
  const auto errand = Errands(me.server).find(&me);
  return errand != Errands(me.server).end() && errand->second.room == room && !me.room;
}

void Regulars::LeaveRoom(Session& me) {
  Room* room = Rooms::Of(me);
  if (!room || !room->IsWaiting() || !Errands(me.server).contains(&me)) return;
  auto& rules = RoomKind::Of(*room);
  const Occupants company(*room);
  const bool goesOn = rules.outlivesMaster(*room);
  if (rules.isArranged || (!goesOn && !company.people.empty())) return;
  if (const auto heir = NextMaster(*room, company); company.master == &me && goesOn && heir) {
    Errands(me.server)[room->sessions[*heir]].hosts = company.programme;
    Rooms::MakeMaster(*room, *heir);
  }
  Errands(me.server).erase(&me);
  Rooms::Unseat(*room, room->SlotOf(me.usersn));
  Inhabitants::Release(me);
}

}  // namespace Server
