#pragma once
// Levels that are filled by points.
#include <numeric>

#include "server/player/players.hpp"

namespace Server {

// `sizeOf` returns the points that fill a level; `points` count within the level. The highest level fills and
// stays. Players above it, since an operator removed levels, keep theirs.
template <class SizeOf>
void AddPoints(int& level, int& points, int more, int highest, SizeOf sizeOf) {
  Require(more >= 0, Qm::ret_error_code::ERROR_OPERATE_FAILED);
  if (level > highest || highest < 1) return;
  std::int64_t all = std::int64_t{points} + more;
  for (level = std::max(level, 1); level < highest && all >= sizeOf(level); ++level) all -= sizeOf(level);
  points = static_cast<int>(std::min<std::int64_t>(all, sizeOf(level)));
}

// Adds points to a level, with a list of all levels' sizes.
inline void AddPoints(int& level, int& points, int more, const std::vector<int>& sizes) {
  AddPoints(level, points, more, static_cast<int>(sizes.size()),
            [&](int each) { return sizes.at(static_cast<std::size_t>(each - 1)); });
}

// Returns the points that fill all levels below `level`, plus `points`.
inline int TotalPoints(const std::vector<int>& sizes, int level, int points) {
  const auto filled = std::clamp<std::ptrdiff_t>(level - 1, 0, std::ssize(sizes));
  return std::accumulate(sizes.begin(), sizes.begin() + filled, points);
}

}  // namespace Server
