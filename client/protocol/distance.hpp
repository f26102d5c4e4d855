#pragma once
// Places on the earth as messages tell them: x is the longitude, y the latitude, in degrees.
#include <cmath>

#include "engine/base/math.hpp"

inline const Vector2 kTownCentre{120.51f, 30.6f};  // for a device that does not know where it is

// As on a flat map, which is near enough for neighbours.
inline double MetresBetween(Vector2 a, Vector2 b) {
  constexpr double kDegree = 3.14159265 / 180, kEarthRadius = 6371229;
  const double narrowing = std::cos((double{a.y} + b.y) * 0.5 * kDegree);
  return std::hypot((double{b.x} - a.x) * narrowing, double{b.y} - a.y) * kDegree * kEarthRadius;
}
