#pragma once
#include "client/protocol/enums.hpp"

class Node;

// Shows on the button to a mode's star rewards: the player's stars, those needed for the next reward, and
// whether one is ready.
void ShowStarGift(Node& button, Qm::GAMEMODE mode);
