#include "engine/graphics/cover.hpp"

#include "engine/base/time.hpp"

namespace {
std::int64_t since = 0, until = 0;  // first and last frame of the latest cover
}

void Cover::SetFront(const Cover& cover) {
  front = cover;
  if (!cover.camera) return;
  if (until + 1 < Time::Frames()) since = Time::Frames();  // a new cover: the previous frame had none
  until = Time::Frames();
}

bool Cover::MayFree(std::int64_t drawn, int frames) {
  constexpr int kArrival = 15;  // frames by which `drawn` may precede `since`
  constexpr int kReturn = 2;    // frames until all is drawn again
  const bool comesBack = drawn >= since - kArrival && drawn <= since && Time::Frames() <= until + kReturn;
  return drawn + frames < Time::Frames() && !comesBack;
}
