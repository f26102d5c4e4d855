#pragma once
#include "tools/journey/player.hpp"

// A first evening in the game, from the launch screen to the Dance Hall. `./play` begins with it where there
// is no display; what follows is shown by tools/tour.
void PlayTheGame(Player& player);

// Its parts.
void MakeAnAvatar(Player& player);
void WalkAboutTown(Player& player);          // sits down, changes clothes, looks around
void EnterTheHall(Player& player);           // from the square, with the Dance Hall in sight
void OpenARoom(Player& player);              // likewise
void DanceARound(Player& player, int mode);  // as its master, until the results are shown
