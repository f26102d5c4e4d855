#pragma once
#include "client/core/lua_behaviour.hpp"

class DanceSongData;
class Label;
class ProgressBar;

// The strip of a running match: the song's name, the time that is left, and a bar.
class SongInfoItem : public LuaBehaviour {
 public:
  Ref<Label> mLabelName, mLabelLeftTime;
  Ref<ProgressBar> mProgressBar;
  float mTotalTime = 0, mCurrentTime = 0;

  void SetInfo(std::shared_ptr<DanceSongData> data);
  void StartCountDown();
  void CountDown();

 private:
  void ShowTime();
};
