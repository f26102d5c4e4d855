#pragma once
#include "engine/base/time.hpp"
#include "engine/widgets/interface.hpp"
#include "tools/journey/player.hpp"

// A finger that taps by the clock, as real ones do, however long the frames are.
struct SteadyFinger {
  Player& player;
  double frame = Player::kFrame;

  void WaitUntil(double time) {
    while (Time::Real() + frame < time) player.Frames(1, frame);
  }
  void Tap(Vector2 point, double time) {
    constexpr double kTouches = 0.07;  // seconds between touch and release
    for (auto [phase, when] : {std::pair(TouchPhase::Began, time), {TouchPhase::Ended, time + kTouches}}) {
      WaitUntil(when);
      Input::Post({.phase = phase, .position = point, .time = when});
    }
  }
  // Taps a button as soon as a player could react, and again until `isHeard`. Returns the seconds from its
  // first appearance until then, or infinity.
  double TapUntilHeard(const std::string& path, const std::function<bool()>& isHeard) {
    constexpr double kReacts = 0.25, kNext = 0.35;
    constexpr int kPatience = 14;
    auto isShown = [&] {
      return player.Sees(path) &&
             InterfaceCamera::TopMost(Player::PointOf(World::Find(path))) == World::Find(path);
    };
    for (const double end = Time::Real() + 20; !isShown(); player.Frames(1, frame))
      if (Time::Real() > end) throw std::runtime_error("never seen: " + path);
    const double seen = Time::Real();
    for (int tap = 0; tap < kPatience; ++tap) {
      const double time = seen + kReacts + tap * kNext;
      while (Time::Real() + frame < time) {
        player.Frames(1, frame);
        if (isHeard()) return Time::Real() - seen;
      }
      if (player.Sees(path)) Tap(Player::PointOf(World::Find(path)), time);
    }
    return std::numeric_limits<double>::infinity();
  }
};
