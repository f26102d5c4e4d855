#pragma once
#include "client/rooms/waiting/room_window.hpp"

// The controls of a social room. A seated player has two more buttons: play, and get up.
class SocialRoomWindow : public RoomWindow {
 public:
  void OnInit() override;
  void UpdateUI() override;
  void OnPlay();  // implemented in Lua
  void OnGetUp();
};
