#pragma once
#include "tools/journey/player.hpp"

// Plays as another program says, frame by frame beside that one's own game: see SecondGame, which writes the
// orders. They come on the standard input, a line each, and an empty line is the next frame. Ends with them.
void FollowOrders(Player& player);
