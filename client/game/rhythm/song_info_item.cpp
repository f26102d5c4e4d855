/*
 * Counts a song's seconds in repeated steps and draws the time left and the bar from mTotalTime
 * and mCurrentTime. SetInfo has to come before StartCountDown, as with a total of 0 the first step
 * already ends the count.
 */
#include "client/game/rhythm/song_info_item.hpp"

#include "client/core/helper.hpp"
#include "client/model/songs/dance_song_data.hpp"
#include "engine/widgets/widgets.hpp"

CLASS(SongInfoItem, LuaBehaviour);
FIELDS(SongInfoItem, mLabelName, mLabelLeftTime, mProgressBar, mTotalTime, mCurrentTime);

namespace {
constexpr float kStep = 0.3f;  // seconds
}

void SongInfoItem::SetInfo(std::shared_ptr<DanceSongData> data) {
  SCRIPTED(SongInfoItem, SetInfo, data);
  mTotalTime = static_cast<float>(data->Time());
  mCurrentTime = 0;
  mLabelName->SetText(data->Name());
  ShowTime();
}

void SongInfoItem::StartCountDown() {
  SCRIPTED(SongInfoItem, StartCountDown);
  CallLater("CountDown", kStep, kStep);
}

void SongInfoItem::CountDown() {
  SCRIPTED(SongInfoItem, CountDown);
  mCurrentTime += kStep;
  ShowTime();
  // The last step may overshoot, which ShowTime clamps: 100 s end at about 100.2.
  if (mCurrentTime >= mTotalTime) CancelCalls("CountDown");
}

void SongInfoItem::ShowTime() {
  mLabelLeftTime->SetText(
      Helper::ConvertNumberToTime(std::max(static_cast<int>(mTotalTime - mCurrentTime), 0), true));
  mProgressBar->SetValue(InverseLerp(0, mTotalTime, mCurrentTime));
}
