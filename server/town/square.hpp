#pragma once
// The town square: who is there, where they go and sit.
#include "client/protocol/messages/social_rooms.hpp"
#include "server/core/session.hpp"

namespace Server::Square {

// Those who live there are seen from every channel.
void Arrive(Session& player, bool inEveryChannel = false);
void Leave(Session& player);  // for a room or any other place; the others see them go
bool Has(Session& player);
bool IsSeen(Session& player);  // the others have heard of him by now
bool ShareAChannel(Session& one, Session& other);
void Show(Session& to, Session& visitor);  // where a neighbour is, and what he does there

struct Spot {
  float x = 0, z = 0;
};
Spot NearestFree(Session& player, Spot wanted);  // else beside whoever stands there, or would be hidden

void Walk(Session& player, const Qm::CS_PacketRoomWalkReq& request);
void Sit(Session& player, const Qm::CS_PacketRoomEnterPosReq& request);
void Act(Session& player, const Qm::CS_PacketRoomSnsActionReq& request);

struct Arrived {};  // raised for whoever comes

}  // namespace Server::Square
