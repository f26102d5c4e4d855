#pragma once
// The town square: who is there, where they go and sit.
#include "server/core/session.hpp"

namespace Server::Square {

// A client arrives by asking for the list of players. Those who live there are seen from every channel.
void Arrive(Session& player, bool inEveryChannel = false);
void Leave(Session& player);  // for a room or any other place; the others see them go
bool Has(Session& player);
bool IsTaken(Session& player, float x, float z);  // somebody else stands there

struct Arrived {};  // raised for whoever comes

}  // namespace Server::Square
