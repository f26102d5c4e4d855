/*
 * Lets a test look at each frame once it is drawn. The first object hooks into the draw phase,
 * once per process, and the hook calls the current step. That step is shared, so only one object
 * should live at a time.
 */
#pragma once
#include "engine/objects/world.hpp"

// During its lifetime, calls `step` after each drawn frame.
class EachPicture {
 public:
  explicit EachPicture(std::function<void()> step) {
    constexpr int kOnceDrawn = 1;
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
  ~EachPicture() { look = nullptr; }
  EachPicture(const EachPicture&) = delete;

 private:
  static inline std::function<void()> look;
};
