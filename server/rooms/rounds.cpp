/*
 * Takes a round of dancing from the master's start through loading and playing to the results.
 * Start records the dancers, Begin lets them dance once all have loaded or the loading time is up,
 * and reports from clients feed each dancer's tally. The round ends when the dancers have
 * finished, or by a timer some time after the music; Close then returns the room to waiting.
 * Handlers and timers share one Round in the room's notes.
 */
#include "server/rooms/rounds.hpp"

#include "client/protocol/messages/matches.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "engine/base/random.hpp"
#include "server/rooms/choices.hpp"
#include "server/rooms/kinds.hpp"
#include "server/rooms/rewards.hpp"
#include "server/rooms/tally.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;
using enum FIELD_STATE;

namespace {

// Limits in seconds, and the number of faces.
constexpr double kLongestLoading = 25, kLongestBeyondSong = 30;
constexpr double kLongestLesson = 1800;  // the lesson waits at every note
constexpr int kFaces = 4;

// The judgements are kept beside the tally because a reconnecting client asks for them, and their
// number helps to tell whether the dance is over.
struct Dancer {
  Tally tally;
  std::vector<PANJUNG> judgements{};  // all that were reported
  bool finished = false;
  bool inStep = false;  // no miss in the latest report
};

// A `serial` of 0 means that no round runs. `ends` stays 0 until Begin sets it, which is how other
// functions know that the music has not started.
struct Round {
  int serial = 0;
  ChartOutline chart;
  double seconds = 0, ends = 0;   // length and end time of the music
  std::map<int, Dancer> dancers;  // by player
  std::set<int> loaded;           // players who have loaded the song, watchers too
  std::set<TEAMIDX> hearts;       // couples that are in step
};

// The round's latest message to each player, who would wait for ever without it.
struct Latest {
  std::map<int, std::shared_ptr<Message>> push;  // by player
};

// Counts for the whole server and is raised before use, so the first serial is 1 and 0 stays free
// for "no round".
struct RoundCounter {
  int count = 0;
};

Round& RoundOf(Room& room) { return room.notes.Of<Round>(); }

// Runs `job` after `seconds`, unless the round ends first.
void AfterInRound(Room& room, double seconds, void (*job)(Room&)) {
  // If round 7 ends early and round 8 starts, the timer of round 7 finds serial 8 and does
  // nothing.
  room.After(seconds, [serial = Rounds::Serial(room), job](Room& room) {
    if (Rounds::Serial(room) == serial) job(room);
  });
}

// Sends `push`, and again after each reconnect: the connection may have been dead before the server noticed.
void SendReliably(Room& room, int usersn, std::shared_ptr<Message> push) {
  // The player must be in the room, or the slot would be -1. Without a session the message is only
  // stored, replacing the one before, and ResendLatest delivers it.
  if (Session* player = room.sessions[room.SlotOf(usersn)]) player->Send(*push);
  room.notes.Of<Latest>().push[usersn] = std::move(push);
}

void End(Room& room) {
  auto results = Message::New<CS_PacketGameEndRes>();
  auto& records = results->record;
  for (int slot : room.DancerSlots()) {
    // Every seated dancer must have an entry in the round; `at` throws otherwise.
    auto& tally = RoundOf(room).dancers.at(room.PlayerIn(slot)).tally;
    auto& record = *records.emplace_back(std::make_shared<PacketRecord>(tally.Result()));
    record.slot = slot;
    record.usersn = room.PlayerIn(slot);
  }
  // Puts the highest score first, as PayRewards and the listeners expect. Equal scores stay in the
  // order of slots.
  std::ranges::stable_sort(records, std::greater(), &PacketRecord::score);
  PayRewards(room, records);
  RoomListener::CallGuarded("the end of a round", &RoomHooks::roundEnds, room, records);
  Rounds::Close(room, results);
}

// Opens a newcomer's first room, which the guide has locked without a password.
void Unlock(Room& room) {
  Rooms::SetPassword(room, "");
  room.Tell<CS_PacketRoomModifyRes>([&](auto& push) { push.name = room.info.roomname; });
}

void LetDance(Room& room, int usersn) {
  RoomListener::Call(&RoomHooks::danceBegins, room, usersn);
  SendReliably(room, usersn, Message::New<CS_PacketGameSyncRes>());
}

void Begin(Room& room) {
  // Both the last dancer to load and the loading timer lead here; whichever comes second finds the
  // state changed and stops.
  if (room.info.state != FIELD_STATE_START) return;
  room.info.state = FIELD_STATE_PLAYING;
  room.info.musicid = Choices::SongToDance(room);  // may replace the lesson's song
  // Watchers who missed the start do not get it again: they wait for the next round.
  std::erase_if(room.notes.Of<Latest>().push,
                [&](auto& each) { return !RoundOf(room).dancers.contains(each.first); });
  // Those who load later are let in by NoteLoaded.
  for (int usersn : RoundOf(room).loaded) LetDance(room, usersn);
  RoundOf(room).ends = Time::Real() + RoundOf(room).seconds;
  // Ends the round even if a client stops reporting: a song of 180 seconds is cut off after 210.
  AfterInRound(room, RoundOf(room).seconds + kLongestBeyondSong, End);
  Rooms::UpdateLobby(room);
}

void BeginOrEnd(Room& room) {
  Round& round = RoundOf(room);
  // After the music, does not wait for dancers who never loaded.
  const bool isOver = round.ends && Time::Real() >= round.ends;
  // Tested before the start, and true if no dancers are left, so the round also ends when the last
  // one leaves.
  if (std::ranges::all_of(round.dancers, [&](auto& each) {
        return each.second.finished || (isOver && !round.loaded.contains(each.first));
      }))
    return End(room);
  if (std::ranges::all_of(round.dancers, [&](auto& each) { return round.loaded.contains(each.first); }))
    Begin(room);
}

// Refuses watchers, dancers who have finished, and anybody while the round is still loading.
Dancer& RequireDancer(Room& room, Session& player) {
  auto found = RoundOf(room).dancers.find(player.usersn);
  Require(room.info.state == FIELD_STATE_PLAYING && found != RoundOf(room).dancers.end() &&
              !found->second.finished,
          ERROR_OPERATE_FAILED);
  return found->second;
}

void StartByMaster(Room& room, Session& player, const CS_PacketGameStartReq& request) {
  Require(room.IsWaiting(), ERROR_ROOMENTER_NOT_STATE);
  auto& rules = RoomKind::Of(room);
  // A kind with its own start takes over here, so it has to make the checks below itself.
  if (rules.start) return rules.start(room, player, request);
  Require(rules.isRuled && rules.hasRounds, ERROR_OPERATE_FAILED);
  Rounds::RequireReady(room, player);
  // Start refuses if it finds no song, so a lost one is replaced first.
  Choices::ReplaceLostSong(room);
  Rounds::Start(room);
}

void NoteLoaded(Room& room, Session& player, const CS_PacketGameSyncReq&) {
  if (!Rounds::IsRunning(room)) return;
  RoundOf(room).loaded.insert(player.usersn);  // reported again after reconnecting
  // The music is already running, so a late or reconnected player joins at once and does not wait
  // for the others.
  if (room.info.state == FIELD_STATE_PLAYING) return LetDance(room, player.usersn);
  BeginOrEnd(room);
}

// Overwrites the score and combo in the client's echo with those of the server's tally. The rest
// of the echo is passed on as it came.
std::shared_ptr<Message> MakeScoreMessage(Room& room, int usersn, const Tally& tally, PacketInGameEcho echo) {
  echo.score = tally.Score();
  echo.combo = tally.Combo();
  auto push = Message::New<CS_PacketGameInGameRes>();
  push->slot = room.SlotOf(usersn);
  push->echo = std::make_shared<PacketInGameEcho>(std::move(echo));
  return push;
}

void TellCoupleHeart(Room& room, int one, int other, bool isThere) {
  room.Tell<CS_PacketRoomNotesSameTriggerRes>([&](auto& push) {
    push.preusersn = one;
    push.backusersn = other;
    // PERFECT stands for showing the heart and DECISION_COUNT for removing it.
    push.panding = isThere ? PANJUNG::PERFECT : PANJUNG::DECISION_COUNT;
  });
}

// Shows a heart over a couple while both hit their notes.
void UpdateCoupleHeart(Room& room, int usersn) {
  Round& round = RoundOf(room);
  const TEAMIDX team = room.slots[room.SlotOf(usersn)]->teamidx;
  for (auto& [partner, dancer] : round.dancers) {
    if (partner == usersn || room.slots[room.SlotOf(partner)]->teamidx != team) continue;
    const bool together = dancer.inStep && round.dancers.at(usersn).inStep;
    // Goes on only if the heart changes: `insert` reports false if it was already there, and
    // `erase` gives 0 if there was none. So steady dancing sends no repeated messages.
    if (together ? !round.hearts.insert(team).second : !round.hearts.erase(team)) return;
    TellCoupleHeart(room, usersn, partner, together);
  }
}

// Removes a couple's heart when one partner has left.
void RemoveLoneHearts(Room& room) {
  // Needs the player who left to be out of `dancers` already, so that the partner stands alone in
  // the team. With nobody else to name, the message names the partner twice.
  Round& round = RoundOf(room);
  std::map<TEAMIDX, std::vector<int>> couples;
  for (auto& [usersn, dancer] : round.dancers)
    couples[room.slots[room.SlotOf(usersn)]->teamidx].push_back(usersn);
  for (auto& [team, dancers] : couples)
    if (dancers.size() == 1 && round.hearts.erase(team)) TellCoupleHeart(room, dancers[0], dancers[0], false);
}

// Answers an empty report with all judgements so far: after reconnecting, the client repeats the rest.
void SendJudgements(Room& room, Session& player) {
  // Does not use RequireDancer, so a dancer who has finished can ask as well.
  auto found = RoundOf(room).dancers.find(player.usersn);
  Require(found != RoundOf(room).dancers.end(), ERROR_OPERATE_FAILED);
  PacketInGameEcho echo;
  echo.panding = found->second.judgements;
  player.Send(*MakeScoreMessage(room, player.usersn, found->second.tally, std::move(echo)));
}

void Report(Room& room, Session& player, const CS_PacketGameInGameReq& request) {
  constexpr std::size_t kMostAtOnce = 2000, kMostInRound = 20000;
  if (!request.echo || request.echo->panding.size() > kMostAtOnce) return;
  // A kind with its own report handles everything itself; the tally and the judgements here stay
  // untouched.
  if (auto report = RoomKind::Of(room).report) return report(room, player, *request.echo);
  // An empty report with `isshowtime` set is an ordinary one and goes on below.
  if (request.echo->panding.empty() && !request.echo->isshowtime) return SendJudgements(room, player);
  Dancer& dancer = RequireDancer(room, player);
  // Reporting implies having loaded.
  RoundOf(room).loaded.insert(player.usersn);
  RoomListener::Call(&RoomHooks::danceBegins, room, player.usersn);
  auto& judgements = request.echo->panding;
  // Checked before adding: with 20000 stored, a last report of 2000 still fits, so the list stays
  // within 22000.
  if (dancer.judgements.size() > kMostInRound) return;
  dancer.judgements.insert(dancer.judgements.end(), judgements.begin(), judgements.end());
  for (PANJUNG judgement : judgements) dancer.tally.Count(judgement);
  room.Tell(*MakeScoreMessage(room, player.usersn, dancer.tally, *request.echo));
  // An empty report says nothing about the step, so the heart stays as it is.
  if (judgements.empty() || room.info.teammode != kCouples) return;
  // A single miss in the report puts the dancer out of step until a later one without misses.
  dancer.inStep = !std::ranges::count(judgements, PANJUNG::MISS);
  UpdateCoupleHeart(room, player.usersn);
}

void ShowCombo(Room& room, Session& player, const CS_PacketSendComboReq& request) {
  RequireDancer(room, player);
  room.Tell<CS_PacketSendComboRes>([&](auto& push) {
    push.usersn = player.usersn;
    push.num = request.num;
  });
}

void TellShowTime(Room& room, Session& player, const CS_PacketSendShowtimeReq& request) {
  Tally& tally = RequireDancer(room, player).tally;
  // Tells the room nothing if the tally does not accept this show time.
  if (!tally.CountShowTime(request.order, request.isok)) return;
  room.Tell<CS_PacketSendShowtimeRes>([&](auto& push) {
    push.usersn = player.usersn;
    push.order = request.order;
    push.isok = request.isok;
    push.isfinal = request.isfinal;
  });
  PacketInGameEcho echo;
  echo.isshowtime = true;
  // Only a successful show time is followed by a new score.
  if (request.isok) room.Tell(*MakeScoreMessage(room, player.usersn, tally, echo));
}

void ShowFace(Room& room, Session& player, const CS_PacketSendFaceReq& request) {
  if (!RoundOf(room).dancers.contains(player.usersn) || request.faceid < 1 || request.faceid > kFaces) return;
  room.Tell<CS_PacketSendFaceRes>([&](auto& push) {
    push.usersn = player.usersn;
    push.faceid = request.faceid;
  });
}

// A disconnected dancer counts as a person, since only a connected session can show that it is an
// inhabitant.
bool DoesAnotherPersonDance(Room& room, int usersn) {
  return std::ranges::any_of(RoundOf(room).dancers, [&](auto& each) {
    Session* player = room.sessions[room.SlotOf(each.first)];
    return each.first != usersn && !each.second.finished && !(player && player->isInhabitant);
  });
}

// True once `dancer` has finished, or the last note is over.
// Counts judgements and checks the time, since held notes are judged several times.
bool HasDancedAll(const Round& round, const Dancer& dancer) {
  // Notes are in milliseconds, and `ends - seconds` is when the music began. If it began at 1000
  // and the last note is at 170000, the dance is over from 1170 on, given at least as many
  // judgements as notes. While loading, `ends` is 0 and the answer is false.
  const auto& notes = round.chart.notes;
  const double last = notes.empty() ? 0 : std::ranges::max(notes) / 1000.0;
  const bool isLastNoteOver =
      dancer.judgements.size() >= notes.size() && Time::Real() >= round.ends - round.seconds + last;
  return round.ends && (dancer.finished || isLastNoteOver);
}

// Ends a dancer's round. A score of 0 means giving up, unless the last note is over.
// While the round loads, 0 means that the client cannot play the song.
// If no other dancer is left then, the round ends without results. While loading, inhabitants do not count.
void Finish(Room& room, Session& player, const CS_PacketGameEndReq& request) {
  if (auto finish = RoomKind::Of(room).finish) return finish(room, player, request.score == 0);
  Round& round = RoundOf(room);
  const auto dancer = round.dancers.find(player.usersn);
  const bool givesUp =
      request.score == 0 && dancer != round.dancers.end() && !HasDancedAll(round, dancer->second);
  const bool standsDown = givesUp && room.info.state == FIELD_STATE_START;
  // The player who gives up is left out of the message; the others get results without records.
  if ((givesUp && round.dancers.size() == 1) || (standsDown && !DoesAnotherPersonDance(room, player.usersn)))
    return Rounds::Close(room, Message::New<CS_PacketGameEndRes>(), player.usersn);
  // Marks a dancer who cannot play as loaded, so the others need not wait for them. RequireDancer
  // would refuse here, because the round is not playing yet.
  if (standsDown) round.loaded.insert(player.usersn);
  (standsDown ? dancer->second : RequireDancer(room, player)).finished = true;
  // A finished dancer who reconnects must not be sent the start again.
  room.notes.Of<Latest>().push.erase(player.usersn);
  BeginOrEnd(room);
}

const Handlers kRounds{
    InRoom<CS_PacketGameStartRes>(StartByMaster),
    InRoom<CS_PacketGameSyncRes>(NoteLoaded),
    InRoom<CS_PacketGameInGameRes>(Report),
    InRoom<CS_PacketSendComboRes>(ShowCombo),
    InRoom<CS_PacketSendShowtimeRes>(TellShowTime),
    InRoom<CS_PacketSendFaceRes>(ShowFace),
    InRoom<CS_PacketGameEndRes>(Finish),
};

}  // namespace

