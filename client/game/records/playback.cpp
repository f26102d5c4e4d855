// Loads a recording and sets up its room. The round then runs as any other, but reads the recorder.
#include "client/config/data_manager.hpp"
#include "client/core/helper.hpp"
#include "client/model/chat/chat_text.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/model/records/recording_limits.hpp"
#include "client/model/records/sing_game_recorder.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/songs/music_manager.hpp"
#include "client/world/scene/scene_controller.hpp"
#include "client/world/scene/scene_manager.hpp"
#include "engine/device/files.hpp"

namespace {

// Modes whose numbers differ by a multiple of kModesInFamily share a recorder and a kind of chart:
// 3 and 203 both leave 3 after the modulo.
constexpr int kModesInFamily = 100, kKaraokePicture = 2;

// Validates what room and round rely on, as recordings may come from other players.
void CheckPlayable(const Qm::RoomInfoRecord& info, bool isDance) {
  if (info.players.size() > RecordingLimits::kPlayers)
    throw DamagedRecording("The recording is damaged: no room has so many players");
  // Only a slot marked as taken needs its baseinfo. In other slots it may be null, so later loops
  // over the players still have to test it.
  auto isNobody = [](auto& slot) {
    return slot->slotstate == Qm::SLOT_STATE::STATE_EXIST && !slot->baseinfo;
  };
  if (std::ranges::any_of(info.players, isNobody))
    throw DamagedRecording("The recording is damaged: one of its players has no record");
  const auto kind = info.roominfo->roomkind;
  if (isDance && (kind == Qm::ROOMKIND::ROOMKIND_KTV || kind == Qm::ROOMKIND::ROOMKIND_ANCHOR ||
                  kind == Qm::ROOMKIND::ROOMKIND_ANCHOR_SENIOR))
    throw DamagedRecording("The recording is damaged: it is a dance in a room for singing");
  // CheckChart uses the song of a dance without testing for null, so this has to run before it.
  // Karaoke songs are looked up by another table, in CheckSongRecording.
  const int song = info.roominfo->musicid;
  if (isDance && !MusicManager::Instance().GetDanceSongData(static_cast<std::uint32_t>(song)))
    throw DamagedRecording(Format("The recording is of song {0}, which the game does not have", song));
}

// Finds a damaged chart before the match.
void CheckChart(const DanceRecorder& dance) try {
  const auto& room = *dance.roomInfo->roominfo;
  const auto song = MusicManager::Instance().GetDanceSongData(static_cast<std::uint32_t>(room.musicid));
  // The parsed notes are thrown away, as only the DamagedChart exception matters here. A recording
  // without its own text has nothing to check.
  if (!dance.recordNotesText.empty())
    song->GetNotesInfo(static_cast<Qm::GAMEMODE>(static_cast<int>(room.gamemode) % kModesInFamily),
                       dance.recordNotesText);
} catch (const DamagedChart& fault) {
  // Callers then meet a bad chart as the same exception type as other damage to a recording.
  throw DamagedRecording(Format("The recording is damaged: {0}", fault.what()));
}

// ReplayGame makes info.self the room's singer and queues songId, so both must fit the room before
// it gets that far.
void CheckSongRecording(const Qm::RoomInfoRecord& info, const Qm::KTVGameRecord& sung) {
  if (!MusicManager::Instance().GetSingSongData(static_cast<std::uint32_t>(sung.songId)))
    throw DamagedRecording(Format("The recording is of song {0}, which the game does not have", sung.songId));
  constexpr std::size_t kMostSeats = 4;
  const Qm::PacketRoomInfo& room = *info.roominfo;
  auto isSinger = [&](auto& slot) { return slot->baseinfo && slot->baseinfo->usersn == info.self; };
  // The mode is compared whole, not modulo the family, because ReplayGame also compares it whole
  // when it chooses the karaoke branch.
  if (room.gamemode != Qm::GAMEMODE::SINGLE_GAMEMODE_KSONG || room.roomkind != Qm::ROOMKIND::ROOMKIND_KTV ||
      room.ktvpos.size() > kMostSeats || std::ranges::none_of(info.players, isSinger))
    throw DamagedRecording("The recording is damaged: its room is not one in which its player sang");
}

}  // namespace

