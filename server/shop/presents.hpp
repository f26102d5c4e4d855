#pragma once
// Presents between players, by hand or from the shop. Those by hand are used up, and make the receiver more
// popular.
#include "server/shop/presents_kept.hpp"

namespace Server {

// Raised for the giver of a present; if it is from the shop, only for real players.
struct PresentGiven {
  int target = 0, closeness = 0;
};

// Raised only for presents by hand.
struct PresentHandedOver {
  int target = 0, itemcode = 0, count = 0;
};

}  // namespace Server
