#pragma once
#include "engine/objects/world.hpp"

// While this lives, looks at each picture that the player gets, also at those that stand for one frame.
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
