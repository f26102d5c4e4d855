// One song, from start to result: the ratings of its lines, likes, the mix, the singer's lag.
#include "client/config/rows/presentation.hpp"
#include "client/protocol/messages/karaoke.hpp"
#include "client/protocol/messages/matches.hpp"
#include "client/protocol/messages/voice.hpp"
#include "server/core/results.hpp"
#include "server/karaoke/anchors.hpp"
#include "server/player/relations.hpp"
#include "server/rooms/rewards.hpp"
#include "server/rooms/rounds.hpp"
#include "server/rooms/tally.hpp"
#include "server/shop/presents.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;
using namespace Karaoke;

namespace {

// Seconds until an unfinished song is ended: allows for a late download and long interludes.
constexpr double kBeyondSong = 10, kLongestBeyondSong = 60, kBetweenLines = 45;

// State of one song. Start replaces it as a whole and EndSong resets it, so nothing carries over.
// Between songs `singer` and `serial` are 0 and `tally` is empty; code that reads the tally must
// run during a song.
struct Turn {
  int singer = 0, serial = 0;
  int lines = 0;
  std::vector<PANJUNG> rates;  // per line sung so far
  std::optional<Tally> tally;
  int likes = 0, dislikes = 0, presents = 0;
  double began = 0, halfway = 0, lastLine = 0;  // times, by Time::Real

