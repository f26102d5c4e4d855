#pragma once
#include "tools/journey/player.hpp"

// A first evening in the game, from the launch screen on. `./play` shows it where there is no display, and a
// test plays it each time. Every room adds what a player would do there.
void PlayTheGame(Player& player);

// Its parts.
void MakeAnAvatar(Player& player);
void WalkAboutTown(Player& player);          // sits down, changes clothes, looks around
void EnterTheHall(Player& player);           // from the square, with the Dance Hall in sight
void OpenARoom(Player& player);              // likewise
void DanceARound(Player& player, int mode);  // as its master, until the results are shown
