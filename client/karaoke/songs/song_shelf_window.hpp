#pragma once
#include "client/karaoke/songs/sing_song_item.hpp"
#include "client/ui/ui_window.hpp"

// The songs to sing, by tab or by a search, with a preview of the chosen one and the player's stars. Its
// heirs say what becomes of the choice. The template's part is content/ui/karaoke/shelf.tmpl.
class SongShelfWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnDestroy() override;

  Routine UpdateUI();  // a cell in each frame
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
  int lastselect = 0;  // the tab, from 1

 protected:
  virtual bool ListsGuideSong() { return false; }
  bool HasChoice();  // else a tip asks for one
  // Closes the window afterwards; neither happens without the permission, or once the window has gone.
  void WithMicrophone(std::function<void()> step);

 private:
  int Tab();
  std::vector<std::shared_ptr<SingSongData>> Songs();
  void Rebuild();
  RoutineHandle building;
};
