/*
 * Keeps the current recorder together with the state of a playback, and finds and previews
 * recordings in the museum folder. A live match and a playback share mCurRecorder; mIsReplay tells
 * them apart. SetRecorder(nullptr) is the common way out of a playback, and an app reset takes it
 * too. The playback's room lives in Room::Replay, not in this object.
 */
#include "client/model/records/game_record_manager.hpp"

#include "client/model/records/recording_limits.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/tutorial/dance_movie_config_cell.hpp"
#include "client/protocol/strangers.hpp"
#include "engine/base/release_later.hpp"
#include "engine/data/mapped_file.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"

CLASS(GameRecordManager, LuaObjectBase);
MAY_BE_NONE(GameRecordManager, SetRecorder, 1);
FIELDS(GameRecordManager, savePath, mCurRecorder, mIsReplay, mCurRecordFile);
MAY_BE_NONE(GameRecordManager, mCurRecorder);
METHODS(GameRecordManager, CurRecorder, Dance, IsReplay, CurFile, GetRoom, SetReplayRoom);

GameRecordManager::GameRecordManager() : savePath(Device::persistentPath + "/museum/") {
  Listen(MH_RESET, MA_RESET, {this, &GameRecordManager::OnAppReset});
  Files::MakeFolder(savePath);
}

std::map<int, GameRecordManager::RecorderFactory>& GameRecordManager::Modes() {
  // A local static exists from the first call on, so recorders in other source files can register
  // during static initialization, whatever its order.
  static std::map<int, RecorderFactory> modes;
  return modes;
}

void GameRecordManager::SetRecorder(std::shared_ptr<GameRecorder> recorder) {
  SCRIPTED(GameRecordManager, SetRecorder, recorder);
  mCurRecorder = recorder;
  // Cleared for any recorder, so a playback has to set the flag after this call.
  mIsReplay = false;
  // The cleanup below is for the end of a playback: it needs a null recorder and an existing
  // replay room.
  if (recorder || !Room::Replay) return;
  Room::Replay->ClearRoles();
  ReleaseLater(Room::Replay);
  mCurRecordFile.clear();
}

Held<DanceRecorder> GameRecordManager::Dance() const {
  // Gives none both without a recorder and for one of another mode, such as karaoke.
  return std::dynamic_pointer_cast<DanceRecorder>(mCurRecorder);
}

Held<Room> GameRecordManager::GetRoom() const { return Room::Replay; }
void GameRecordManager::SetReplayRoom(std::shared_ptr<Room> room) {
  // The old room is handed over before the pointer is overwritten.
  ReleaseLater(Room::Replay);
  Room::Replay = std::move(room);
}

Held<Qm::RoomInfoRecord> GameRecordManager::GetRoomInfo(std::string fileName) {
  SCRIPTED(GameRecordManager, GetRoomInfo, fileName);
  try {
    auto file = MappedFile::Open(fileName);
    // Thrown inside the try, so that a missing file is also reported with its name by the handler
    // below.
    if (!file) throw DamagedRecording("there is no such file");
    ByteReader stream(file->Bytes());
    // These two reads just move the stream to the room block, where the other overload expects it.
    // The chart, lyrics and mode blocks behind it are not read.
    stream.Get<std::int32_t>();  // format version
    stream.GetText();            // client version
    return GetRoomInfo(stream);
  } catch (const std::exception& error) {
    throw DamagedRecording(Format("The recording {0} cannot be read: {1}", fileName, error.what()));
  }
}

Held<Qm::RoomInfoRecord> GameRecordManager::GetRoomInfo(ByteReader& stream) {
  // The limit applies while this object lives, so it must be created before the block is decoded.
  const StrictReading strict({.mostEntries = RecordingLimits::kInRoom});
  return GameRecorder::ReadBlock<Qm::RoomInfoRecord>(stream);
}

std::vector<std::string> GameRecordManager::ListRecordings() {
  SCRIPTED(GameRecordManager, ListRecordings);
  auto paths = Files::List(savePath, ".replay");
  // Compares bare file names, so this has to happen before the folder is prepended below.
  for (int type = 0; type <= static_cast<int>(DanceMovieConfigCell::GameType::paopao);
       ++type)  // omits tutorials
    std::erase(paths,
               DanceMovieConfigCell::NameOf(static_cast<DanceMovieConfigCell::GameType>(type)) + ".replay");
  std::ranges::sort(paths, std::greater());  // names begin with the date
  for (auto& path : paths) path = savePath + path;
  return paths;
}

void GameRecordManager::PlayRecorderEnd() {
  SCRIPTED(GameRecordManager, PlayRecorderEnd);
  // Builds the avatars of the room the player is still in; outside a room there is nothing to do.
  if (auto room = Room::CurrentRoom()) room->CreateRoles();
}

void GameRecordManager::OnAppReset(Args pars) {
  SCRIPTED(GameRecordManager, OnAppReset, pars);
  SetRecorder(nullptr);
}