void Rounds::RequireReady(Room& room, Session& player) {
  Require(room.info.mastersn == player.usersn, kNoLongerHost);
  Require(room.AllAreReady(), kNotAllReady);
  Require(room.TeamsAreFair(), kTeamsUneven);
}

void Rounds::Start(Room& room) {
  const int danced = Choices::SongToDance(room);
  auto* song = Choices::Song(room.server, danced, room.Mode());
  auto* chart = FindChart(room.server, danced, room.Mode(), room.info.diff);
  // The last refusal before the round is written, so a failed check leaves the room as it was.
  Require(song && chart && room.IsWaiting(), ERROR_OPERATE_FAILED);
  Round& round = RoundOf(room);
  round.serial = ++room.server.notes.Of<RoundCounter>().count;
  round.chart = *chart;
  round.seconds = Choices::IsLesson(*song) ? kLongestLesson : song->duration;
  // The dancers are fixed here. Others in the room may load the song, but the round does not wait
  // for them.
  for (int slot : room.DancerSlots()) round.dancers.emplace(room.PlayerIn(slot), Dancer{Tally(*chart)});
  room.info.state = FIELD_STATE_START;
  RoomListener::Call(&RoomHooks::changesState, room);
  auto push = Message::New<CS_PacketGameStartRes>();
  push->gamemode = static_cast<int>(room.info.gamemode);
  // All players get the same message, and so the same seeds.
  push->randseed = Random(0, INT32_MAX);
  push->randnotes = Random(0, INT32_MAX);
  TellReliably(room, push);
  AfterInRound(room, kLongestLoading, Begin);
  Rooms::UpdateLobby(room);
}

