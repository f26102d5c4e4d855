// A run of the guild battle, from its room to its recording, which others can dance against.
#include "client/protocol/messages/guild_battles.hpp"
#include "client/protocol/messages/matches.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "engine/data/lzma.hpp"
#include "server/guilds/battle/battles.hpp"
#include "server/guilds/battle/recordings.hpp"
#include "server/player/portrait.hpp"
#include "server/rooms/choices.hpp"
#include "server/rooms/kinds.hpp"
#include "server/rooms/rounds.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

constexpr int kRehearsal = 0;  // song number of a trial run, which does not count

// Room state. A run is added to the battle only when it is over, so a shutdown during the song costs no try.
struct RoomRun {
  int signs = 0;  // `signs` of the battle
  int song = 0;
  int guild = 0;     // the dancer's guild at the start
  Battles::Run run;  // null before the music begins
};

struct Tries {
  int onSong = 0, songs = 0, bought = 0;
  bool HasOneLeft(GameServer& server) const {
    return onSong ? onSong <= bought : songs < server.catalogue.Value("FAMILY_MATCH_CHALLENGE_NUM");
  }
};

Tries TriesOf(Session& player, const Kept::GuildBattle& battle, int song) {
  Tries tries;
  std::set<int> songs;
  for (auto& run : battle.runs) {
    if (run->usersn != player.usersn) continue;
    songs.insert(run->id);
    tries.onSong += run->id == song;
  }
  tries.songs = static_cast<int>(songs.size());
  auto& retries = player.My<Kept::BattleRetries>();
  if (retries.signs == battle.signs) tries.bought = static_cast<int>(std::ranges::count(retries.songs, song));
  return tries;
}

// Sets the room's song: the battle's, or any other as a rehearsal.
void FillBattleSettings(Session& player, const CS_PacketRoomCreateReq& request, PacketRoomInfo& settings) {
  auto& server = player.server;
  const int mode = static_cast<int>(request.gamemode) - Battles::kFamily * kModesInFamily;
  Require(mode >= kClassic && mode <= kBubble, ERROR_OPERATE_FAILED);
  settings.gamemode = request.gamemode;
  settings.teammode = Battles::kFamily;
  settings.musicid = request.musicid;
  settings.diff = request.musicdiff;
  const bool isOfBattle = std::ranges::any_of(Battles::Current(server).songs, [&](auto& each) {
    return each->musicid == request.musicid && each->gamemode == request.gamemode &&
           each->diff == request.musicdiff;
  });
  if (isOfBattle) return Require(Battles::IsOn(server), ERROR_CREATE_ROOM_NOT_BATTLETIME);
  // A rehearsal
  if (!Choices::Song(server, request.musicid, mode)) settings.musicid = Choices::PickRandomSong(server, mode);
  settings.diff = std::clamp(request.musicdiff, Choices::kEasy, Choices::kHard);
}

// Except for a rehearsal, refuses players outside the line-up or without tries left.
void RequireTry(Room& room, Session& player, int song) {
  auto& server = player.server;
  auto& battle = Battles::Current(server);
  if (song == kRehearsal) return void(room.notes.Of<RoomRun>() = {});
  auto* dance = Battles::FindSong(battle, song);
  Require(Battles::IsOn(server), ERROR_CREATE_ROOM_NOT_BATTLETIME);
  Require(dance && dance->musicid == room.info.musicid && dance->gamemode == room.info.gamemode &&
              dance->diff == room.info.diff,
          ERROR_OPERATE_FAILED);
  Require(
      Battles::IsChosen(server, battle, player.usersn) && TriesOf(player, battle, song).HasOneLeft(server),
      ERROR_OPERATE_FAILED);
  auto& dancers = Battles::Find(battle, Guilds::Of(server, player.usersn))->dancers;
  if (!std::ranges::count(dancers, player.usersn)) dancers.push_back(player.usersn);
  // If the round is refused after all, the next one overwrites this.
  room.notes.Of<RoomRun>() = {battle.signs, song, Guilds::Of(server, player.usersn), nullptr};
}

