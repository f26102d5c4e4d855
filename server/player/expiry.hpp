#pragma once
#include "server/core/session.hpp"

namespace Server::Bag {
// The next thing that runs out while the player is here leaves the bag, and the avatar, on time.
void WatchExpiry(Session& player);
// One line of the news for all of which the player has not heard, with the first things by name.
void TellWhatRanOut(Session& player);
}  // namespace Server::Bag
