/*
 * Builds popup entries that act on the current room, and decides which ride actions a tapped
 * player offers. Rides first rules out rooms and players that cannot take part, then lets a
 * passenger do nothing but get off, and then compares the seats on both sides. Its entries go
 * through MakeEntry, whose action runs when the entry is tapped.
 */
#include "client/rooms/waiting/room_menu.hpp"

#include "client/core/helper.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/rooms/room_texts.hpp"
#include "client/world/avatar/mount.hpp"
#include "client/world/avatar/role.hpp"

CLASS(RoomMenu, Object);
METHODS(RoomMenu, Rides);

namespace {
constexpr int kRideAlong = 8400, kOfferRide = 8402, kLetOff = 8403;
}  // namespace

int RoomMenu::Seats(Role* role) { return role && role->mMount ? role->mMount->MaxPassenger() : 0; }

MenuButton RoomMenu::MakeEntry(const Box::Text& text, std::function<void(Room&)> act) {
  // The room is looked up at the tap, so an entry chosen outside a room does nothing.
  return {text.words, [act](Value) {
            if (auto room = Room::CurrentRoom()) act(*room);
          }};
}

std::vector<MenuButton> RoomMenu::Rides(int usersn) {
  using enum Qm::ROOMKIND;
  const int self = RoleManager::Instance().UID();
  const auto room = Room::CurrentRoom();
  if (!room || (room->RoomInfo->roomkind != ROOMKIND_NORMAL && room->RoomInfo->roomkind != ROOMKIND_SNS))
    return {};
  Role* me = room->GetMyRole();
  if (!me || !room->PlayerInSofa(usersn) || !room->PlayerInSofa(self)) return {};
  if (me->Data()->mDriver != 0) return {MakeEntry(Texts::kGetOff, [](Room& room) { room.PassengerOff(); })};
  if (usersn == self) return {};

  std::vector<MenuButton> menu;
  const auto& passengers = room->GetMyPlayer()->passengersn;
  // The viewer can ride along only while carrying nobody.
  if (Seats(room->GetRole(usersn)) > 0 && passengers.empty())
    menu.push_back(MakeEntry(kRideAlong, [=](Room& room) { room.RequestPassenger(usersn); }));
  // With 2 seats, 1 passenger leaves space for an offer; with 2 passengers only someone among them
  // gets an entry, to be let off.
  if (std::ssize(passengers) < Seats(me)) {
    if (room->Players.at(static_cast<std::size_t>(room->IDSlot(usersn)))->passengersn.empty())
      menu.push_back(MakeEntry(kOfferRide, [=](Room& room) { room.InvitePassenger(usersn); }));
  } else if (me->mMount && std::ranges::count(passengers, usersn)) {
    menu.push_back(MakeEntry(kLetOff, [=](Room& room) { room.KickPassenger(usersn); }));
  }
  return menu;
}