// Returns null for a mode without a recorder and throws DamagedRecording for bad contents. The
// room is read first, since its mode decides which recorder can load the rest.
std::shared_ptr<GameRecorder> GameRecordManager::ReadWholeRecording(const std::string& fileName) {
  auto info = GetRoomInfo(fileName);
  if (!info->roominfo) throw DamagedRecording("The recording is damaged: it has no room");
  auto make = GameRecordManager::Modes().find(static_cast<int>(info->roominfo->gamemode) % kModesInFamily);
  if (make == GameRecordManager::Modes().end()) return nullptr;
  auto recorder = make->second();
  recorder->Load(Bytes(Files::Read(fileName).value_or("")));
  const auto* dance = dynamic_cast<DanceRecorder*>(recorder.get());
  CheckPlayable(*info, dance);
  if (dance) CheckChart(*dance);
  if (auto* song = dynamic_cast<SingGameRecorder*>(recorder.get()))
    CheckSongRecording(*info, *song->ktvGameRecord);
  // The names are replaced in the recorder's own slots, which ReplayGame passes on to the Room, so
  // this must be done before the recorder is returned.
  for (auto& slot : recorder->roomInfo->players) {
    if (slot->baseinfo) slot->baseinfo->nick = ChatText::Nick(slot->baseinfo->nick);
    if (slot->guildinfo) slot->guildinfo->guildname = ChatText::Nick(slot->guildinfo->guildname);
  }
  return recorder;
}

void GameRecordManager::ReplayGame(std::string fileName) {
  SCRIPTED(GameRecordManager, ReplayGame, fileName);
  auto forget = [this] {
    SetRecorder(nullptr);
    mCurRecordFile.clear();
  };
  // Clearing comes before reading, so a recording that throws or has an unknown mode does not
  // leave the previous one current.
  forget();
  auto recorder = ReadWholeRecording(fileName);
  if (!recorder) return LogError(fileName + " has an unknown mode");

  const Qm::RoomInfoRecord& info = *recorder->roomInfo;
  auto room = std::make_shared<Room>(info.roominfo, info.players);
  // The recorder has to be in place before StartGame, because DanceController::PrepareDatas takes
  // the chart text from the current recorder.
  mCurRecorder = recorder;
  mCurRecordFile = fileName;
  mIsReplay = true;
  SetReplayRoom(room);
  try {
    if (info.roominfo->gamemode == Qm::GAMEMODE::SINGLE_GAMEMODE_KSONG) {
      room->Singers.push_back(info.self);
      room->Songs.push_back(static_cast<SingGameRecorder&>(*recorder).ktvGameRecord->songId);
      room->CheckDownloadSong();
      auto& stages = *DataManager::Instance()._sceneDatas;
      const int stage = info.roominfo->stageid;  // the stage may have been removed since
      // The karaoke round does not start here: the scene change gets EnterRoomSceneFinish as its
      // callback, and that starts it. A stage missing from the table is replaced by the configured
      // KARAOKE_STAGE.
      SceneManager::Instance().ChangeScene(
          stages.GetUnit(stages.ContainsKey(stage) ? stage : Helper::GetGlobalConfig("KARAOKE_STAGE"))->model,
          {this, &GameRecordManager::EnterRoomSceneFinish}, kKaraokePicture);
    } else {
      if (Room::CurrentRoom()) Room::CurrentRoom()->ClearRoles();
      room->StartGame(true);
    }
  } catch (...) {
    // A start that fails halfway drops the recorder and file name again, and the caller still gets
    // the exception.
    forget();
    throw;
  }
}

void GameRecordManager::EnterRoomSceneFinish() {
  SCRIPTED(GameRecordManager, EnterRoomSceneFinish);
  auto room = GetRoom();
  if (!room) return;  // the game was reset meanwhile
  // The room gets the controller of the new scene before the round starts in it.
  room->Scene = SceneManager::Instance().CurrentController();
  PlaceSeatMarkers();
  room->StartGame(true);
}

void GameRecordManager::PlaceSeatMarkers() { SCRIPTED(GameRecordManager, PlaceSeatMarkers); }
