#pragma once
// One of many by chance. The lists must not be empty.
#include "engine/base/random.hpp"

namespace Server {

template <class List>
auto& AnyOf(List& all) {
  return all[static_cast<std::size_t>(Random(0, static_cast<int>(std::size(all))))];
}

template <class T>
T TakeAny(std::vector<T>& all) {  // out of the list
  const auto drawn = all.begin() + Random(0, static_cast<int>(all.size()));
  T taken = std::move(*drawn);
  all.erase(drawn);
  return taken;
}

template <class Row>
const Row& AnyByOdds(const std::vector<Row>& all, int Row::* odds) {  // their sum is above 0
  int sum = 0;
  for (auto& row : all) sum += row.*odds;
  int drawn = Random(0, sum);
  return *std::ranges::find_if(all, [&](auto& row) { return (drawn -= row.*odds) < 0; });
}

}  // namespace Server
