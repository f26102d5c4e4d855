#pragma once
#include "client/rooms/waiting/room_window.hpp"

// Over a social room. Who sits somewhere gets two buttons more: to play there, and to get up.
class SocialRoomWindow : public RoomWindow {
 public:
  void OnInit() override;
  void UpdateUI() override;
  void OnPlay();  // these two by the scripts
  void OnGetUp();
};
