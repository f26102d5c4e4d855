#pragma once
#include "client/config/rows/songs.hpp"
#include "client/model/songs/chart_text.hpp"
#include "client/model/songs/song_data.hpp"
#include "engine/base/held.hpp"

class BmsData;
class OsuData;
struct NotesInfo;

// A dance song: timing, modes, levels, and the conversion of its chart files to notes. Input modes are 1 to
// 4, difficulties 1 to 3.
class DanceSongData : public SongData {
 public:
  static constexpr int kLesson = 30000;                 // the song of every mode's tutorial
  static constexpr int kHot = 1, kOnlyForTheGuide = 3;  // types; any other but 0 is "new"

  DanceSongData() = default;
  explicit DanceSongData(const Qm::DanceSongInfo& song);
  static std::shared_ptr<DanceSongData> Create(std::shared_ptr<Qm::DanceSongInfo> song);

  float Dpn() const { return m_Dpn; }             // seconds of a measure
  float StickTime() const { return m_Minitime; }  // seconds of a line
  float BeatTime() const { return m_BeatTime; }
  int WaitBeat() const { return m_WaitBeat; }  // beats of the lead-in
  float WaitTime() const { return m_WaitTime; }
  int ModelTag() const { return m_ModelTag; }
  void SetBpm(int bpm);

  bool IsInModel(Qm::GAMEMODE mode);
  int GetSongLevel(Qm::GAMEMODE mode, int diff);
  int GetNotesNum(int diff);

  // These throw DamagedChart, and return nothing for the classic mode: it has its own step files.
  std::string GetNotesText(Qm::GAMEMODE mode, int diff);
  Held<BmsData> GetBmsData(Qm::GAMEMODE mode, std::string notetext);
  Held<OsuData> GetOsuData(Qm::GAMEMODE mode, std::string notetext);
  Held<NotesInfo> GetNotesInfo(Qm::GAMEMODE mode, std::string notetext);
  Held<NotesInfo> CreateNotesInfos(std::shared_ptr<BmsData> bmsData);
  Held<NotesInfo> CreateNotesInfos(std::shared_ptr<OsuData> osuData);

  std::vector<int> m_NotesNum{0, 0, 0};
  float m_Dpn = 0, m_Minitime = 0, m_BeatTime = 0, m_WaitTime = 0;
  int m_ModelTag = 0, m_WaitBeat = 0;
  std::map<Qm::GAMEMODE, std::vector<int>> m_Levels;
};
