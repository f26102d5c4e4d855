#pragma once
#include <algorithm>
#include <cstdint>
#include <stdexcept>

// To be asked before a picture is decoded: a small file may claim gigabytes.
inline void RequirePictureSize(std::int64_t width, std::int64_t height) {
  constexpr std::int64_t kLargestSide = 16384, kMostPixels = 25'000'000;
  if (std::min(width, height) < 1) throw std::runtime_error("a damaged picture: it has no size");
  if (std::max(width, height) > kLargestSide || width * height > kMostPixels)
    throw std::runtime_error("the picture is too large");
}
