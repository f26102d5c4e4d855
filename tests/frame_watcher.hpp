/*
 * Runs a test's function after drawn frames through one World callback that outlives the watchers.
 */
#pragma once
#include "engine/objects/world.hpp"

// During its lifetime, calls `step` after each drawn frame.
class FrameWatcher {
 public:
  explicit FrameWatcher(std::function<void()> step) {
    constexpr int kOnceDrawn = 1;
    // Being static, it registers once per process; later watchers just replace `look`. They share
    // it, so two must not overlap.
    static const bool joined = (World::On(
                                    World::Phase::Draw, "a test's eyes",
                                    [] {
                                      if (look) look();
                                    },
                                    kOnceDrawn),
                                true);
    static_cast<void>(joined);
    look = std::move(step);
  }
  ~FrameWatcher() { look = nullptr; }
  FrameWatcher(const FrameWatcher&) = delete;

 private:
  static inline std::function<void()> look;
};
