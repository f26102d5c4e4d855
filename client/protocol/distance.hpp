#pragma once
// Positions on the earth: x is the longitude, y the latitude, in degrees.
#include <cmath>

#include "engine/base/math.hpp"

inline const Vector2 kTownCentre{120.51f, 30.6f};  // for devices without a position

// Flat-map approximation: exact enough for nearby players.
inline double MetresBetween(Vector2 a, Vector2 b) {
  constexpr double kDegree = 3.14159265 / 180, kEarthRadius = 6371229;
  const double narrowing = std::cos((double{a.y} + b.y) * 0.5 * kDegree);
  return std::hypot((double{b.x} - a.x) * narrowing, double{b.y} - a.y) * kDegree * kEarthRadius;
}
