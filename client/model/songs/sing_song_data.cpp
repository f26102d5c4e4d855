/*
 * Builds karaoke songs from a catalogue row or from a few plain values, and later takes in their
 * chart, lyrics and file sizes. SetBmsData also loads the song's dance motions if there are any,
 * and CheckMotion uses them up as the song plays.
 */
#include "client/model/songs/sing_song_data.hpp"

#include <numeric>

#include "client/core/helper.hpp"
#include "client/model/songs/bms_data.hpp"
#include "client/model/songs/lyric.hpp"
#include "client/model/songs/music_manager.hpp"
#include "engine/assets/assets.hpp"

CLASS(SingSongData, SongData);
FIELDS(SingSongData, mLocal, mUnit, mLyric, mBMS, mGender, mDifficulty, misnew, mSize, mTotalSize);
METHODS(SingSongData, Gender, Difficulty, Unit, IsNew, BMS, Lyrics, Size, TotalSize, HasMotions);

std::shared_ptr<SingSongData> SingSongData::Create(std::shared_ptr<Qm::KSongInfo> song) {
  SCRIPTED_STATIC(SingSongData, Create, song);
  auto data = std::make_shared<SingSongData>();
  data->ReadRow(*song, song->type);
  data->mGender = static_cast<::Gender>(song->gender);
  data->misnew = song->new_;
  // Seconds in a sixteenth of a four-beat measure: at 120 beats per minute, 240 / 120 / 16 =
  // 0.125.
  data->mUnit = 240.0f / static_cast<float>(song->bpm) / 16;
  // The levels' values serve as tempo limits that the song must exceed. Hard is tested last so
  // that it replaces Normal; a song above neither limit keeps the default.
  for (auto level : {BpmLevel::Normal, BpmLevel::Hard})
    if (song->bpm > static_cast<int>(level)) data->mDifficulty = level;
  return data;
}

// Sets no tempo, so mUnit and mDifficulty keep their defaults.
std::shared_ptr<SingSongData> SingSongData::Create(std::uint32_t id, std::string name, std::string artist,
                                                   std::uint32_t time) {
  SCRIPTED_STATIC(SingSongData, Create, id, name, artist, time);
  auto data = std::make_shared<SingSongData>();
  data->mID = id;
  data->mName = name;
  data->mArtist = artist;
  data->mTime = time;
  return data;
}

std::vector<std::string> SingSongData::Files(int id) {
  SCRIPTED_STATIC(SingSongData, Files, id);
  std::vector<std::string> paths;
  for (const char* ending : {".txt", "-lrc.txt", ".mp3", "-inst.mp3"})
    paths.push_back(Format("Optional/SingSongs/{0}{1}", id, ending));
  return paths;
}

void SingSongData::SetLocalStatus(bool local) {
  SCRIPTED(SingSongData, SetLocalStatus, local);
  mLocal = local;
}

bool SingSongData::Local() {
  SCRIPTED(SingSongData, Local);
  // Looks for the files themselves and does not consult mLocal.
  return Helper::CheckLocalFileExists(MusicManager::Instance().GetFilePaths(mID));
}

void SingSongData::SetBmsData(Bytes data) {
  SCRIPTED(SingSongData, SetBmsData, data);
  mBMS = BmsData::Parse(data);
  // Motions are optional: without the file, mMotions stays as it was.
  if (auto text = Assets::Bytes(Format("Dancing/{0}.txt", mID)))
    mMotions = DancingManager::Instance().Analyze(*text);
}

void SingSongData::UpdateSize(int index, int size) {
  SCRIPTED(SingSongData, UpdateSize, index, size);
  constexpr std::size_t kFiles = 4;
  // Sizes not yet reported count as 0. An index outside 0 to 3 makes at() throw. The total is
  // summed afresh, so reporting a file twice replaces its size instead of adding to it.
  mSize.resize(kFiles);
  mSize.at(index) = size;
  mTotalSize = std::accumulate(mSize.begin(), mSize.end(), 0);
}

void SingSongData::Select() { SCRIPTED(SingSongData, Select); }

std::optional<MotionData> SingSongData::CheckMotion(float time) {
  SCRIPTED(SingSongData, CheckMotion, time);
  std::optional<MotionData> latest;
  // Removes every motion that is due and returns just the last. With motions at 1, 2 and 5, a call
  // at 3 returns the one at 2, drops the one at 1 and leaves 5. Going back in time therefore
  // brings none back.
  while (HasMotions() && mMotions->begin()->first <= time)
    latest = mMotions->extract(mMotions->begin()).mapped();
  return latest;
}

void SingSongData::SetLyricData(Bytes data) {
  SCRIPTED(SingSongData, SetLyricData, data);
  mLyric = Lyric::Parse(RepairUtf8(data));
}
