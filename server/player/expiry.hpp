#pragma once
#include "server/core/session.hpp"

namespace Server::Bag {
// Removes the next item to expire from bag and avatar on time, while the player is online.
void WatchExpiry(Session& player);
// Reports all newly expired items in one news entry, the first few by name.
void ReportExpired(Session& player);
}  // namespace Server::Bag
