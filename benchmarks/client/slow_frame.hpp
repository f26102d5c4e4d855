#pragma once
#include <functional>

#include "tools/journey/player.hpp"

// Runs frames while `runs` returns true. Returns the 99th percentile of their processor time on the main
// thread, in milliseconds.
double SlowFrame(Player& game, const std::function<bool()>& runs);
