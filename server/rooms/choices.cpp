/*
 * Decides what a player may pick for a room: name, password, mode, stage, waiting scene and song.
 * PickScene serves both stages and waiting scenes, and MayUse judges a scene's `jurisdiction` for
 * it. FillDanceSettings runs while a dance room is being created and needs `stageid` to be filled
 * in beforehand. A song counts only with charts for the mode, and random draws prefer songs the
 * server has known for an evening. The room's notes remember a choice made through ChooseSong,
 * which SongToDance reads later.
 */
#include "server/rooms/choices.hpp"

#include "client/config/rows/presentation.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/protocol/messages/rounds.hpp"
#include "engine/base/signs.hpp"
#include "server/core/chance.hpp"
#include "server/core/checks.hpp"
#include "server/rooms/kinds.hpp"
#include "server/rooms/rounds.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

constexpr std::size_t kLongestName = 24, kLongestPassword = 16;
constexpr int kLesson = 3;  // `bq` of the lesson's song
// Values of a scene's `jurisdiction`. Smaller ones are VIP levels, 0 is everybody.
constexpr int kMarkedOnly = 99, kFirstForCouples = 100, kNobodyChooses = 200;
// Value names of a newcomer's first song, by mode.
constexpr const char* kFirstSongs[] = {"GUIDE_CLASSIC", "GUIDE_VOS", "GUIDE_TAIGU", "GUIDE_BUBBLE"};

struct SongChoice {
  bool inTheWaitingRoom = false;
};

// Checks all difficulties, since a new song's row may arrive before its charts.
bool HasCharts(GameServer& server, const DanceSongInfo& song, int mode) {
  // The added signs make whole numbers match: a model of "1#12" becomes "#1#12#", which contains
  // "#12#" but not "#2#".
  if (("#" + song.model + "#").find(Format("#{0}#", mode)) == std::string::npos) return false;
  for (int diff = Choices::kEasy; diff <= Choices::kHard; ++diff)
    if (!Rounds::FindChart(server, song.id, mode, diff)) return false;
  return true;
}

bool IsStageGranted(Session& player, int stage) {
  bool may = false;
  // The query refers to the local `may`, so the stage stays closed unless a handler sets it during
  // this call.
  Raise(player, Choices::StagePermissionQuery{stage, may});
  return may;
}

bool MayUse(Session& player, const auto& scene) {
  // A scene with 3 needs VIP level 3 or an inhabitant. 99 fails this test but passes the next for
  // everybody, 100 to 199 depend on the query, and 200 or more is refused even to inhabitants.
  if (scene.jurisdiction < kMarkedOnly)
    return scene.jurisdiction <= Players::Base(player.server, player.usersn).vip || player.isInhabitant;
  return scene.jurisdiction < kFirstForCouples ||
         (scene.jurisdiction < kNobodyChooses && IsStageGranted(player, scene.id));
}

bool FitsRoomKind(GameServer& server, ROOMKIND kind, int stage) {
  return RoomKind::Of(kind).singersSeats || stage != server.catalogue.Value("KARAOKE_STAGE");
}

// Returns the wanted scene if the player may use it. For "any", or a scene that is gone, returns the first
// scene open to all, or 0 if there is none, which clients show as the harbour.
template <class Scene>
int PickScene(Session& player, const std::vector<Scene>& scenes, int wanted, bool isAny,
              const std::function<bool(int)>& fits) {
  const auto asked = std::ranges::find(scenes, wanted, &Scene::id);
  if (asked != scenes.end() && fits(wanted) && MayUse(player, *asked)) return wanted;
  // An existing scene that the player may not use is refused here, not swapped for another, unless
  // any scene will do.
  Require(isAny || asked == scenes.end(), ERROR_OPERATE_FAILED);
  const auto free = std::ranges::find_if(scenes, [&](auto& scene) {
    return (scene.jurisdiction == 0 || scene.jurisdiction == kMarkedOnly) && fits(scene.id);
  });
  return free == scenes.end() ? 0 : free->id;
}

// Clients started before a song was added need a restart to dance it. So it is not drawn at random for an
// evening, though players who have it may choose it at once.
struct NewSongs {
  std::map<int, double> came;
};
constexpr double kEvening = 6 * 3600;

bool IsNew(GameServer& server, int song) {
  // try_emplace keeps an earlier time, so the evening starts with the first call for a song and
  // later calls cannot restart it.
  const auto [known, isFirst] = server.notes.Of<NewSongs>().came.try_emplace(song, Time::Real());
  return Time::Real() - known->second < kEvening;
}

// Backdates the songs present at the start by a full evening, so that IsNew is false for them at
// once. Otherwise a restart would make the whole list new.
void MarkSongsAsOld(GameServer& server) {
  for (auto& song : server.Rows<DanceSongInfo>("dancesong"))
    server.notes.Of<NewSongs>().came[song.id] = Time::Real() - kEvening;
}

const Handlers kSongs{OnServerStart(MarkSongsAsOld)};
const RoomKind kForDancing{{ROOMKIND::ROOMKIND_NORMAL}, {.choose = Choices::FillDanceSettings}};

}  // namespace

bool Choices::IsValidRoomName(const std::string& name) {
  return !Trim(name).empty() && IsPlainText(name, kLongestName) && CanBeTitle(name);
}

