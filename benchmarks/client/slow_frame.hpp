#pragma once
#include <functional>

#include "tools/journey/player.hpp"

// The slowest frame in a hundred of those that come while `runs` is true: the main thread's own time in the
// game, without the drawing, the server and the other threads.
double SlowFrame(Player& game, const std::function<bool()>& runs);
