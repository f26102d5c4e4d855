/*
 * Lets a developer pick mode, song, difficulty and speed for a test match, using the controls of
 * the settings window it derives from. The first values come from the NotesTest object, which must
 * exist. OK writes song, difficulty and speed back to it and opens the match window that belongs
 * to the mode.
 */
#include "client/core/game.hpp"
#include "client/game/songs/dance_setting_window.hpp"
#include "client/game/tester/notes_test.hpp"
#include "client/ui/ui_manager.hpp"

// The note tester's song chooser: without a room, a stage or random choices. OK starts the match.
class NotesTestSettingWindow : public DanceSettingWindow {
 public:
  void OnOpen(Args pars) override;
  void UpdateUI() override;
  void UpdateSongList() override;
  void OnSelectSong(Value row) override;
  void OnModleLeft() override;
  void OnModleRight() override;
  void OnClickOK() override;
  void OnClickClose() override;

 private:
  void ChooseMode(int mode);
};

CLASS(NotesTestSettingWindow, DanceSettingWindow);

void NotesTestSettingWindow::OnOpen(Args pars) {
  SCRIPTED(NotesTestSettingWindow, OnOpen, pars);
  BindControls();
  GetChild("Left/SelectScene")->SetActive(false);
  const NotesTest& tester = *NotesTest::Instance;
  _gameMode = tester.gameMode;
  _songId = tester.musicid;
  m_Diff = tester.diff;
  m_Speed = tester.speed;
  ShowSelectedToggle(kDiffToggles, m_Diff);
  ShowSelectedToggle(kSpeedToggles, m_Speed);
  UpdateUI();
}

void NotesTestSettingWindow::UpdateUI() {
  SCRIPTED(NotesTestSettingWindow, UpdateUI);
  ShowMode();
  UpdateStarGift();
  UpdateSongList();
}

void NotesTestSettingWindow::UpdateSongList() {
  SCRIPTED(NotesTestSettingWindow, UpdateSongList);
  ShowSongs(MusicManager::Instance().AllDanceSongsOffline());
}

void NotesTestSettingWindow::OnSelectSong(Value row) {
  SCRIPTED(NotesTestSettingWindow, OnSelectSong, row);
  Select(row.To<DanceSongItem*>());
  // Select comes first because m_SelectSong is read here. A row without a song leaves the earlier
  // _songId in place.
  if (auto& song = m_SelectSong->Data()) _songId = static_cast<int>(song->ID());
}

void NotesTestSettingWindow::OnModleLeft() {
  SCRIPTED(NotesTestSettingWindow, OnModleLeft);
  // Modes run from 1 to 4 and wrap round: 3 goes to 2, and 1 goes to 4.
  ChooseMode(Mode() == 1 ? kModes : Mode() - 1);
}

void NotesTestSettingWindow::OnModleRight() {
  SCRIPTED(NotesTestSettingWindow, OnModleRight);
  // The remainder wraps the other way: 2 gives 3, and 4 gives 0 + 1 = 1.
  ChooseMode(Mode() % kModes + 1);
}

void NotesTestSettingWindow::ChooseMode(int mode) {
  _gameMode = static_cast<Qm::GAMEMODE>(mode);
  // Each change of mode returns to speed 1, while song and difficulty are kept.
  m_Speed = 1;
  UpdateUI();
}

void NotesTestSettingWindow::OnClickOK() {
  SCRIPTED(NotesTestSettingWindow, OnClickOK);
  // The order follows the mode numbers: mode 1 takes the first name and mode 4 the last. A mode
  // outside 1 to 4 makes at() throw.
  constexpr std::array kMatchWindows{"ClassicsDanceWindow", "DanceControllerWindow", "TaiguDanceWindow",
                                     "BubbleDanceWindow"};
  NotesTest& tester = *NotesTest::Instance;
  tester.musicid = _songId;
  tester.diff = m_Diff;
  tester.speed = m_Speed;
  // The chooser closes only if the match window opened, so after a failure the player can choose
  // again.
  if (Qm::UIManager::OpenWindow(kMatchWindows.at(static_cast<std::size_t>(Mode() - 1))))
    Qm::UIManager::CloseWindow("NotesTestSettingWindow", true);
}

// Restarts the game: the tester has replaced the server connection.
void NotesTestSettingWindow::OnClickClose() {
  SCRIPTED(NotesTestSettingWindow, OnClickClose);
  Game::RestartGame();
}