// Gives null if the song has no chart for this mode and difficulty.
const ChartOutline* Rounds::FindChart(GameServer& server, int song, int mode, int diff) {
  for (auto& chart : server.Rows<ChartOutline>("outlines"))
    if (chart.song == song && chart.mode == mode && chart.diff == diff) return &chart;
  return nullptr;
}

bool Rounds::IsRunning(Room& room) { return Serial(room) != 0; }
int Rounds::Serial(Room& room) { return RoundOf(room).serial; }
const ChartOutline& Rounds::Chart(Room& room) { return RoundOf(room).chart; }

void Rounds::Close(Room& room, std::shared_ptr<Message> results, int except) {
  // Clearing the round sets its serial to 0, which disarms its timers and lets the listeners below
  // see that no round is running.
  RoundOf(room) = {};
  // Must come before the results are sent, because sending stores them here for players who
  // reconnect.
  room.notes.Of<Latest>() = {};
  if (room.isFirstShow) Unlock(room);
  room.info.state = FIELD_STATE_WAIT;
  RoomListener::Call(&RoomHooks::changesState, room);
  for (auto& slot : room.slots) {
    slot->ready = false;
    if (slot->baseinfo && slot->baseinfo->usersn != except)
      SendReliably(room, slot->baseinfo->usersn, results);
  }
  Rooms::UpdateLobby(room);
}

