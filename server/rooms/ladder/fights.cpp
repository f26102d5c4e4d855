/*
 * Runs one ladder match in a private duel room, from seating two fighters to emptying the room.
 * BeginFight draws the settings, opens and fills the room and schedules Start; a departure then
 * arrives at CancelOrForfeit and a finished round at CountPoints. They share the room's Fight,
 * whose isOver flag separates a match that can still be scored from one that is settled. Once it
 * is set, what remains is to get the fighters out.
 */
#include "server/rooms/ladder/fights.hpp"

#include "client/protocol/messages/matches.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "server/core/chance.hpp"
#include "server/core/days.hpp"
#include "server/core/rate_limits.hpp"
#include "server/player/portrait.hpp"
#include "server/rooms/choices.hpp"
#include "server/rooms/kinds.hpp"
#include "server/rooms/ladder/standings.hpp"
#include "server/rooms/rounds.hpp"
#include "server/town/inhabitants.hpp"

namespace Server {

using namespace Qm;

namespace {

// Seconds: to see the rival before the start; for a client to leave by itself after the rival; for an
// inhabitant to stay after the result.
constexpr double kUntilTheStart = 2.5, kToLeave = 1, kReadsTheResult = 15;
constexpr int kRivalHasLeft = 1;  // reason for a kick

struct Fight {
  std::array<int, 2> fighters{};
  bool isOver = false;      // scored or called off
  bool isWalkOver = false;  // one fighter has quit
  // The comparison serves as the index: with fighters {7, 9}, RivalOf(7) reads fighters[1], which
  // is 9, and RivalOf(9) reads fighters[0]. Any other number also yields fighters[0], so pass only
  // a fighter's.
  int RivalOf(int usersn) const { return fighters[fighters[0] == usersn]; }
};

constexpr int kMostFlights = 3, kFlightsRemembered = 10 * kMinute;
std::string EarlyLeavingKey(GameServer& server, int usersn) {
  return "flights from the ladder to " + server.accounts.LastAddressOf(usersn);
}

// Null in rooms of other kinds, which the listeners below test first. Start and BeginFight use the
// result unchecked, as they handle ladder rooms only.
Fight* FightIn(Room& room) {
  return room.info.roomkind == ROOMKIND::ROOMKIND_LADDER ? &room.notes.Of<Fight>() : nullptr;
}

// Draws mode and song. `points` are the lower fighter's, whose rung sets the difficulty.
PacketRoomInfo PickSettings(GameServer& server, int points) {
  constexpr int kLadderFamily = 3;
  auto& modes = server.notes.Of<Ladder::Modes>().drawnFrom;
  const int mode = PickRandom(modes);
  const std::string diff = Ladder::Rung(server, points).diff;
  PacketRoomInfo settings;
  settings.roomkind = ROOMKIND::ROOMKIND_LADDER;
  settings.gamemode = static_cast<GAMEMODE>(kLadderFamily * kModesInFamily + mode);
  settings.musicid = Choices::PickRandomSong(server, mode);
  // Any text other than easy or hard selects the step after kEasy.
  settings.diff = diff == "easy" ? Choices::kEasy : diff == "hard" ? Choices::kHard : Choices::kEasy + 1;
  settings.stageid = server.catalogue.Value("LADDER_STAGE");
  // Fails before the room is opened, because BeginFight passes this result to Rooms::Open.
  Require(settings.musicid, ret_error_code::ERROR_LADDER_PP_FAILED);
  return settings;
}

void Introduce(Room& room, Session& player, const PacketBaseInfo& rival) {
  player.Send<CS_PacketLadderPPRes>([&](auto& push) {
    push.ready = true;
    push.res = ret_error_code::ERROR_LADDER_PP_NOTICE;
    push.ismaster = room.info.mastersn == player.usersn;
    FillPlayerFields(push, rival);
    push.ladderpoint = rival.ladderpoint;
    push.channelno = room.place.channel;
    push.roomno = room.Number();
    push.gamemode = room.info.gamemode;
    push.songid = room.info.musicid;
  });
  player.Send<CS_PacketRoomEnterRes>([&](auto& push) { push.roominfo = Rooms::Info(room); });
}

// Kicks one player per job, since the room closes with the last one.
void KickAll(Room& room) {
  // With two fighters, the first job queues a second and kicks the last slot; the second finds one
  // slot, queues nothing and kicks that one. At least one dancer must be left, as back() needs an
  // element.
  auto slots = room.DancerSlots();
  if (slots.size() > 1) room.After(0, KickAll);
  Rooms::Kick(room, slots.back(), kRivalHasLeft);
}

void Start(Room& room) {
  if (FightIn(room)->isOver) return;
  try {
    Rounds::Start(room);
  } catch (const Refusal&) {
    LogError(Format("The ladder has drawn song {0}, which lacks its chart", room.info.musicid));
    // Set before the kicks, so that the departures that follow are not counted as flights in
    // CancelOrForfeit.
    FightIn(room)->isOver = true;
    KickAll(room);
  }
}

void SendInhabitantsHome(Room& room) {
  for (Session* player : room.sessions)
    if (player && player->isInhabitant) player->Ask<CS_PacketRoomLeaveReq>(0);
}

// Leaving before the music calls the fight off; leaving later loses it and ends the round.
void CancelOrForfeit(Room& room, int usersn) {
  Fight* fight = FightIn(room);
  if (!fight) return;
  if (Session* player = room.server.FindPlayer(usersn); player && player->isInhabitant)
    player->After(0, Inhabitants::Release);
  if (fight->isOver) return SendInhabitantsHome(room);
  if (room.info.state != FIELD_STATE::FIELD_STATE_PLAYING) {
    fight->isOver = true;
    room.server.notes.Of<RateLimits>().Take(EarlyLeavingKey(room.server, usersn), kMostFlights,
                                            kFlightsRemembered);
    return room.After(kToLeave, KickAll);
  }
  // The loss is booked here at once, while isOver stays false, so that CountPoints still scores
  // the records when the round ends.
  Ladder::CountFight(room.server, usersn, fight->RivalOf(usersn), Outcome::Lost);
  fight->isWalkOver = true;
  room.After(0, Rounds::EndNow);
}

void CountPoints(Room& room, std::vector<std::shared_ptr<PacketRecord>>& records) {
  Fight* fight = FightIn(room);
  // Tests and sets the flag in one step, so that a fight's records are scored once at most.
  if (!fight || std::exchange(fight->isOver, true)) return;
  // The record receives the change, not the new total: a fighter with 3 points who loses on a rung
  // that takes 10 gets -3.
  for (auto& record : records)
    record->ladderpoint = Ladder::CountFight(room.server, record->usersn, fight->RivalOf(record->usersn),
                                             OutcomeOf(room, *record, records));
  room.After(fight->isWalkOver ? 0 : kReadsTheResult, SendInhabitantsHome);
}

const RoomKind kLadder{{ROOMKIND::ROOMKIND_LADDER}, {.isPrivate = true, .isDuel = true, .isRuled = false}};
const RoomListener kFights{{.left = CancelOrForfeit, .roundEnds = CountPoints}};

}  // namespace

bool Ladder::KeepsLeaving(Session& player) {
  return player.server.notes.Of<RateLimits>().IsLimitReached(EarlyLeavingKey(player.server, player.usersn),
                                                             kMostFlights);
}

void Ladder::BeginFight(Session& master, Session& rival) {
  GameServer& server = master.server;
  const int lower = std::min(Points(server, master.usersn), Points(server, rival.usersn));
  Room& room = Rooms::Open(server, Place::Of(master), PickSettings(server, lower));
  if (Inhabitants::Reserve(rival)) {  // reserved only after all that may fail
    rival.gameServer = room.place.gameServer;
    rival.channel = room.place.channel;
  }
  FightIn(room)->fighters = {master.usersn, rival.usersn};
  Rooms::Seat(room, master, 0);
  Rooms::Seat(room, rival, 1);
  // Both are seated by now, so the room information in each introduction describes the full room.
  Introduce(room, master, Players::Base(server, rival.usersn));
  Introduce(room, rival, Players::Base(server, master.usersn));
  room.After(kUntilTheStart, Start);
}

}  // namespace Server
