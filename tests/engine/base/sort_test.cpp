#include "engine/base/sort.hpp"

#include <gtest/gtest.h>

#include <memory>
#include <numeric>
#include <random>
#include <stdexcept>

TEST(Sort, IsStableAndKeepsAllEntriesWithAnyComparison) {
  std::mt19937 random;
  for (int size : {0, 1, 2, 7, 100, 1000}) {
    std::vector<int> list(static_cast<std::size_t>(size));
    std::iota(list.begin(), list.end(), 0);
    const auto ordered = list;
    Sort(list, [&](int, int) { return static_cast<int>(random() % 3) - 1; });
    Sort(list, [](int, int) { return -1; });
    EXPECT_TRUE(std::ranges::is_permutation(list, ordered));
    Sort(list, [](int a, int b) { return a / 10 - b / 10; });
    EXPECT_TRUE(std::ranges::is_sorted(list, {}, [](int a) { return a / 10; }));
    Sort(list, [](int a, int b) { return a - b; });
    EXPECT_EQ(list, ordered);
    Sort(list, [](int a, int b) { return a % 2 - b % 2; });
    EXPECT_TRUE(std::ranges::is_sorted(list, {}, [](int a) { return std::pair(a % 2, a); }))
        << "equal ones stay";
  }
}

TEST(Sort, LeavesTheListUnchangedIfAComparisonThrows) {
  std::vector<std::shared_ptr<int>> list;
  for (int i = 0; i < 50; ++i) list.push_back(std::make_shared<int>(50 - i));
  const auto before = list;
  int left = 60;
  EXPECT_ANY_THROW(Sort(list, [&](auto& a, auto& b) {
    if (!--left) throw std::runtime_error("late");
    return *a - *b;
  }));
  EXPECT_EQ(list, before);
}

TEST(Sort, WritesNothingIfAComparisonEmptiesTheList) {
  std::vector<std::shared_ptr<int>> list;
  for (int i = 0; i < 50; ++i) list.push_back(std::make_shared<int>(50 - i));
  const auto former = list;
  Sort(list, [&](auto& a, auto& b) {
    list.clear();
    return *a - *b;
  });
  EXPECT_TRUE(list.empty());
  EXPECT_TRUE(std::ranges::all_of(former, [](auto& each) { return each.use_count() == 1; }));
}
