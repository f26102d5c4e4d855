/*
 * Keeps the catalogue of karaoke and dance songs, filled from the config tables by InitDatas, and
 * answers lookups, searches and random picks from it. Searches return new lists that point to the
 * same song objects, so a status set on a song is visible through both. The list of sung songs
 * belongs to one account at a time and is loaded when first needed. For a karaoke song's files,
 * the order in Suffixes ties together the paths, the loaded data and the calls that store it.
 */
#include "client/model/songs/music_manager.hpp"

#include "client/config/data_manager.hpp"
#include "client/core/helper.hpp"
#include "client/core/name_search.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/songs/song_lists.hpp"
#include "client/resources/resource_loader.hpp"
#include "client/resources/resource_manager.hpp"
#include "engine/base/random.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"
#include "engine/sound/audio_mixer.hpp"

CLASS(MusicManager, LuaObjectBase);
FIELDS(MusicManager, FOLDER, SUFFIX, mSingSongs, mDanceSongs, mDanceSongsOffline, mHasSingSongs, mSongStars,
       mGotStarRewards, CurrentDanceSong);
MAY_BE_NONE(MusicManager, CurrentDanceSong);
MAY_BE_NONE(MusicManager, Mixer, 0);
METHODS(MusicManager, AllDanceSongs, AllDanceSongsOffline, AllSingSongs, IsStarRewardTaken);

namespace {

template <class Songs>
typename Songs::value_type Find(const Songs& songs, std::uint32_t id) {
  // The projection reads mID through the pointer, so the lists must not hold null; Put sees to
  // that.
  auto found = std::ranges::find(songs, id, &SongData::mID);
  return found == songs.end() ? nullptr : *found;
}

template <class Song>
void Put(std::vector<Song>& songs, const Song& song) {
  if (!song) throw std::invalid_argument("no song");
  auto found = std::ranges::find(songs, song->mID, &SongData::mID);
  if (found == songs.end())
    songs.push_back(song);
  else
    *found = song;
}

template <class Songs, class F>
Songs Where(Songs songs, F holds) {
  // The list was passed by value, so songs are removed from a copy and the catalogue keeps them.
  std::erase_if(songs, [&](auto& song) { return !holds(*song); });
  return songs;
}

template <class Songs>
Songs Matching(const Songs& songs, const std::string& text) {
  return Where(songs, [&](SongData& song) {
    return song.IsOpen() && (NameSearch::Finds(song.Name(), text) || NameSearch::Finds(song.Artist(), text));
  });
}

template <class Table>
int IdOfName(Table& table, const std::string& name) {
  // The first row with the name wins; 0 means that there is none.
  for (auto [id, row] : table.GetUnits())
    if (row->name == name) return row->id;
  return 0;
}

std::vector<std::string> Suffixes() {
  // The order matters: GetDataPaths picks the chart and the lyrics by their positions 2 and 3.
  return {MusicManager::SUFFIX, "-inst" + MusicManager::SUFFIX, ".bms", ".lrc"};
}

std::string SungSongsPath(const std::string& whose) {
  return Format("{0}/serverfiles/has_sing_list{1}.bytes", Device::persistentPath, whose);
}

}  // namespace

void MusicManager::InitDatas() {
  SCRIPTED(MusicManager, InitDatas);
  auto& tables = DataManager::Instance();
  // Only the two lists that are filled below are emptied; the offline dance songs stay.
  mSingSongs.clear();
  mDanceSongs.clear();
  for (auto [id, row] : tables._singSongDatas->GetUnits()) AddSongData(SingSongData::Create(row));
  for (auto [id, row] : tables._danceSongDatas->GetUnits()) AddDanceSongData(DanceSongData::Create(row));
}

Held<SongData> MusicManager::GetSongData(std::uint32_t id) {
  SCRIPTED(MusicManager, GetSongData, id);
  // Karaoke songs come first, so they win if both lists hold the id.
  if (auto song = GetSingSongData(id)) return song;
  return GetDanceSongData(id);
}

int MusicManager::GetMusicIdByTypeAndSongName(Qm::MEDIA_TYPE type, std::string songName) {
  SCRIPTED(MusicManager, GetMusicIdByTypeAndSongName, type, songName);
  auto& tables = DataManager::Instance();
  if (type == Qm::MEDIA_TYPE::MEDIA_DANCE) return IdOfName(*tables._danceSongDatas, songName);
  return type == Qm::MEDIA_TYPE::MEDIA_KTV ? IdOfName(*tables._singSongDatas, songName) : 0;
}

std::shared_ptr<AudioMixer> MusicManager::Mixer() {
  SCRIPTED_STATIC(MusicManager, Mixer);
  static Held<AudioMixer> m_AudioMixer;
  // Loaded on first use and then kept. If the load gives null, the next call tries again.
  if (!m_AudioMixer) m_AudioMixer = Common::ResourceLoader::Load<AudioMixer>("AudioMixer.mixer");
  return m_AudioMixer;
}

// Dance songs

