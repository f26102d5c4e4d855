#pragma once
#include "client/config/rows/songs.hpp"
#include "client/model/player/role_parts.hpp"
#include "client/model/songs/dancing_manager.hpp"
#include "client/model/songs/song_data.hpp"
#include "engine/base/held.hpp"

class BmsData;

ENUM(BpmLevel, Easy = 0, Normal = 80, Hard = 120);  // tempo above which each level begins
ENUM(BpmCoefficient, Easy = 1, Normal, Hard);

// A karaoke song in the catalogue.
class SingSongData : public SongData {
 public:
  static std::shared_ptr<SingSongData> Create(std::shared_ptr<Qm::KSongInfo> song);
  static std::shared_ptr<SingSongData> Create(std::uint32_t id, std::string name, std::string artist,
                                              std::uint32_t time);
  // Chart, lyrics, the track with the voice and the accompaniment: optional resources.
  static std::vector<std::string> Files(int id);

  void SetLocalStatus(bool local);
  bool Local();  // true if all files of the song are in the game's own folder
  void SetBmsData(Bytes data);
  void SetLyricData(Bytes data);
  void UpdateSize(int index, int size);               // `index`: one of the song's files
  void Select();                                      // implemented in Lua
  std::optional<MotionData> CheckMotion(float time);  // removes all due motions, returns the latest
  bool HasMotions() const { return mMotions && !mMotions->empty(); }

  ::Gender Gender() const { return mGender; }
  BpmLevel Difficulty() const { return mDifficulty; }
  float Unit() const { return mUnit; }  // seconds of a sixteenth
  std::vector<int> Size() const { return mSize; }
  int TotalSize() const { return mTotalSize; }
  int IsNew() const { return misnew; }
  Held<BmsData> BMS() const { return mBMS; }
  Value Lyrics() const { return mLyric; }

  bool mLocal = false;
  float mUnit = 0;
  Value mLyric;
  Held<BmsData> mBMS;
  ::Gender mGender = ::Gender::None;
  BpmLevel mDifficulty = BpmLevel::Easy;
  int misnew = 0;
  std::vector<int> mSize;
  int mTotalSize = 0;
  Held<Timeline> mMotions;  // the singer's motions, by start time; most songs have none
};
