#include "client/model/songs/sing_song_data.hpp"

#include "client/core/helper.hpp"
#include "client/model/songs/bms_data.hpp"
#include "client/model/songs/lyric.hpp"
#include "client/model/songs/music_manager.hpp"

CLASS(SingSongData, SongData);
FIELDS(SingSongData, mLocal, mUnit, mLyric, mBMS, mGender, mDifficulty, misnew);
METHODS(SingSongData, Gender, Difficulty, Unit, IsNew, BMS, Lyrics);

std::shared_ptr<SingSongData> SingSongData::Create(std::shared_ptr<Qm::KSongInfo> song) {
  SCRIPTED_STATIC(SingSongData, Create, song);
  auto data = std::make_shared<SingSongData>();
  data->TakeRow(*song, song->type);
  data->mGender = static_cast<::Gender>(song->gender);
  data->misnew = song->new_;
  data->mUnit = 240.0f / static_cast<float>(song->bpm) / 16;
  for (auto level : {BpmLevel::Normal, BpmLevel::Hard})
    if (song->bpm > static_cast<int>(level)) data->mDifficulty = level;
  return data;
}

void SingSongData::SetLocalStatus(bool local) {
  SCRIPTED(SingSongData, SetLocalStatus, local);
  mLocal = local;
}

bool SingSongData::Local() {
  SCRIPTED(SingSongData, Local);
  return Helper::CheckLocalFileExists(MusicManager::Instance().GetFilePaths(mID));
}

void SingSongData::SetBmsData(Bytes data) {
  SCRIPTED(SingSongData, SetBmsData, data);
  mBMS = BmsData::Parse(data);
}

void SingSongData::SetLyricData(Bytes data) {
  SCRIPTED(SingSongData, SetLyricData, data);
  mLyric = Lyric::Parse(Repaired(data));
}
