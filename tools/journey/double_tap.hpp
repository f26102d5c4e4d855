#pragma once
#include "engine/base/time.hpp"
#include "tools/journey/player.hpp"

// Taps at once, without waiting until a tap is accepted.
inline void TapBlindly(Player& player, Vector2 point) {
  for (auto phase : {TouchPhase::Began, TouchPhase::Ended}) {
    player.Touch(phase, point);
    player.Frames(1);
  }
}

// Taps twice, like a hasty player. The second tap hits whatever the first has opened.
inline void TapTwice(Player& player, Vector2 point, double between = 0.15) {
  player.Tap(point);
  player.Until("the second half", [end = Time::Real() + between] { return Time::Real() >= end; });
  TapBlindly(player, point);
}
