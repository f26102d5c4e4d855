#pragma once
#include "tools/journey/player.hpp"

// Carries out the orders of another program, frame by frame beside that program's own game (see SecondGame).
// Reads an order per line from the standard input, up to its end; an empty line runs the next frame.
void FollowOrders(Player& player);
