#pragma once
#include "client/ui/boxes/box.hpp"
#include "client/ui/boxes/message_boxes.hpp"

class Role;
class Room;

// Menu entries for a room's players, in the list and at their avatars.
class RoomMenu : public Object {
 public:
  // An entry refers to a player, not to a slot, since slots may change while the menu is open.
  static MenuButton MakeEntry(const Box::Text& text, std::function<void(Room&)> act);
  static std::vector<MenuButton> Rides(int usersn);  // entries to ride along, offer a seat, get or let off
  static int Seats(Role* role);                      // passenger seats; 0 without a ride
};
