#include "engine/graphics/cover.hpp"

#include "engine/base/time.hpp"

namespace {
std::int64_t since = 0, until = 0;  // frames, of the latest time that something covered the screen
}

void Cover::Hang(const Cover& cover) {
  front = cover;
  if (!cover.camera) return;
  if (until + 1 < Time::Frames()) since = Time::Frames();  // one window may take over from another
  until = Time::Frames();
}

bool Cover::Forgets(std::int64_t drawn, int frames) {
  constexpr int kArrival = 15;  // of a window, which may hide the town at once
  constexpr int kReturn = 2;    // until the first picture without it
  const bool comesBack = drawn >= since - kArrival && drawn <= since && Time::Frames() <= until + kReturn;
  return drawn + frames < Time::Frames() && !comesBack;
}
