#pragma once
// The town square: who is there, where they go and sit.
#include "client/protocol/messages/social_rooms.hpp"
#include "server/core/session.hpp"

namespace Server::Square {

// `inEveryChannel` is for inhabitants: players in all channels see them.
void Arrive(Session& player, bool inEveryChannel = false);
void Leave(Session& player);  // for a room or any other place; notifies the others
bool Has(Session& player);
bool IsKnownToOthers(Session& player);  // true once others were notified of the arrival
bool AreInSameChannel(Session& one, Session& other);
void SendPlaceTo(Session& to, Session& visitor);  // sends the visitor's place and action

struct Spot {
  float x = 0, z = 0;
};
Spot NearestFreeSpot(Session& player, Spot wanted);  // `wanted`, or beside it if occupied or hidden

void Walk(Session& player, const Qm::CS_PacketRoomWalkReq& request);
void Sit(Session& player, const Qm::CS_PacketRoomEnterPosReq& request);
void Act(Session& player, const Qm::CS_PacketRoomSnsActionReq& request);

struct Arrived {};  // raised for a player who arrives on the square

}  // namespace Server::Square
