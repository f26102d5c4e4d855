#pragma once
#include "client/game/songs/dance_song_item.hpp"
#include "client/model/songs/music_manager.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_window.hpp"

// Settings of the room's next dance: mode, stage, difficulty, speed and song. Opens with the room's values;
// OK sends the changes. Random choices hold the drawn value.
class DanceSettingWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnDestroy() override;
  void OnOpen(Args pars) override;
  void OnClose() override;

  virtual void UpdateUI();
  virtual void UpdateSongList();
  virtual void OnSelectSong(Value row);
  virtual void OnModleLeft();
  virtual void OnModleRight();
  virtual void OnClickOK();
  virtual void OnClickClose();
  void UpdateSongList(MusicManager::DanceSongs list);  // shows search results
  void OnClickSearch();
  void OnClickCancelSearch();
  void OnSelectDiff();
  void OnSelectSpeed();
  void OnSceneLeft();
  void OnSceneRight();
  void OnClickStarReward();
  void OnClickHardLock();
  void OnRoomStarGetRes(const Bytes& stream);

  Qm::GAMEMODE _gameMode = Qm::GAMEMODE::SINGLE_GAMEMODE_CLASSIC;  // without the hundreds that mark teams
  int m_Scene = 0, _songId = 0, m_Diff = 1, m_Speed = 1;
  bool _randMode = false, _randScene = false, _randSong = false;
  Qm::GAMEMODE _lastGameMode{};  // this and the next three: the room's values on opening
  int m_LastScene = 0;
  bool _lastRandMode = false, _lastRandScene = false;
  std::vector<std::shared_ptr<DanceSongItem>> m_SongList;  // all rows made so far
  Ref<DanceSongItem> m_SelectSong;
  bool m_IsSearching = false;

 protected:
  static constexpr int kModes = 4;
  int Mode() const { return static_cast<int>(_gameMode); }
  void BindControls();  // binds all controls that need no room
  void ShowSelectedToggle(const char* toggles, int chosen);
  void ShowMode();
  void UpdateStarGift();
  void ShowSongs(const MusicManager::DanceSongs& songs);  // null is the row for a random song
  void Select(DanceSongItem* row);

  static constexpr const char *kDiffToggles = "Top/Diffs/ToggleDiff_", *kSpeedToggles = "Speeds/ToggleSpeed_";

 private:
  int SelectedToggle(const char* toggles, int otherwise);
  void ShowLocks();  // marks what beginners cannot use
  void ShowScene();
  void SwitchMode(int step);
  void SwitchScene(int step);
  void ChooseRandomModeFor(DanceSongData& song);
  bool MayUseScene();  // if not, shows the reason
  void Preview();
  void StopSongPreview();

  int teamMode = 0;
  std::vector<TopName> overlay;  // overlay parts that the window below had shown
};
