#pragma once
#include "client/model/songs/chart_text.hpp"
#include "engine/base/object.hpp"

// The last digit of a channel, named after its lane.
ENUM(DanceBmsChannel, Level1 = 3, Level2 = 2, Level3 = 1, Level4 = 6, Level5 = 9, Level6 = 8, Level7 = 5,
     Level8 = 4);
ENUM(SingBmsChannel, Level1 = 3, Level2 = 2, Level3 = 1, Level4 = 6);

// Dance charts use lines, pitch charts seconds; the other fields stay 0.
struct BmsNote {
  int level = 0;  // the lane
  int num = 0;
  int end = 0, line = 0, duration = 0;  // `end` is exclusive
  float time = 0, fend = 0, fduration = 0;

  int Level() const { return level; }
  int Num() const { return num; }
  int End() const { return end; }
  int Line() const { return line; }
  int Duration() const { return duration; }
  float Time() const { return time; }
  float FEnd() const { return fend; }
  float FDuration() const { return fduration; }
};

struct BpmItem {
  int line = 0;
  float bpm = 0;
};

// A chart in the BMS text format: "#00116:0100" is measure 1, channel 16, and two cells of two hex digits.
// Both readers throw DamagedChart, and skip unused headers and channels.
class BmsData : public Object {
 public:
  static std::shared_ptr<BmsData> DanceParse(std::string text);  // for the falling-note and drum modes
  static std::shared_ptr<BmsData> Parse(std::string text);       // the pitches of a karaoke song
  static int GetChannel(DanceBmsChannel channel);                // lane + 1
  static int GetChannel(SingBmsChannel channel);

  const std::vector<BmsNote>& Notes() const { return mNotes; }
  const std::vector<BpmItem>& Bpms() const { return mBpms; }
  int Bpm() const { return mBpm; }
  float BeatDuration() const { return mBeatDuration; }
  float ShotDuration() const { return mShotDuration; }
  int BeatsCount() const { return mBeatsCount + 1; }
  std::vector<BmsNote> GetNotes(int startIndex, int length);

  int mBpm = 0;
  int mBeatsCount = 0;  // the measure of the last data line
  std::vector<BmsNote> mNotes;
  std::vector<BpmItem> mBpms;
  float mBeatDuration = 0, mShotDuration = 0;  // seconds of a measure and of its sixteenth
};
