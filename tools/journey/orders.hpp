#pragma once
#include "tools/journey/player.hpp"

// Plays by orders of another program, frame by frame beside that program's own game: see SecondGame, which
// writes them. Reads one per line from the standard input, up to its end; an empty line is the next frame.
void FollowOrders(Player& player);
