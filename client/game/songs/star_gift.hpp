#pragma once
#include "client/protocol/enums.hpp"

class Node;

// On the button that leads to the rewards for a mode's stars: how many there are, how many the next reward
// needs, and whether one waits.
void ShowStarGift(Node& button, Qm::GAMEMODE mode);
