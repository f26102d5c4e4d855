#pragma once
#include "client/model/records/dance_recorder.hpp"
#include "client/net/ears.hpp"

class Room;

// Holds the recorder of the current match or playback, and knows where recordings are kept.
class GameRecordManager : public Singleton<GameRecordManager>, public Ears {
 public:
  GameRecordManager();

  // A live match sets a fresh recorder. Null ends a playback and releases its room.
  void SetRecorder(std::shared_ptr<GameRecorder> recorder);
  const Held<GameRecorder>& CurRecorder() const { return mCurRecorder; }
  Held<DanceRecorder> Dance() const;  // the recorder, if it records a dance
  bool IsReplay() const { return mIsReplay; }
  const std::string& CurFile() const { return mCurRecordFile; }
  Held<Room> GetRoom() const;  // the playback's room: Room::Replay
  void SetReplayRoom(std::shared_ptr<Room> room);

  // Reads only the room information. The first overload throws DamagedRecording.
  Held<Qm::RoomInfoRecord> GetRoomInfo(std::string fileName);
  Held<Qm::RoomInfoRecord> GetRoomInfo(ByteReader& stream);
  std::vector<std::string> ListRecordings();  // paths in the museum, the newest first

  // Implemented in client/game/records/playback.cpp, since they need scenes. A failed playback is cleaned up.
  std::shared_ptr<GameRecorder> ReadWholeRecording(
      const std::string& fileName);       // throws DamagedRecording; none: an unknown mode
  void ReplayGame(std::string fileName);  // throws DamagedRecording
  void EnterRoomSceneFinish();

  void PlayRecorderEnd();
  void OnAppReset(Args pars);

  using RecorderFactory = std::shared_ptr<GameRecorder> (*)();
  static std::map<int, RecorderFactory>& Modes();  // by input mode; see RECORDER_OF_MODE

  std::string savePath;  // the museum; ends with "/"
  Held<GameRecorder> mCurRecorder;
  bool mIsReplay = false;
  std::string mCurRecordFile;

 private:
  void PlaceSeatMarkers();  // implemented in Lua
};

// Put after a recorder's CLASS line: plays back recordings of that input mode with it.
#define RECORDER_OF_MODE(mode, Recorder)                                                                     \
  static const auto recorder_of_##Recorder = GameRecordManager::Modes().emplace(static_cast<int>(mode), [] { \
    return std::static_pointer_cast<GameRecorder>(std::make_shared<Recorder>());                             \
  })
