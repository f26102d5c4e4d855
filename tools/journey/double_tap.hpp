#pragma once
#include "engine/base/time.hpp"
#include "tools/journey/player.hpp"

// Without a look at what lies there now.
inline void TapBlindly(Player& player, Vector2 point) {
  for (auto phase : {TouchPhase::Began, TouchPhase::Ended}) {
    player.Touch(phase, point);
    player.Frames(1);
  }
}

// As an impatient finger does. What the first half has asked for is there by the second.
inline void TapTwice(Player& player, Vector2 point, double between = 0.15) {
  player.Tap(point);
  player.Until("the second half", [end = Time::Real() + between] { return Time::Real() >= end; });
  TapBlindly(player, point);
}