bool Choices::IsValidRoomPassword(const std::string& password) {
  return Utf16Length(password) <= kLongestPassword;
}

bool Choices::IsDanceMode(GAMEMODE mode) {
  // Splits the mode into the two parts that FillDanceSettings joins: the family, and the dance
  // within it.
  auto [family, dance] = std::div(static_cast<int>(mode), kModesInFamily);
  return family <= kCouples && dance >= kClassic && dance <= kBubble;
}

bool Choices::MayUseStage(Session& player, ROOMKIND kind, int stage) {
  auto& scenes = player.server.Rows<SceneInfo>("scene");
  const auto scene = std::ranges::find(scenes, stage, &SceneInfo::id);
  // Gives no substitute, unlike PickScene: a stage without a row is refused.
  return scene != scenes.end() && FitsRoomKind(player.server, kind, stage) && MayUse(player, *scene);
}

int Choices::StageFor(Session& player, const CS_PacketRoomCreateReq& request) {
  // Stage 0 also means any. With `randstage`, a requested stage that the player may use is still
  // kept, since PickScene tries it first.
  return PickScene(player, player.server.Rows<SceneInfo>("scene"), request.stage,
                   request.randstage || !request.stage,
                   [&](int stage) { return FitsRoomKind(player.server, request.roomkind, stage); });
}

// Finds the first scene that MayUse refuses to everyone, so players cannot pick it themselves. 0
// if there is none.
int Choices::SocialStage(GameServer& server) {
  for (auto& scene : server.Rows<SceneInfo>("scene"))
    if (scene.jurisdiction == kNobodyChooses) return scene.id;
  return 0;
}

// Ignores `isopen`, so a song kept out of random draws can still be chosen by id. The result
// points into the server's rows and is not the caller's to delete.
const DanceSongInfo* Choices::Song(GameServer& server, int id, int mode) {
  for (auto& song : server.Rows<DanceSongInfo>("dancesong"))
    if (song.id == id && HasCharts(server, song, mode)) return &song;
  return nullptr;
}

bool Choices::IsLesson(const DanceSongInfo& song) { return song.bq == kLesson; }

int Choices::PickRandomSong(GameServer& server, int mode) {
  std::vector<int> songs, newSongs;
  for (auto& song : server.Rows<DanceSongInfo>("dancesong"))
    if (song.isopen && !IsLesson(song) && HasCharts(server, song, mode))
      (IsNew(server, song.id) ? newSongs : songs).push_back(song.id);
  // New songs are drawn only when there are no others, so that a mode with nothing but new songs
  // still gets one.
  if (songs.empty()) songs = newSongs;
  return songs.empty() ? 0 : PickRandom(songs);
}

void Choices::ChooseSong(Room& room, int song) {
  room.info.musicid = song;
  room.notes.Of<SongChoice>().inTheWaitingRoom = true;
}

void Choices::TellSong(Room& room) {
  room.Tell<CS_PacketChangeMusicRes>([&](auto& push) {
    push.musicid = room.info.musicid;
    push.diff = room.info.diff;
    push.speed = room.info.speed;
    push.isrand = room.info.randmusic;
  });
}

// Sends nothing while the song is still usable. If no song can be drawn, the id becomes 0 and the
// room is told that.
void Choices::ReplaceLostSong(Room& room) {
  if (Song(room.server, room.info.musicid, room.Mode())) return;
  room.info.musicid = PickRandomSong(room.server, room.Mode());
  TellSong(room);
}

int Choices::SongToDance(Room& room) {
  const int mode = room.Mode();
  auto* song = Song(room.server, room.info.musicid, mode);
  const bool isFirst = song && IsLesson(*song) && room.notes.Of<SongChoice>().inTheWaitingRoom;
  // The index counts from kClassic, so the mode must be one of the four dances listed. `musicid`
  // is left alone: only the returned song differs.
  return isFirst ? room.server.catalogue.Value(kFirstSongs[mode - kClassic]) : room.info.musicid;
}

void Choices::FillDanceSettings(Session& player, const CS_PacketRoomCreateReq& request,
                                PacketRoomInfo& settings) {
  // Takes just the dance from `gamemode`. The family comes from `teammode`, whatever family the
  // request's mode belonged to.
  int mode = static_cast<int>(request.gamemode) % kModesInFamily;
  Require(request.teammode >= kNoTeams && request.teammode <= kCouples, ERROR_OPERATE_FAILED);
  settings.teammode = request.teammode;
  settings.gamemode = static_cast<GAMEMODE>(request.teammode * kModesInFamily + mode);
  Require(IsDanceMode(settings.gamemode), ERROR_OPERATE_FAILED);
  settings.musicid =
      Song(player.server, request.musicid, mode) ? request.musicid : PickRandomSong(player.server, mode);
  settings.randmusic = request.randmusic;
  // Out of range values are corrected, not refused: 0 becomes 1 and 7 becomes 3.
  settings.diff = std::clamp(request.musicdiff, kEasy, kHard);
  // Without a wanted waiting scene, tries the one with the stage's id, then any free one. This is
  // why `stageid` must be set before.
  settings.wutai =
      PickScene(player, player.server.Rows<SceneWaiting>("SceneWaiting"),
                request.wutai ? request.wutai : settings.stageid, !request.wutai, [](int) { return true; });
}

}  // namespace Server
