#pragma once
#include "tools/journey/player.hpp"

// One tap, for a stranger and for one who has been here.
inline void SignInAsGuest(Player& player) {
  player.WaitFor("LoginWindow");
  player.Tap(player.Sees("LoginWindow/Welcome") ? "LoginWindow/Welcome/Continue" : "LoginWindow/Board/Guest");
}
