#pragma once
#include "tools/journey/player.hpp"

// Plays a first evening, from the launch screen to the Dance Hall. `./play` starts with it where there is no
// display; tools/tour shows the rest.
void PlayFirstEvening(Player& player);

// The steps of a journey.
void MakeAnAvatar(Player& player);
void WalkAboutTown(Player& player);          // sits down, changes clothes, looks around
void EnterTheHall(Player& player);           // from the square
void OpenARoom(Player& player);              // from the square
void DanceARound(Player& player, int mode);  // as the room's master, until the results show
