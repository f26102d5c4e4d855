#pragma once
#include "engine/base/time.hpp"
#include "tools/journey/player.hpp"

// As an impatient finger does. What the first half has asked for is there by the second.
inline void TapTwice(Player& player, Vector2 point) {
  constexpr double kBetween = 0.15;
  player.Tap(point);
  player.Until("the second half", [end = Time::Real() + kBetween] { return Time::Real() >= end; });
  player.Tap(point);
}
