#pragma once
#include "client/rooms/waiting/room_player_item.hpp"
#include "client/rooms/waiting/room_song_item.hpp"

// The panel in windows of singing rooms that lists either the players or the song queue. Template:
// content/ui/karaoke/lists.tmpl.
class SingLists : public ChildWindow {
 public:
  SingLists(Node* playersContainer, bool canClick);  // `canClick`: see RoomPlayerItem

  void Refresh();  // call after a change in the room
  void Switch();   // call after a change of tabs
  void Toggle();   // shows or hides the panel
  void UpdatePlayerList();
  void UpdateSongList();

  bool _repos = false;  // scrolls the next list to the top

 private:
  void Fill();
  void Show(const std::string& grid, const std::string& count);

  const bool canClick;
  std::vector<std::unique_ptr<RoomPlayerItem>> _MemberList;  // by slot
  std::vector<std::unique_ptr<RoomSongItem>> _songItems;
};
