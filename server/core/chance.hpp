/*
 * Draws list elements with equal chances or by weight; each draw goes through RandomIndex, which
 * refuses an empty range.
 */
#pragma once
// Random choice from a list. Throws if there is nothing to draw.
#include <stdexcept>
#include <vector>

#include "engine/base/random.hpp"

namespace Server {

inline std::size_t RandomIndex(std::size_t size) {
  if (!size) throw std::out_of_range("there is nothing to draw from");
  return static_cast<std::size_t>(Random(0, static_cast<int>(size)));
}

template <class List>
auto& PickRandom(List& all) {
  return all[RandomIndex(std::size(all))];
}

template <class T>
T TakeRandom(std::vector<T>& all) {  // removes the drawn item
  const auto drawn = all.begin() + static_cast<std::ptrdiff_t>(RandomIndex(all.size()));
  T taken = std::move(*drawn);
  all.erase(drawn);
  return taken;
}

template <class Row>
const Row& PickByOdds(const std::vector<Row>& all, int Row::* odds) {
  // Negative odds count as 0. With odds 2, 0 and 3 the sum is 5: a draw of 2 drops to 0, stays 0,
  // then reaches -3, which picks the third row. Without positive odds, RandomIndex throws.
  std::size_t sum = 0;
  for (auto& row : all) sum += static_cast<std::size_t>(std::max(row.*odds, 0));
  auto drawn = static_cast<std::int64_t>(RandomIndex(sum));
  return *std::ranges::find_if(all, [&](auto& row) { return (drawn -= std::max(row.*odds, 0)) < 0; });
}

}  // namespace Server