void MusicManager::AddDanceSongData(std::shared_ptr<DanceSongData> data) {
  SCRIPTED(MusicManager, AddDanceSongData, data);
  Put(mDanceSongs, data);
}

void MusicManager::AddDanceSongDataOffline(std::shared_ptr<DanceSongData> data) {
  SCRIPTED(MusicManager, AddDanceSongDataOffline, data);
  Put(mDanceSongsOffline, data);
}

Held<DanceSongData> MusicManager::GetDanceSongData(std::uint32_t id) {
  SCRIPTED(MusicManager, GetDanceSongData, id);
  return Find(mDanceSongs, id);
}

Held<DanceSongData> MusicManager::GetDanceSongDataOffline(std::uint32_t id) {
  SCRIPTED(MusicManager, GetDanceSongDataOffline, id);
  return Find(mDanceSongsOffline, id);
}

Held<DanceSongData> MusicManager::WithoutTeacher(std::uint32_t id, Qm::GAMEMODE mode) {
  SCRIPTED(MusicManager, WithoutTeacher, id, mode);
  constexpr const char* kFirstSongs[] = {"GUIDE_CLASSIC", "GUIDE_VOS", "GUIDE_TAIGU", "GUIDE_BUBBLE"};
  // Only the last two digits of the mode count, so 1 and 101 both give index 0. For 0 the result
  // wraps round to a huge index, which the next test rejects.
  const auto index = static_cast<std::size_t>(static_cast<int>(mode) % 100 - 1);
  if (id != DanceSongData::kLesson || index >= std::size(kFirstSongs)) return GetDanceSongData(id);
  // The tutorial's song is replaced by the one configured for the mode; every other id is looked
  // up unchanged.
  return GetDanceSongData(static_cast<std::uint32_t>(Helper::GetGlobalConfig(kFirstSongs[index])));
}

Held<Qm::DanceSongInfo> MusicManager::GetDanceSongInfo(int id) {
  SCRIPTED(MusicManager, GetDanceSongInfo, id);
  // Reads the config table itself, so it doesn't depend on InitDatas having filled the catalogue.
  for (auto [key, row] : DataManager::Instance()._danceSongDatas->GetUnits())
    if (row->id == id) return row;
  return nullptr;
}

MusicManager::DanceSongs MusicManager::SearchDanceSongs(std::string text) {
  SCRIPTED(MusicManager, SearchDanceSongs, text);
  return Matching(mDanceSongs, text);
}

int MusicManager::RandDanceSong(Qm::GAMEMODE mode, int diff) {
  SCRIPTED(MusicManager, RandDanceSong, mode, diff);
  bool isNewcomer = RoleManager::Instance().InNewerChannel();
  auto songs = Where(mDanceSongs, [&](DanceSongData& song) {
    // The tutorial's song and id 0 are never drawn. GetSongLevel gives 0 for an unlisted level, so
    // newcomers can still get such a song.
    return song.ID() != DanceSongData::kLesson && song.ID() != 0 && song.IsInModel(mode) &&
           !(isNewcomer && song.GetSongLevel(mode, diff) > kHardestForNewcomers);
  });
  // The caller has to treat 0 as no song, which is why id 0 is filtered out above.
  if (songs.empty()) {
    LogError("Rand song fail!");
    return 0;
  }
  // This relies on Random leaving out its upper bound, since the size itself is no valid index.
  return static_cast<int>(songs[static_cast<std::size_t>(Random(0, static_cast<int>(songs.size())))]->ID());
}

// Karaoke songs

void MusicManager::AddSongData(std::shared_ptr<SingSongData> data) {
  SCRIPTED(MusicManager, AddSongData, data);
  Put(mSingSongs, data);
  // Put comes first because it throws for null, so `data` can be used here.
  data->SetLocalStatus(CheckLocal(data->ID()));
}

Held<SingSongData> MusicManager::GetSingSongData(std::uint32_t id) {
  SCRIPTED(MusicManager, GetSingSongData, id);
  return Find(mSingSongs, id);
}

MusicManager::SingSongs MusicManager::GetLocalSingSongs() {
  SCRIPTED(MusicManager, GetLocalSingSongs);
  return Where(mSingSongs, [](SingSongData& song) { return song.Local(); });
}

MusicManager::SingSongs MusicManager::SearchSingSongs(int type) {
  SCRIPTED(MusicManager, SearchSingSongs, type);
  return Where(mSingSongs, [&](SingSongData& song) { return song.IsOpen() && song.Type() == type; });
}

MusicManager::SingSongs MusicManager::SearchSingSongs(std::string text) {
  SCRIPTED(MusicManager, SearchSingSongs, text);
  return Matching(mSingSongs, text);
}

MusicManager::SingSongs MusicManager::SearchSingSongs(Gender gender) {
  SCRIPTED(MusicManager, SearchSingSongs, gender);
  return Where(mSingSongs, [&](SingSongData& song) { return song.IsOpen() && song.Gender() == gender; });
}

