#pragma once
#include "client/ui/ui_window.hpp"

// For what opens with news, and not by the player's own finger: a tap in its first moment was meant for what
// lay there before, and ends in it without an answer. So do those of a finger that has gone on tapping since.
void HoldFirstTaps(UIWindow& window);
