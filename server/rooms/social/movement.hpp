#pragma once
// Walking, sitting down and gestures within a room; see steps.cpp.
#include "client/protocol/messages/matches.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "server/rooms/rooms.hpp"

namespace Server {

// Raised for whoever is paid for his company in a social room; features add what it brings him besides.
struct StayedInCompany {
  Qm::CS_PacketRoomAddExpRes& gain;
};

}  // namespace Server

namespace Server::InRooms {

// Whoever has asked who is in the room stands there. What came before was said on the square, on the way.
struct Arrival {
  bool isThere = false;
};

void Walk(Room& room, Session& player, const Qm::CS_PacketRoomWalkReq& request);
void TakeSpot(Room& room, Session& player, const Qm::CS_PacketRoomEnterPosReq& request);
void Act(Room& room, Session& player, const Qm::CS_PacketRoomSnsActionReq& request);

bool Interacts(Room& room, int usersn);               // is in the middle of a hug, or the like
void Occupy(Room& room, int usersn, double seconds);  // with one
inline Qm::PacketSlotUserInfo& SlotOf(Room& room, int usersn) { return *room.slots.at(room.SlotOf(usersn)); }
inline bool SharesARide(const Qm::PacketSlotUserInfo& slot) {
  return slot.driversn || !slot.passengersn.empty();
}

}  // namespace Server::InRooms
