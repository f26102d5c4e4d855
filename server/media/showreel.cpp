// The inhabitants' shared recordings, and their comments. The list is made by tools/build/recordings.cpp.
#include <fstream>

#include "server/core/days.hpp"
#include "server/core/every.hpp"
#include "server/karaoke/karaoke.hpp"
#include "server/media/opinions.hpp"
#include "server/player/players.hpp"
#include "server/rooms/choices.hpp"
#include "server/social/rankings.hpp"
#include "server/town/inhabitants.hpp"

namespace Server {

using namespace Qm;

namespace {

constexpr int kPlainPen = 10001;
constexpr int kVisitors = 3;  // inhabitants who watch each recording of a player

// ReadList reads these six values in this order, separated by white space, so a file name cannot
// contain a space.
struct SharedRecording {
  std::string file, md5;
  int usersn = 0, song = 0, mode = 0, goals = 0;
};

struct Remark {
  const char* text;
  float time;  // seconds
};
const Remark kRemarks[] = {
    {"server_remark_start", 8},  {"server_remark_look", 13},  {"server_remark_chorus", 32},
    {"server_remark_again", 34}, {"server_remark_steps", 21}, {"server_remark_wow", 36},
    {"server_remark_hum", 27},   {"server_remark_teach", 44}, {"server_remark_end", 58},
};

std::vector<SharedRecording> ReadList(GameServer& server) {
  std::ifstream lines(Format("{0}/{1}/list.txt", server.options.content, Uploads::kShippedFolder));
  std::vector<SharedRecording> all;
  // Ends at the first value that cannot be read. A missing list gives no recordings, and a
  // malformed line drops itself and all that follow.
  for (SharedRecording one; lines >> one.file >> one.md5 >> one.usersn >> one.song >> one.mode >> one.goals;)
    all.push_back(one);
  return all;
}

// The mode decides where the song number is looked up. An unknown song gives an empty name, which
// makes ShareRecordings skip the recording.
std::string SongNameOf(GameServer& server, const SharedRecording& one) {
  if (one.mode == static_cast<int>(GAMEMODE::SINGLE_GAMEMODE_KSONG)) {
    auto* song = Karaoke::Song(server, one.song);
    return song ? song->name : "";
  }
  auto* song = Choices::Song(server, one.song, one.mode);
  return song ? song->name : "";
}

// Takes the media type from the stored upload, so the upload must exist first. `fill` runs last
// and adds what only some opinions have, such as a comment's text and time.
template <class Fill>
void SendOpinion(Session& me, int id, EVALUATE_TYPE type, Fill fill) {
  me.Ask<CS_PacketEvaluateMediaReq>(0, [&](auto& request) {
    request.type = type;
    request.media_type = static_cast<MEDIA_TYPE>(me.server.store.Get<Kept::Upload>(id).type);
    request.mediaid = static_cast<std::uint64_t>(id);
    fill(request);
  });
}

void Comment(Session& me, int id, const Remark& remark) {
  SendOpinion(me, id, EVALUATE_TYPE::EVALUATE_COMMENT, [&](auto& request) {
    // The pen's number goes before the text, as in "10001#" followed by the words.
    request.content = Format("{0}#{1}", kPlainPen, me.server.catalogue.Text(remark.text));
    request.time = remark.time;
  });
}

// Counts a play, and leaves a flower or, more rarely, an egg.
void Watch(Session& me, int id, std::size_t turn) {
  constexpr std::size_t kEggOneIn = 9;
  SendOpinion(me, id, EVALUATE_TYPE::EVALUATE_PLAY, [](auto&) {});
  // Only a multiple of nine gives an egg: turns 1 to 8 leave flowers, and turn 9 an egg.
  SendOpinion(me, id, turn % kEggOneIn ? EVALUATE_TYPE::EVALUATE_FLOWER : EVALUATE_TYPE::EVALUATE_EGG,
              [](auto&) {});
}

// Picks by position, so the same arguments give the same inhabitant while the list is unchanged.
// An owner who would visit himself is replaced by the one half the list further on: with 20
// people, turn 3 and `which` 2 give 23 % 20 = 3, or 13 if number 3 is the owner. The list must not
// be empty.
Session& PickVisitor(Session& owner, std::size_t turn, std::size_t which) {
  auto& people = Inhabitants::All(owner.server);
  Session* one = people[(turn * 7 + which) % people.size()];
  return one == &owner ? *people[(turn * 7 + which + people.size() / 2) % people.size()] : *one;
}

constexpr std::size_t kRemarksEach = 4;

// Takes four successive remarks, so none repeats on one recording. With nine remarks, turn 1 uses
// 4 to 7, and turn 2 uses 8, 0, 1 and 2.
void AddRemarks(Session& owner, int id, std::size_t turn) {
  for (std::size_t i = 0; i < kRemarksEach; ++i)
    Comment(PickVisitor(owner, turn, i), id, kRemarks[(turn * kRemarksEach + i) % std::size(kRemarks)]);
}

// Lets some inhabitants watch and rate.
void LetFansRate(Session& owner, int id, std::size_t turn) {
  constexpr std::size_t kFewestFans = 3, kFansLess = 2;
  // Gives 3, 5, 7 or 9 fans as the turn goes round, so ratings differ between recordings: turn 1
  // has 5, turn 4 has 3.
  const std::size_t fans = kFewestFans + kFansLess * (turn % kRemarksEach);
  for (std::size_t i = 0; i < fans; ++i) Watch(PickVisitor(owner, turn, i), id, turn + i);
}

void ShareRecordings(GameServer& server) {
  // The result is dropped: the call is made for its effect, before FindPlayer looks for the
  // owners.
  Inhabitants::All(server);
  for (std::size_t turn = 0; auto& one : ReadList(server)) {
    // Counted before any recording is skipped, so the turn is the place in the list, and a skipped
    // entry does not shift the dates and remarks of later ones.
    ++turn;
    Session* owner = server.FindPlayer(one.usersn);
    const std::string song = SongNameOf(server, one);
    if (!owner || song.empty()) continue;
    const bool isSong = one.mode == static_cast<int>(GAMEMODE::SINGLE_GAMEMODE_KSONG);
    Kept::Upload upload;
    upload.type = static_cast<int>(isSong ? MEDIA_TYPE::MEDIA_KTV : MEDIA_TYPE::MEDIA_DANCE);
    upload.md5 = one.md5;
    upload.name = song;
    upload.goals = one.goals;
    upload.gamemode = one.mode;
    // Spreads the dates: the first in the list is one day old, the second two.
    upload.date = Now() - static_cast<int>(turn) * kDay;
    upload.shipped = one.file;
    const auto& ids = owner->My<Kept::Uploads>().ids;
    // Compares the file name and not the checksum, which may differ after a file is replaced.
    const auto known = std::ranges::find_if(
        ids, [&](int id) { return server.store.Get<Kept::Upload>(id).shipped == one.file; });
    // Settled before AddBundled, which appends to `ids` and may so invalidate `known`.
    const bool isNew = known == ids.end();
    const int id = isNew ? Uploads::AddBundled(*owner, upload) : *known;
    if (isNew) AddRemarks(*owner, id, turn);
    // Tested apart from `isNew`, so a recording that is already known but still has no flowers
    // gets its fans at this start.
    if (!server.store.Get<Kept::Reception>(id).flowers) LetFansRate(*owner, id, turn);
    auto& kept = server.store.Get<Kept::Upload>(id);  // the file may have changed
    kept.md5 = upload.md5;
    kept.goals = upload.goals;
    Rankings::Report(server, isSong ? RANK_TYPE::RANK_TYPE_KSONG : RANK_TYPE::RANK_TYPE_DANCE, owner->usersn,
                     one.goals);
  }
}

// Any opinion by this player counts as a visit, whatever its type.
bool HasVisited(GameServer& server, int id, int usersn) {
  return std::ranges::count(server.store.Get<Kept::Opinions>(id).records, usersn,
                            [](auto& record) { return record->usersn; });
}

// Lets inhabitants watch a player's recording.
void LetInhabitantsWatch(GameServer& server, int id) {
  constexpr double kFirst = 8, kApart = 7;
  const auto& people = Inhabitants::All(server);
  for (int i = 0; i < kVisitors; ++i) {
    // Each id takes three neighbouring turns: id 5 gives 15, 16 and 17, which among ten people are
    // numbers 5, 6 and 7. The choice depends on the id alone, so ResumeVisits arrives at the same
    // visitors and HasVisited can pass over those who came.
    const std::size_t turn = static_cast<std::size_t>(id) * kVisitors + i;
    Session& visitor = *people[turn % people.size()];
    if (HasVisited(server, id, visitor.usersn)) continue;
    visitor.After(kFirst + kApart * i, [id, i, turn](Session& me) {
      // Checked again, because the recording may have been withdrawn during the delay.
      if (!Opinions::IsShared(me.server, static_cast<std::uint64_t>(id))) return;
      Watch(me, id, turn);
      // Only the first of the three visitors comments.
      if (i == 0) Comment(me, id, kRemarks[static_cast<std::size_t>(id) % std::size(kRemarks)]);
    });
  }
}

// Inhabitants' recordings must be told apart here, since ShareRecordings raises the same event for
// them that brings visitors to a player's.
bool IsOfAPlayer(GameServer& server, const Kept::Upload& upload) {
  return upload.owner && upload.shipped.empty() && Uploads::IsRecording(upload) &&
         !std::ranges::count(Inhabitants::All(server), upload.owner, &Session::usersn);
}

void VisitNewRecording(Session& owner, const Uploaded& news) {
  if (IsOfAPlayer(owner.server, owner.server.store.Get<Kept::Upload>(news.id)))
    LetInhabitantsWatch(owner.server, news.id);
}

// Makes up for visits lost in a shutdown.
void ResumeVisits(GameServer& server) {
  for (int id : server.store.Get<Kept::Library>().ids)
    server.After(0, [&server, id] {
      const auto& reception = server.store.Get<Kept::Reception>(id);
      // A visit leaves one flower or one egg, so a sum below three means that visits may be
      // missing. Ratings by players count as well, and three of those also end the matter.
      if (reception.flowers + reception.eggs < kVisitors &&
          IsOfAPlayer(server, server.store.Get<Kept::Upload>(id)))
        LetInhabitantsWatch(server, id);
    });
}

const Handlers kShowreel{OnServerStart(ShareRecordings), When(VisitNewRecording),
                         OnServerStart(ResumeVisits)};

}  // namespace

}  // namespace Server
