/*
 * Makes the recording file of one dancer's run, from a client's upload or from an inhabitant's
 * planned performance. Validate unpacks the upload and carries just the dancer's entries over into
 * a fresh record, next to the result that the server holds. Simulate instead runs the timed
 * reports through a tally, and writes the outcome through the shared pointer in the frame, where
 * the caller reads it afterwards. Both end in EncodeRecording, whose order of fields
 * DecodeRecording relies on.
 */
#include "server/guilds/battle/recordings.hpp"

#include "client/protocol/messages/matches.hpp"
#include "client/protocol/strangers.hpp"
#include "engine/base/stream.hpp"
#include "engine/data/lzma.hpp"
#include "server/core/rate_limits.hpp"
#include "server/rooms/tally.hpp"

namespace Server {

using namespace Qm;

namespace {

constexpr std::int32_t kFormat = 3;
constexpr const char* kWrittenBy = "server";
constexpr std::uint64_t kLongestFile = 1 << 20;
constexpr std::size_t kMostEntries = 100'000;                   // includes touches of eight fingers
constexpr std::size_t kMostGroups = 4000, kMostPacked = 60000;  // `kMostPacked`: bytes, to fit into a message
// In seconds, as Simulate divides milliseconds by 1000. Bounds a group's time on both sides: from
// -600 up to, but not including, 600.
constexpr float kLongestRound = 600;

// The kinds of moves in a recording.
enum Move { Missed = 1, ShowTimeOk, ShowTimeFailed, Combo, Face };
constexpr int kHit = 1, kMiss = 2, kFaces = 4, kFinalShowTime = 999;

// Validate drops a move that fails here, without refusing the recording. A show time of 0 or 1000
// fails, while 999, which Simulate writes for the final one, passes.
bool IsValidMove(int type, int value) {
  switch (type) {
    case Missed:
      return value == kHit || value == kMiss;
    case ShowTimeOk:
    case ShowTimeFailed:
      return value > 0 && value <= kFinalShowTime;
    case Combo:
      return value >= 0;
    case Face:
      return value > 0 && value <= kFaces;
    default:
      return false;
  }
}

// DecodeRecording counts its way to the dance: one number, then four texts. Fields without content
// are thus still written, as empty texts.
Bytes EncodeRecording(const BattleRecordings::RunDetails& frame, const DanceGameBaseRecord& dance) {
  RoomInfoRecord head;
  head.date = Now();
  head.self = frame.dancer->baseinfo->usersn;
  head.roominfo = frame.room;
  head.players = {frame.dancer};
  ByteWriter file;
  file.Add(kFormat);
  file.AddText(kWrittenBy);
  file.AddText(head.Encode());
  file.AddText("");  // chart and lyrics: other dancers have them
  file.AddText("");
  file.AddText(dance.Encode());
  file.AddText("");  // data for the player's own screen in some modes
  return Bytes(std::move(file.bytes));
}

std::shared_ptr<DanceGameBaseRecord> DecodeRecording(const std::string& packed) {
  const std::string bytes = Lzma::Unpack(packed, kLongestFile);
  ByteReader file(bytes);
  file.Get<std::int32_t>();
  for (int i = 0; i < 4; ++i) file.GetText();  // skips version, room, chart, lyrics
  // Not passed to the read, so it has to be a local that is still alive while Message::Read runs.
  const StrictReading strict({.keepsUnknown = false, .mostEntries = kMostEntries});
  return Message::Read<DanceGameBaseRecord>(file.GetText());
}

// Picks the dancer's entries per group, in order of time.
template <class Group, class Entry>
void PickDancersEntries(const std::vector<std::shared_ptr<Group>>& from,
                        std::vector<std::shared_ptr<Group>>& to,
                        std::vector<std::shared_ptr<Entry>> Group::* entries,
                        const std::function<bool(Entry&)>& isHis) {
  float latest = -kLongestRound;
  for (auto& group : from) {
    // Negated so that a time that is not a number is refused, too, since comparisons with it are
    // false. Equal times are allowed: 1.5, 1.5 and 2 pass, but 2 and then 1.5 throw. The size
    // counts the groups kept so far, not those sent.
    if (!(group->time >= latest && group->time < kLongestRound) || to.size() > kMostGroups)
      throw std::runtime_error("its times make no sense");
    latest = group->time;
    auto mine = std::make_shared<Group>();
    mine->time = group->time;
    for (auto& entry : (*group).*entries)
      if (isHis(*entry)) ((*mine).*entries).push_back(entry);
    if (!((*mine).*entries).empty()) to.push_back(mine);
  }
}

}  // namespace

Bytes BattleRecordings::Validate(GameServer& server, const std::string& packed, const RunDetails& frame,
                                 ret_error_code otherwise) {
  // Read before the try, so the frame must come with both a dancer and a result.
  const int usersn = frame.dancer->baseinfo->usersn, score = frame.result->score;
  DanceGameBaseRecord dance;
  dance.results = {frame.result};
  try {
    const auto sent = DecodeRecording(packed);
    PickDancersEntries<DanceIntIntRecords, DanceIntIntRecord>(
        sent->playerScores, dance.playerScores, &DanceIntIntRecords::scores, [&](auto& entry) {
          // Entries hold the running total, so lower values are normal. With a result of 5000, an
          // entry of 5001 refuses the whole recording, but only if it is the dancer's own.
          if (entry.id == usersn && entry.value > score) throw std::runtime_error("it claims another score");
          return entry.id == usersn;
        });
    PickDancersEntries<DanceIntIntIntRecords, DanceIntIntIntRecord>(
        sent->playerAction, dance.playerAction, &DanceIntIntIntRecords::actions,
        [&](auto& entry) { return entry.id == usersn && IsValidMove(entry.type, entry.value); });
    Bytes file = EncodeRecording(frame, dance);
    // Packed just to measure it: the unpacked file is returned, and SendRecording packs it again
    // for each request.
    if (Lzma::Pack(file).size() > kMostPacked) throw std::runtime_error("nobody could fetch it");
    return file;
  } catch (const std::exception& error) {
    constexpr int kNamed = 10, kSeconds = 60;  // log no more: clients can send such files endlessly
    // The limit is shared by all players and affects the log alone; the refusal below is thrown
    // either way.
    if (server.notes.Of<RateLimits>().Take("refused recordings", kNamed, kSeconds))
      LogWarning(Format("The recording of player {0} is refused: {1}", usersn, error.what()));
    throw Refusal(otherwise);
  }
}

Bytes BattleRecordings::Simulate(const std::vector<Performers::TimedReport>& performance,
                                 const ChartOutline& chart, const RunDetails& frame) {
  const int usersn = frame.dancer->baseinfo->usersn;
  Tally tally(chart);
  DanceGameBaseRecord dance;
  auto move = [&](float time, int type, int value) {
    auto& group = *dance.playerAction.emplace_back(std::make_shared<DanceIntIntIntRecords>());
    auto& entry = *group.actions.emplace_back(std::make_shared<DanceIntIntIntRecord>());
    group.time = time;
    entry.id = usersn;
    entry.type = type;
    entry.value = value;
  };
  for (auto& [milliseconds, message] : performance) {
    const float time = static_cast<float>(milliseconds) / 1000;
    const int before = tally.Score();
    if (auto* report = dynamic_cast<const CS_PacketGameInGameReq*>(message.get())) {
      for (PANJUNG judgement : report->echo->panding) tally.Count(judgement);
      move(time, Missed, report->echo->ismiss ? kMiss : kHit);
    } else if (auto* show = dynamic_cast<const CS_PacketSendShowtimeReq*>(message.get())) {
      tally.CountShowTime(show->order, show->isok);
      move(time, show->isok ? ShowTimeOk : ShowTimeFailed, show->isfinal ? kFinalShowTime : show->order);
    } else if (auto* combo = dynamic_cast<const CS_PacketSendComboReq*>(message.get())) {
      move(time, Combo, combo->num);
    } else if (auto* face = dynamic_cast<const CS_PacketSendFaceReq*>(message.get())) {
      move(time, Face, face->faceid);
    }
    // Only a changed total is stored, and as the total: going from 1200 to 1300 adds 1300, not
    // 100.
    if (tally.Score() == before) continue;
    auto& group = *dance.playerScores.emplace_back(std::make_shared<DanceIntIntRecords>());
    auto& entry = *group.scores.emplace_back(std::make_shared<DanceIntIntRecord>());
    group.time = time;
    entry.id = usersn;
    entry.value = tally.Score();
  }
  *frame.result = tally.Result();
  // Has to follow the assignment above, which replaces the whole record.
  frame.result->usersn = usersn;
  dance.results = {frame.result};
  return EncodeRecording(frame, dance);
}

}  // namespace Server
