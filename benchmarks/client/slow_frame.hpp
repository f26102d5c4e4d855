#pragma once
#include <functional>

#include "tools/journey/player.hpp"

// Runs frames while `runs` returns true.
// Returns the 99th percentile of the main thread's processor time per frame, in milliseconds.
double SlowFrame(Player& game, const std::function<bool()>& runs);
