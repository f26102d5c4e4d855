#pragma once
#include "client/rooms/waiting/room_window.hpp"

// The controls of a social room. A player at a spot has buttons to play, if it allows that, and to get up.
class SocialRoomWindow : public RoomWindow {
 public:
  void OnInit() override;
  void UpdateUI() override;
  void OnPlay();  // implemented in Lua
  void OnGetUp();
};