void Rounds::EndNow(Room& room) {
  if (IsRunning(room)) End(room);
}

// Unseat calls this when the slot is already empty, so the player must be out of `dancers` before
// the functions below look up slots. Returning for others matters too: without a round, BeginOrEnd
// would find no dancers and end one.
void Rounds::RemoveDancer(Room& room, int usersn) {
  room.notes.Of<Latest>().push.erase(usersn);
  RoundOf(room).loaded.erase(usersn);
  if (!RoundOf(room).dancers.erase(usersn)) return;
  RemoveLoneHearts(room);
  BeginOrEnd(room);
}

void Rounds::LeaveRound(Room& room, Session& player) {
  if (room.info.state != FIELD_STATE_PLAYING) return;
  Round& round = RoundOf(room);
  const auto dancer = round.dancers.find(player.usersn);
  const bool dances = dancer != round.dancers.end() && !dancer->second.finished;
  if (dances) {
    // Takes the couple's heart away while the dancer is still in the round.
    dancer->second.inStep = false;
    if (room.info.teammode == kCouples) UpdateCoupleHeart(room, player.usersn);
  }
  // A kind with its own finish is told even if the player was not dancing. Finish may close the
  // round, so `dancer` must not be used after it.
  if (dances || RoomKind::Of(room).finish) Finish(room, player, {});
  // Forgets the start of the round: sent again, it would make the client load the stage twice.
  room.notes.Of<Latest>().push.erase(player.usersn);
}

// Includes disconnected players, for whom the message waits until they are back.
void Rounds::TellReliably(Room& room, std::shared_ptr<Message> push) {
  for (auto& slot : room.slots)
    if (slot->baseinfo) SendReliably(room, slot->baseinfo->usersn, push);
}

void Rounds::ResendLatest(Session& player) {
  Room* room = Rooms::Of(player);
  if (!room) return;
  auto& latest = room->notes.Of<Latest>().push;
  // The message stays stored, so it is sent again after each further reconnect until another
  // replaces it or it is dropped.
  if (auto found = latest.find(player.usersn); found != latest.end()) player.Send(*found->second);
}

}  // namespace Server
