#pragma once
// Walking, sitting down and gestures within a room; see steps.cpp.
#include "client/protocol/messages/matches.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "server/rooms/rooms.hpp"

namespace Server {

// Raised when a player earns experience in a social room; features may add to `gain`.
struct EarnedInSocialRoom {
  Qm::CS_PacketRoomAddExpRes& gain;
};

}  // namespace Server

namespace Server::InRooms {

// True once the client has asked for the room's slots. Earlier steps were still meant for the square.
struct Arrival {
  bool isThere = false;
};

void Walk(Room& room, Session& player, const Qm::CS_PacketRoomWalkReq& request);
void TakeSpot(Room& room, Session& player, const Qm::CS_PacketRoomEnterPosReq& request);
void Act(Room& room, Session& player, const Qm::CS_PacketRoomSnsActionReq& request);

bool IsInteracting(Room& room, int usersn);  // hugging somebody, or the like
void MarkInteracting(Room& room, int usersn, double seconds);
inline Qm::PacketSlotUserInfo& SlotOf(Room& room, int usersn) { return *room.slots.at(room.SlotOf(usersn)); }
inline bool SharesARide(const Qm::PacketSlotUserInfo& slot) {
  return slot.driversn || !slot.passengersn.empty();
}

}  // namespace Server::InRooms
