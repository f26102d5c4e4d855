#pragma once
// Presents that players give each other: they are used up, and make the receiver more popular.
#include "server/shop/presents_kept.hpp"

namespace Server {

// Raised for the giver.
struct PresentGiven {
  int target = 0, itemcode = 0, count = 0;
  int popularity = 0;
};

}  // namespace Server
