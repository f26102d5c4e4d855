#pragma once
#include "tools/journey/player.hpp"

// Signs in with one tap, for new and known guests.
inline void SignInAsGuest(Player& player) {
  player.WaitFor("LoginWindow");
  player.Tap(player.Sees("LoginWindow/Welcome") ? "LoginWindow/Welcome/Continue" : "LoginWindow/Board/Guest");
}
