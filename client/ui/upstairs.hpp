#pragma once
#include <functional>

#include "client/core/callbacks.hpp"

// What the windows and the overlay need of the rooms above them. These put their answers here when they
// start; until then the neutral ones hold.
struct Upstairs {
  static inline std::function<bool()> isGuiding = [] {
    return false;
  };  // a step of the novice guide is current
};
