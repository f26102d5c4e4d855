#pragma once
#include "client/config/rows/songs.hpp"
#include "client/model/player/role_parts.hpp"
#include "client/model/songs/song_data.hpp"

class BmsData;

ENUM(BpmLevel, Easy = 0, Normal = 80, Hard = 120);  // each is the tempo above which it begins
ENUM(BpmCoefficient, Easy = 1, Normal, Hard);

// A song to sing, as the catalogue keeps it.
class SingSongData : public SongData {
 public:
  static std::shared_ptr<SingSongData> Create(std::shared_ptr<Qm::KSongInfo> song);

  void SetLocalStatus(bool local);
  bool Local();  // all of its files lie in the game's own folder
  void SetBmsData(Bytes data);
  void SetLyricData(Bytes data);

  ::Gender Gender() const { return mGender; }
  BpmLevel Difficulty() const { return mDifficulty; }
  float Unit() const { return mUnit; }  // seconds of a sixteenth
  int IsNew() const { return misnew; }
  std::shared_ptr<BmsData> BMS() const { return mBMS; }
  Value Lyrics() const { return mLyric; }

  bool mLocal = false;
  float mUnit = 0;
  Value mLyric;
  std::shared_ptr<BmsData> mBMS;
  ::Gender mGender = ::Gender::None;
  BpmLevel mDifficulty = BpmLevel::Easy;
  int misnew = 0;
};