  // Equality is enough because Report stops adding ratings at `lines`.
  bool AreAllLinesRated() const { return std::ssize(rates) == lines; }
};

// Outlives the single turns. If the count were in Turn, the reset after each song would make
// serial numbers repeat, and old timers could end a new song.
struct MixingDesk {
  int turns = 0;
  std::map<int, PacketSongInfo> mixes;  // by player; may be set before the song
};

Turn& TurnOf(Room& room) { return room.notes.Of<Turn>(); }

// Returns the singer's score, as clients compute it for their score bar.
int ScoreOf(Room& room) {
  Turn& turn = TurnOf(room);
  // The best possible score is the number of lines times the value of a perfect line. With 20
  // lines, a value of 100 and an accuracy of 0.5, the score is 1000.
  const int best = turn.lines * room.server.catalogue.Value("SING_PERFECT2");
  return static_cast<int>(std::lround(turn.tally->Accuracy() * static_cast<float>(best)));
}

// Sends the first song's removal, which tells clients that the singer stopped.
void TellSingerStopped(Room& room) {
  // Reads the first entry, so it must run before that entry is erased.
  const AnchorSong& song = Queue(room).front();
  if (Anchors::Of(room))
    return room.Tell<CS_PacketAchorDelsongRes>([&](auto& push) {
      push.musicid = song.musicid;
      push.usersn = song.usersn;
    });
  room.Tell<CS_PacketRoomDeleteSongRes>([&](auto& push) { push.usersn = push.operte_usersn = song.usersn; });
}

// Removes a song that was disabled while it was in the queue.
void DropLostSong(Room& room, Session& singer) {
  TellSingerStopped(room);
  auto& queue = Queue(room);
  // The refund needs the entry too, so erasing comes last.
  if (Anchors::Of(room)) Anchors::PayOrRefund(room, queue.front(), false);
  queue.erase(queue.begin());
  singer.Send<CS_PacketGameStartRes>([](auto& answer) { answer.res = ERROR_OPERATE_FAILED; });
}

// Ends the song. An aborted one earns nothing; if the singer has left, it has no result either.
void EndSong(Room& room, bool isWhole) {
  // Needs a running turn, whose song is the first entry of the queue. `turn` is a reference to the
  // room's state, so the reset below takes effect for everyone.
  Turn& turn = TurnOf(room);
  // Paid requests count as sung only after half of the song.
  const bool wasSung = isWhole && Time::Real() >= turn.halfway;
  // Called for aborted songs as well, since that is how the request is refunded. A 200-second song
  // that ends after 90 seconds is refunded even if it is whole.
  const int paid = Anchors::Of(room) ? Anchors::PayOrRefund(room, Queue(room).front(), wasSung) : 0;
  auto results = Message::New<CS_PacketGameEndRes>();
  // A negative slot means that the singer is no longer in the room. The results then go out
  // without a record, but the queue and the turn are still cleared.
  if (const int slot = room.SlotOf(turn.singer); slot >= 0) {
    auto& record = *results->record.emplace_back(std::make_shared<PacketRecord>(turn.tally->Result()));
    record.slot = slot;
    record.usersn = turn.singer;
    record.score = ScoreOf(room);
    record.praise = turn.likes;
    record.negative = turn.dislikes;
    record.gifts = turn.presents;
    if (isWhole) {
      // More dislikes than likes count as 0 instead of taking popularity away: 7 likes and 2
      // dislikes give 5 times SING_PRAISE, 2 and 7 give nothing.
      record.hot = std::max(0, turn.likes - turn.dislikes) * room.server.catalogue.Value("SING_PRAISE");
      if (record.hot) Experience::GivePopularity(room.server, turn.singer, record.hot);
      // Added after GivePopularity, so that the popularity from the request appears in the result
      // without being given again here.
      record.hot += paid;
      PayRewards(room, results->record);
      RoomListener::CallGuarded("the end of a song", &RoomHooks::roundEnds, room, results->record);
    } else {
      record.star_num = record.star_desc = 0;
      TellSingerStopped(room);
    }
  }
  Queue(room).erase(Queue(room).begin());
  // Comes before Rounds::Close, so that Singer and Serial already return 0 when the round closes.
  turn = {};
  Rounds::Close(room, results);
}

// Ends the song if the client does not report its end.
void EndUnreportedSong(Room& room, int serial, double latest) {
  Turn& turn = TurnOf(room);
  // A timer cannot be recalled here, so one from an earlier song recognises by the serial number
  // that it is out of date.
  if (turn.serial != serial) return;
  // Each rated line extends the wait, up to `latest`. For a 200-second song, the first check comes
  // at 210. If the last line came at 190, the limit is 235; a line at 230 would move it to 260,
  // not 275.
  const double left = std::min(latest, turn.lastLine + kBetweenLines) - Time::Real();
  if (left <= 0) return EndSong(room, turn.AreAllLinesRated());
  room.After(left, [=](Room& room) { EndUnreportedSong(room, serial, latest); });
}

// Shared by likes and dislikes: `votes` selects the counter in Turn. The room learns who voted,
// not the new total.
template <class Push>
void Vote(Room& room, Session& player, int Turn::* votes) {
  constexpr double kSlack = 1;  // clients start their cooldown when sending
  Require(Singer(room), kNobodySings);
  Require(Singer(room) != player.usersn, ERROR_MEDIA_PRAISELIMIT);
  Require(!Relations::HasBlocked(room.server, Singer(room), player.usersn), ERROR_SOCIAL_BLACKLIST_EXIST);
  // Both kinds of vote use the key "vote" and so share one cooldown. With a COMMENT_CD of 5, the
  // server allows one vote in 4 seconds.
  Require(player.IsWithinRateLimit("vote", 1, room.server.catalogue.Value("COMMENT_CD") - kSlack),
          kVotesTooFast);
  ++(TurnOf(room).*votes);
  room.Tell<Push>([&](auto& push) { push.slot = room.SlotOf(player.usersn); });
}

void LikeSinger(Room& room, Session& player, const CS_PacketRoomPraiseReq&) {
  Vote<CS_PacketRoomPraiseRes>(room, player, &Turn::likes);
}

void DislikeSinger(Room& room, Session& player, const CS_PacketRoomNegativeReq&) {
  Vote<CS_PacketRoomNegativeRes>(room, player, &Turn::dislikes);
}

void CountPresent(Session& giver, const PresentHandedOver& present) {
  Room* room = Rooms::Of(giver);
  // Only presents for the current singer count, and only from givers in the same room.
  if (!room || Singer(*room) != present.target) return;
  int& count = TurnOf(*room).presents;
  // Adds no more than still fits: at 3 below INT32_MAX, a present of 10 adds 3.
  count += std::min(present.count, INT32_MAX - count);
}

PacketSongInfo DefaultMix(GameServer& server) {
  PacketSongInfo mix;
  for (auto& row : server.Rows<VideoSoundSet>("VideoSoundSet")) {
    // Volumes are sent as a share of their range, from 0 to 1: a default of 50 between 0 and 200
    // becomes 0.25. The switch and the reverb type use the plain default instead.
    const float share = InverseLerp(row.mini_val, row.max_val, row.default_val);
    if (row.id == "voice_volume") mix.voice_volume = share;
    if (row.id == "accompany_volume") mix.accompany_volume = share;
    if (row.id == "surround_switch") mix.arround_increase = row.default_val == 1;
    if (row.id == "reverb_type") mix.sound_effect = static_cast<int>(row.default_val);
  }
  return mix;
}

// Falls back to the configured defaults if the singer has set no mix. The message holds a copy, so
// later changes do not reach into it.
std::shared_ptr<CS_PacketSetSongReq> SingersMix(Room& room) {
  auto& mixes = room.notes.Of<MixingDesk>().mixes;
  const auto set = mixes.find(Singer(room));
  auto push = Message::New<CS_PacketSetSongReq>();
  push->song_info =
      std::make_shared<PacketSongInfo>(set != mixes.end() ? set->second : DefaultMix(room.server));
  return push;
}

void SetSoundMix(Room& room, Session& player, const CS_PacketSetSongReq& request) {
  constexpr int kLastReverb = 3;
  constexpr double kBetweenChanges = 0.2;  // seconds; sliders send each movement
  // Also refuses NaN, for which both comparisons are false.
  auto isVolume = [](float volume) { return volume >= 0 && volume <= 1; };
  auto& mix = request.song_info;
  if (!room.IsForSinging() || !mix || !isVolume(mix->voice_volume) || !isVolume(mix->accompany_volume) ||
      mix->sound_effect < 0 || mix->sound_effect > kLastReverb)
    return;
  // Stored at once, even if the player is not singing, so a mix chosen while waiting applies when
  // their turn comes.
  room.notes.Of<MixingDesk>().mixes[player.usersn] = *mix;
  // Looks up the room, the singer and the mix when it runs instead of capturing them, so it sends
  // the latest mix, and nothing if the player no longer sings.
  player.RunRateLimited("mix", kBetweenChanges, [](Session& player) {
    if (Room* room = Rooms::Of(player); room && Singer(*room) == player.usersn)
      room->Tell(*SingersMix(*room), &player);
  });
}

void SendSoundMix(Room& room, Session& player, const CS_PacketSetSongRes&) {
  if (!Singer(room)) return;
  auto push = SingersMix(room);
  // Only this answer carries the seconds since the song began; the updates from SetSoundMix leave
  // `sung` alone.
  push->sung = static_cast<float>(Time::Real() - TurnOf(room).began);
  player.Send(*push);
}

void ForwardLag(Room& room, Session& player, const CS_PacketIAMKAReq& request) {
  constexpr int kWorst = 2, kTimes = 2, kSeconds = 1;
  // In an anchor's room the anchor may report lag between songs too.
  if (player.usersn != Singer(room) && player.usersn != Anchors::Of(room)) return;
  if (!player.IsWithinRateLimit("lag", kTimes, kSeconds)) return;
  room.Tell<CS_PacketIAMKARes>([&](auto& push) {
    push.usersn = player.usersn;
    push.level = std::clamp(request.level, 0, kWorst);
  });
}

// EndSong takes the current song off the queue; any other song of the same player must go as well.
// An anchor's room returns before that, because its entries belong to those who requested them.
void RemoveSinger(Room& room, int usersn) {
  room.notes.Of<MixingDesk>().mixes.erase(usersn);
  if (Singer(room) != usersn) return;
  EndSong(room, false);
  if (Anchors::Of(room)) return;
  std::erase_if(Queue(room), [&](auto& song) { return song.usersn == usersn; });
  TellQueue(room);
}

const RoomListener kGoingOn{{.left = RemoveSinger}};
const Handlers kTurns{
    InRoom<CS_PacketRoomPraiseRes>(LikeSinger), InRoom<CS_PacketRoomNegativeRes>(DislikeSinger),
    InRoom<CS_PacketSetSongReq>(SetSoundMix),   InRoom<CS_PacketSetSongReq>(SendSoundMix),
    InRoom<CS_PacketIAMKARes>(ForwardLag),      When(CountPresent)};

}  // namespace

