#pragma once
#include "server/rooms/rooms.hpp"

namespace Qm {
struct CS_PacketRoomSlotlistRes;
}

namespace Server::InRooms {

void ListTumblers(Room& room, Qm::CS_PacketRoomSlotlistRes& list);  // the list of slots tells who has which

}  // namespace Server::InRooms