// Creates the run when the music begins, so a song that fails to load costs no try.
void CreateRun(Room& room, int usersn) {
  if (room.info.roomkind != ROOMKIND::ROOMKIND_GUILDBATTLE) return;
  auto& battle = Battles::Current(room.server);
  auto& here = room.notes.Of<RoomRun>();
  if (here.run || here.signs != battle.signs) return;
  here.run = Battles::BeginRun(room.server, battle, here.guild, usersn, here.song);
}

// Adds the room's run to the battle. Returns the run's number, or 0 if there is none or the battle is over.
int AddRun(Room& room) {
  auto& battle = Battles::Current(room.server);
  const auto here = std::exchange(room.notes.Of<RoomRun>(), {});
  return here.run && here.signs == battle.signs ? Battles::AddRun(battle, here.run) : 0;
}

void Start(Room& room, Session& player, const CS_PacketGameStartReq& request) {
  Rounds::RequireReady(room, player);
  RequireTry(room, player, request.guildbattle_songid);
  Rounds::Start(room);
}

void EndRun(Room& room, std::vector<std::shared_ptr<PacketRecord>>& records) {
  if (room.info.roomkind != ROOMKIND::ROOMKIND_GUILDBATTLE || records.empty()) return;
  const int number = AddRun(room);
  if (!number) return;
  auto& battle = Battles::Current(room.server);
  auto& run = *battle.runs.back();
  run.score = records[0]->score;
  run.iscomplete = true;
  Battles::RecordingOf(room.server, number).result = std::make_shared<PacketRecord>(*records[0]);
  Battles::RefreshBothGuilds(room.server, battle, run.guildid);
}

// Ends a run as broken off when its dancer quits or leaves.
void EndBrokenRun(Room& room) {
  if (room.info.roomkind == ROOMKIND::ROOMKIND_GUILDBATTLE && room.notes.Of<RoomRun>().run) AddRun(room);
}

void EndRunIfStopped(Room& room) {
  if (!Rounds::IsRunning(room)) EndBrokenRun(room);
}

// Sells another try. If the player still has a paid one, a repeated request costs nothing.
void BuyRetry(Session& player, const CS_PacketBattleBuyTimesReq& request,
              CS_PacketBattleBuyTimesRes& answer) {
  auto& server = player.server;
  answer.id = request.id;
  auto& battle = Battles::Current(server);
  const Tries tries = TriesOf(player, battle, request.id);
  Require(Battles::IsOn(server), ERROR_CREATE_ROOM_NOT_BATTLETIME);
  Require(Battles::IsChosen(server, battle, player.usersn) && tries.onSong, ERROR_OPERATE_FAILED);
  if (tries.HasOneLeft(server)) return;
  Require(tries.bought < server.catalogue.Value("FAMILY_MATCH_BUY_NUM"),
          ERROR_GUILD_BATTLE_BUY_TIMES_LIMITED);
  Wallet::Pay(player, MONEYTYPE::MCASH, server.catalogue.Value("FAMILY_FIGHT_AGAIN_MONEY"),
              ERROR_GUILD_BATTLE_BUY_TIMES_NOMONEY);
  auto& retries = player.My<Kept::BattleRetries>();
  if (std::exchange(retries.signs, battle.signs) != battle.signs) retries.songs.clear();
  retries.songs.push_back(request.id);
}

// Stores a recording, for others to dance against; the score already counts. Repeated uploads are accepted,
// and ignored.
void StoreRecording(Session& player, const CS_PacketBattleUploadFileReq& request,
                    CS_PacketBattleUploadFileRes& answer) {
  auto& server = player.server;
  answer.id = request.id;
  if (request.id == kRehearsal) return;  // a rehearsal is not shared
  auto& battle = Battles::Current(server);
  for (int number = static_cast<int>(battle.runs.size()); number > 0; --number) {
    auto& run = *battle.runs[static_cast<std::size_t>(number - 1)];
    if (run.usersn != player.usersn || run.id != request.id || !run.iscomplete) continue;
    auto& recording = Battles::RecordingOf(server, number);
    if (!recording.file)
      recording.file = BattleRecordings::Validate(
          server, request.replay.value_or(Bytes()),
          Battles::RunDetailsOf(server, battle, run, recording.result), ERROR_OPERATE_FAILED);
    return;
  }
  throw Refusal(ERROR_OPERATE_FAILED);
}