// Loads the account's list. The first account to load one takes over the shared list of earlier versions.
void MusicManager::LoadSungSongs() {
  constexpr std::size_t kChecksum = 4;
  const int self = RoleManager::Instance().UID();
  // The account is noted before anything is read, so a missing or damaged file is not read again
  // until the account changes.
  if (std::exchange(singer, self) == self) return;
  mHasSingSongs.clear();
  const std::string path = SungSongsPath(Format("_{0}", self)), old = SungSongsPath("");
  // Renaming removes the shared list, so a second account can't inherit it. An account with a file
  // of its own leaves it alone.
  if (!Files::Exists(path) && Files::Exists(old)) Files::Rename(old, path);
  auto file = Files::Read(path);
  // A file too short for the checksum counts as an empty list.
  if (!file || file->size() < kChecksum) return;
  try {
    mHasSingSongs = ReadNumbers(std::string_view(*file).substr(kChecksum));
  } catch (const DamagedMessage& fault) {  // songs stay available without the history
    LogWarning(Format("The list of sung songs is damaged: {0}", fault.what()));
  }
}

MusicManager::SingSongs MusicManager::GetHasSingSongs() {
  SCRIPTED(MusicManager, GetHasSingSongs);
  LoadSungSongs();
  SingSongs songs;
  // Ids without a song in the catalogue are left out of the result but stay in mHasSingSongs, so
  // the next save keeps them.
  for (int id : mHasSingSongs)
    if (auto song = GetSingSongData(static_cast<std::uint32_t>(id))) songs.push_back(song);
  return songs;
}

void MusicManager::AddHasSingSongs(int id) {
  SCRIPTED(MusicManager, AddHasSingSongs, id);
  // Loading first is essential: the whole list is written back below, so saving an unloaded one
  // would erase the account's history. It also sets `singer`, whose value the path needs.
  LoadSungSongs();
  if (std::ranges::count(mHasSingSongs, id)) return;
  mHasSingSongs.push_back(id);
  auto list = std::make_shared<Qm::SungSongs>();
  list->ids = mHasSingSongs;
  Common::ResourceManager::SaveProtoBin(SungSongsPath(Format("_{0}", singer.value())), list, false);
}

float MusicManager::GetCoefficient(BpmLevel level) {
  SCRIPTED_STATIC(MusicManager, GetCoefficient, level);
  // The two enums are matched by name, so a new BpmLevel needs a namesake in BpmCoefficient. A
  // value of 3 there gives the factor 1.3.
  auto steps = reflect::ValueOf<BpmCoefficient>(NameOf(level)).value();
  return 1 + 0.1f * static_cast<float>(steps);
}

// The files of a karaoke song

void MusicManager::UpdateSongData(std::uint32_t id, bool local) {
  SCRIPTED(MusicManager, UpdateSongData, id, local);
  if (auto song = GetSingSongData(id)) song->SetLocalStatus(local);
}

bool MusicManager::CheckLocal(std::uint32_t id) {
  SCRIPTED(MusicManager, CheckLocal, id);
  // The bundle alone decides; the chart and the lyrics are not looked for.
  return Helper::CheckLocalFileExists(Format("{0}{1}.assetbundle", FOLDER, id));
}

std::vector<std::string> MusicManager::GetFilePaths(std::uint32_t id) {
  SCRIPTED(MusicManager, GetFilePaths, id);
  auto paths = Suffixes();
  for (auto& path : paths) path = Format("{0}{1}{2}", FOLDER, id, path);
  return paths;
}

std::vector<std::string> MusicManager::GetDataPaths(std::uint32_t id) {
  SCRIPTED(MusicManager, GetDataPaths, id);
  auto paths = GetFilePaths(id);
  // Chart first, then lyrics: OnDataLoaded expects the loaded data in this order.
  return {paths.at(2), paths.at(3)};
}

std::string MusicManager::GetPostfix(std::uint32_t id) {
  SCRIPTED(MusicManager, GetPostfix, id);
  std::string all;
  // The suffixes keep the order of GetFilePaths, separated by commas.
  for (auto& suffix : Suffixes()) all += (all.empty() ? "" : ",") + suffix;
  return all;
}

void MusicManager::LoadSongData(std::uint32_t id, MethodCallback1 callback) {
  SCRIPTED(MusicManager, LoadSongData, id, callback);
  // Only the callback is stored here, and OnDataLoaded calls it. A second call before that
  // replaces the first one's callback.
  mOnDataLoaded = callback;
}

void MusicManager::OnDataLoaded(std::vector<Bytes> loaded, std::uint32_t id) {
  SCRIPTED(MusicManager, OnDataLoaded, loaded, id);
  if (auto song = GetSingSongData(id)) {
    // Fewer than two entries throw here, and the callback then stays pending. For an unknown song
    // the data is ignored, but the callback still runs.
    song->SetBmsData(loaded.at(0));
    song->SetLyricData(loaded.at(1));
  }
  // The callback is cleared before it runs, so it is called once, and one that itself calls
  // LoadSongData doesn't lose the new callback.
  if (auto callback = std::exchange(mOnDataLoaded, nullptr)) callback();
}
