#pragma once
#include "client/ui/boxes/box.hpp"
#include "client/ui/boxes/message_boxes.hpp"

class Role;
class Room;

// Entries of the menus of a room's people: in their list, and at their figures.
class RoomMenu : public Object {
 public:
  // The menu may stay open while people come and go, so an entry knows its player, never his slot.
  static MenuButton Entry(const Box::Text& text, std::function<void(Room&)> act);
  static std::vector<MenuButton> Rides(int usersn);  // ride along, offer a seat, get off
  static int Seats(Role* role);                      // for others, on his ride; 0 without one
};
