/*
 * Sends the chosen song to the room's queue, on one of two paths. Normally RunWithMicrophone sends
 * the request and closes the window; while a guide is forced, the request goes out at once and the
 * window closes here.
 */
#include "client/karaoke/songs/song_shelf_window.hpp"
#include "client/model/guide/guide_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/ui/overlay/top_ui.hpp"

// Adds a song to the queue of a karaoke room.
class SingSelectSongWindow : public SongShelfWindow {
 public:
  void OnClickSelectSong() override;

 private:
  bool ListsGuideSong() override { return GuideManager::Instance().IsForceGuiding(); }
};

CLASS(SingSelectSongWindow, SongShelfWindow);

void SingSelectSongWindow::OnClickSelectSong() {
  SCRIPTED(SingSelectSongWindow, OnClickSelectSong);
  constexpr int kGetItFirst = 2224;
  auto room = Room::CurrentRoom();
  if (!room || !CheckSongSelected()) return;
  if (!_selectSong->HasDownload()) return TopUI::Instance().ShowTip(kGetItFirst);
  const int song = _selectSong->Song();
  if (!ListsGuideSong()) return RunWithMicrophone([song] { Room::SelectSongReq(song); });
  // The guided path enters the player and the guide song in the local room before the refresh, so
  // that whoever handles it already finds both.
  room->Singers.push_back(RoleManager::Instance().UID());
  room->Songs.push_back(SingSongItem::kGuideSong);
  ClientMsgDispatcher::Instance().Dispatch(MH_Room, MA_Refresh, {});
  Room::SelectSongReq(song);
  OnClickClose();
}
