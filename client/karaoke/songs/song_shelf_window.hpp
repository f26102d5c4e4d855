#pragma once
#include "client/karaoke/songs/sing_song_item.hpp"
#include "client/ui/ui_window.hpp"

// Lists songs by tab or search, with a preview of the chosen one and the player's stars. Subclasses use the
// choice. Template part: content/ui/karaoke/shelf.tmpl.
class SongShelfWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnDestroy() override;

  Routine UpdateUI();  // fills a cell in each frame
  void OnSwitchToggle();
  void OnClickSearch();
  void OnClickCancelSearch();
  void OnSelectSongItem(SingSongItem* item);
  void OnClickStarReward();
  void OnClickClose();
  void OnRoomStarGetRes(const Bytes& stream);
  virtual void OnClickSelectSong() = 0;

  std::vector<std::shared_ptr<SingSongItem>> _songItems;
  Ref<SingSongItem> _selectSong;
  bool _isSearching = false;
  int lastselect = 0;  // the selected tab, from 1

 protected:
  virtual bool ListsGuideSong() { return false; }
  bool CheckSongSelected();  // shows a tip if no song is selected
  // Runs `step` and closes the window, if recording is permitted and the window still open.
  void RunWithMicrophone(std::function<void()> step);

 private:
  int Tab();
  std::vector<std::shared_ptr<SingSongData>> Songs();
  void RebuildList();
  RoutineHandle building;
};
