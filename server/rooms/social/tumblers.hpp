#pragma once
#include "server/rooms/rooms.hpp"

namespace Qm {
struct CS_PacketRoomSlotlistRes;
}

namespace Server::InRooms {

void ListTumblers(Room& room, Qm::CS_PacketRoomSlotlistRes& list);  // adds each tumbler's holder

}  // namespace Server::InRooms