int Karaoke::Singer(Room& room) { return TurnOf(room).singer; }
int Karaoke::Serial(Room& room) { return TurnOf(room).serial; }

void Karaoke::Start(Room& room, Session& player, const CS_PacketGameStartReq&) {
  auto& queue = Queue(room);
  // In karaoke the owner of the first song must start it; in an anchor's room the anchor does,
  // whoever asked for the song. The test for an empty queue must come first, since `front` needs
  // an entry.
  Require(!queue.empty() && player.usersn == (Anchors::Of(room) ? Anchors::Of(room) : queue.front().usersn),
          kSomebodyElsesTurn);
  auto* song = Song(room.server, queue.front().musicid);
  if (!song) return DropLostSong(room, player);
  ChartOutline lines;  // each line counts as one note
  lines.notes.resize(song->notes);
  // Incremented before use, so the first song has number 1 and 0 keeps meaning that nobody sings.
  const int serial = ++room.notes.Of<MixingDesk>().turns;
  TurnOf(room) = {.singer = player.usersn, .serial = serial, .lines = song->notes, .tally = Tally(lines)};
  TurnOf(room).began = Time::Real();
  TurnOf(room).halfway = Time::Real() + song->duration / 2.0;
  room.info.musicid = song->id;
  room.info.state = FIELD_STATE::FIELD_STATE_PLAYING;
  TellQueue(room);  // syncs the queue of clients that still show results
  auto push = Message::New<CS_PacketGameStartRes>();
  push->gamemode = static_cast<int>(room.info.gamemode);
  push->randseed = push->randnotes = serial;  // clients recognise a repeated start by these
  Rounds::TellReliably(room, push);
  const double over = Time::Real() + song->duration;
  // Captures the serial number by value, since the turn may have been replaced by the time this
  // runs.
  room.After(song->duration + kBeyondSong,
             [=](Room& room) { EndUnreportedSong(room, serial, over + kLongestBeyondSong); });
  Rooms::UpdateLobby(room);
}

