#pragma once
#include "client/model/songs/dance_song_data.hpp"
#include "client/model/songs/sing_song_data.hpp"
#include "client/net/ears.hpp"

class AudioMixer;

// The catalogue of all songs, in the order of their tables, and the stars that the player has won with them.
// Empty until the scripts call InitDatas. Look-ups return none, or 0, for unknown songs.
class MusicManager : public Singleton<MusicManager>, public Ears {
 public:
  using DanceSongs = std::vector<std::shared_ptr<DanceSongData>>;
  using SingSongs = std::vector<std::shared_ptr<SingSongData>>;
  static inline std::string FOLDER = "music/", SUFFIX = ".mp3";
  static constexpr int kHardestForNewcomers = 5;  // highest song level in newcomers' channels

  MusicManager();
  void InitDatas();
  Held<SongData> GetSongData(std::uint32_t id);  // looks among karaoke songs first
  int GetMusicIdByTypeAndSongName(Qm::MEDIA_TYPE type, std::string songName);
  static std::shared_ptr<AudioMixer> Mixer();

  // Dance songs
  void AddDanceSongData(std::shared_ptr<DanceSongData> data);
  void AddDanceSongDataOffline(std::shared_ptr<DanceSongData> data);  // for the note tester
  Held<DanceSongData> GetDanceSongData(std::uint32_t id);
  Held<DanceSongData> GetDanceSongDataOffline(std::uint32_t id);
  // The song danced for `id`: without a teacher, the lesson is replaced by the mode's first song.
  Held<DanceSongData> WithoutTeacher(std::uint32_t id, Qm::GAMEMODE mode);
  Held<Qm::DanceSongInfo> GetDanceSongInfo(int id);
  const DanceSongs& AllDanceSongs() const { return mDanceSongs; }
  const DanceSongs& AllDanceSongsOffline() const { return mDanceSongsOffline; }
  DanceSongs SearchDanceSongs(std::string text);  // searches name and artist
  int RandDanceSong(Qm::GAMEMODE mode, int diff);
  Held<DanceSongData> CurrentDanceSong;  // for scripts

  // Karaoke songs
  void AddSongData(std::shared_ptr<SingSongData> data);
  Held<SingSongData> GetSingSongData(std::uint32_t id);
  const SingSongs& AllSingSongs() const { return mSingSongs; }
  SingSongs GetLocalSingSongs();
  SingSongs SearchSingSongs(int type);
  SingSongs SearchSingSongs(std::string text);
  SingSongs SearchSingSongs(Gender gender);
  SingSongs GetHasSingSongs();  // songs that this account started on this device
  void AddHasSingSongs(int id);
  static float GetCoefficient(BpmLevel level);

  // The files of a karaoke song
  void UpdateSongData(std::uint32_t id, bool local);
  bool CheckLocal(std::uint32_t id);
  std::vector<std::string> GetFilePaths(std::uint32_t id);  // voice, accompaniment, chart, lyrics
  std::vector<std::string> GetDataPaths(std::uint32_t id);  // paths of chart and lyrics
  std::string GetPostfix(std::uint32_t id);
  void LoadSongData(std::uint32_t id,
                    MethodCallback1 callback);  // loads nothing: the caller passes the files to OnDataLoaded
  void OnDataLoaded(std::vector<Bytes> loaded, std::uint32_t id);

  // Stars
  int GetSongStar(Qm::GAMEMODE gamemode, int musicid, int diff);
  void UpdateSongStar(Qm::GAMEMODE gamemode, int musicid, int diff, int star);  // never lowers the stars
  int GetModeSongStars(Qm::GAMEMODE gamemode);
  bool IsStarRewardTaken(int id) const;
  void GetStarInfoReq();
  void GetStarInfoRes(const Bytes& stream);
  void OnRoomStarGetRes(const Bytes& stream);
  void AppReset(Args pars);
  std::vector<int> mGotStarRewards;

  SingSongs mSingSongs;
  DanceSongs mDanceSongs, mDanceSongsOffline;
  std::vector<int> mHasSingSongs;
  std::map<Qm::GAMEMODE, std::map<std::string, int>> mSongStars;  // by "<song>_<difficulty>"

 private:
  void LoadSungSongs();
  std::optional<int> singer;  // owner of mHasSingSongs
  MethodCallback1 mOnDataLoaded;
};