// Sends the recording of a dancer's best run, to members of both rival guilds.
void SendRecording(Session& player, const CS_PacketBattleReplayReq& request,
                   CS_PacketBattleReplayRes& answer) {
  constexpr int kMost = 20, kSeconds = 60;
  auto& server = player.server;
  answer.id = request.id;
  answer.playersn = request.playersn;
  auto& battle = Battles::Current(server);
  auto* mine = Battles::Find(battle, Guilds::Of(server, player.usersn));
  Require(mine, ERROR_OPERATE_FAILED);
  Require(player.IsWithinRateLimit("battle recording", kMost, kSeconds), kTooFast);
  const auto best = GuildBattles::BestRuns(Battles::RunsOfBothGuilds(battle, *mine), request.id);
  const auto run = std::ranges::find(best, request.playersn, &GuildBattleUserSongInfo::usersn);
  Require(run != best.end() && (*run)->iscomplete, ERROR_OPERATE_FAILED);
  const auto number = std::ranges::find(battle.runs, *run) - battle.runs.begin() + 1;
  auto& file = Battles::RecordingOf(server, static_cast<int>(number)).file;
  Require(file.has_value(), ERROR_OPERATE_FAILED);
  answer.replay = Bytes(Lzma::Pack(*file));
}

const Handlers kRuns{Answer(BuyRetry), Answer(StoreRecording), Answer(SendRecording)};
const RoomKind kRooms{{ROOMKIND::ROOMKIND_GUILDBATTLE},
                      {.choose = FillBattleSettings, .isPrivate = true, .start = Start}};
const RoomListener kCounting{{.left = [](Room& room, int) { EndBrokenRun(room); },
                              .changesState = EndRunIfStopped,
                              .danceBegins = CreateRun,
                              .roundEnds = EndRun}};

}  // namespace

Battles::Run Battles::BeginRun(GameServer& server, const Kept::GuildBattle& battle, int guild, int usersn,
                               int song) {
  auto run = std::make_shared<GuildBattleUserSongInfo>();
  run->guildid = guild;
  FillPlayerFields(*run, Players::Base(server, usersn));
  run->id = song;
  run->sec = std::max(Now() - battle.begins, 0);
  return run;
}

int Battles::AddRun(Kept::GuildBattle& battle, Run run) {
  battle.runs.push_back(std::move(run));
  return static_cast<int>(battle.runs.size());
}

Kept::BattleRecording& Battles::RecordingOf(GameServer& server, int run) {
  return server.store.Get<Kept::BattleRecording>(run);
}

BattleRecordings::RunDetails Battles::RunDetailsOf(GameServer& server, const Kept::GuildBattle& battle,
                                                   const GuildBattleUserSongInfo& run,
                                                   std::shared_ptr<PacketRecord> result) {
  constexpr int kFirstStage = 1;
  auto& song = *FindSong(battle, run.id);
  BattleRecordings::RunDetails frame{std::make_shared<PacketRoomInfo>(),
                                     std::make_shared<PacketSlotUserInfo>(), std::move(result)};
  frame.room->roomkind = ROOMKIND::ROOMKIND_GUILDBATTLE;
  frame.room->gamemode = song.gamemode;
  frame.room->musicid = song.musicid;
  frame.room->diff = song.diff;
  frame.room->stageid = kFirstStage;
  Rooms::DescribePlayer(server, run.usersn, *frame.dancer);
  return frame;
}

}  // namespace Server