// Counts ratings. An empty report asks for those so far: after reconnecting, the client repeats the rest.
void Karaoke::Report(Room& room, Session& player, const PacketInGameEcho& echo) {
  Turn& turn = TurnOf(room);
  if (turn.singer != player.usersn) return;
  auto told = std::make_shared<PacketInGameEcho>();
  for (PANJUNG rate : echo.panding) {
    // Stops at the first invalid or surplus rating and drops the rest of the report. With 9 of 10
    // lines rated, a report of three counts only its first.
    if (turn.AreAllLinesRated() || rate < PANJUNG::MISS || rate > PANJUNG::PERFECT) break;
    turn.rates.push_back(rate);
    turn.tally->Count(rate);
    told->panding.push_back(rate);
  }
  const bool asks = echo.panding.empty();
  // The answer to an empty report goes to the singer alone and leaves `lastLine` unchanged, so
  // asking does not postpone the end of an abandoned song.
  if (asks) told->panding = turn.rates;
  if (told->panding.empty() && !asks) return;
  told->score = ScoreOf(room);
  told->combo = turn.tally->Combo();
  told->isoriginal = echo.isoriginal;
  auto push = Message::New<CS_PacketGameInGameRes>();
  push->slot = room.SlotOf(player.usersn);
  push->echo = told;
  if (asks) return player.Send(*push);
  turn.lastLine = Time::Real();
  room.Tell(*push);
}

void Karaoke::Finish(Room& room, Session& player, bool isStopped) {
  // A singer who stops after the last rated line, for example during the closing music, still gets
  // a full result. A report that arrives after the song has ended finds no singer and changes
  // nothing.
  if (Singer(room) == player.usersn) EndSong(room, !isStopped || TurnOf(room).AreAllLinesRated());
}

}  // namespace Server
