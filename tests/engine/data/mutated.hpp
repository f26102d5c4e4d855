#pragma once
#include <gtest/gtest.h>

#include <exception>
#include <random>
#include <string>

// Feeds a reader with damaged, truncated and empty variants of a good file. It may throw or read them;
// sanitizers and the test's time limit catch the rest.
template <class Reader>
void ReadMutated(const std::string& good, Reader read, int count = 400) {
  std::mt19937 chance(234);
  auto below = [&](std::size_t n) { return std::uniform_int_distribution<std::size_t>(0, n - 1)(chance); };
  int refused = 0;
  for (int i = 0; i < count; ++i) {
    std::string bad = good;
    if (i == 0)
      bad.clear();
    else if (i % 4 == 1)
      bad.resize(below(bad.size()));
    for (std::size_t k = i % 4 == 1 ? 0 : 1 + below(4); k > 0 && !bad.empty(); --k) {
      // Half of the damage hits the beginning and the end, where headers and indexes are.
      std::size_t at = below(2) ? below(bad.size()) : below(std::min<std::size_t>(bad.size(), 64));
      if (below(4) == 0) at = bad.size() - 1 - at;
      constexpr char kNasty[] = {'\0', '\xFF', '\x7F', '\x80', '"', '['};
      bad[at] = below(2) ? kNasty[below(std::size(kNasty))] : static_cast<char>(chance());
    }
    try {
      read(bad);
    } catch (const std::exception& error) {
      EXPECT_STRNE(error.what(), "") << "an error has a name";
      ++refused;
    }
  }
  EXPECT_GT(refused, 0);
}
