#pragma once
#include <algorithm>
#include <iterator>
#include <vector>

// A stable sort that is safe with inconsistent comparisons, even random ones from scripts, where std::sort
// and std::stable_sort would leave the list's bounds. `compare` returns below zero if the first entry comes
// first. If it throws, or changes the list's length, the list stays as it then is.
template <class List, class Compare>
void Sort(List& list, Compare compare) {
  using Entry = typename List::value_type;
  std::vector<Entry> sorted(list.begin(), list.end()), merged = sorted;
  const auto isBefore = [&](const Entry& a, const Entry& b) { return compare(a, b) < 0; };
  const auto count = std::ssize(sorted);
  for (std::ptrdiff_t width = 1; width < count; width *= 2, sorted.swap(merged))
    for (std::ptrdiff_t begin = 0; begin < count; begin += 2 * width) {
      const auto at = [&](std::ptrdiff_t place) {
        return std::make_move_iterator(sorted.begin() + std::min(place, count));
      };
      const auto middle = at(begin + width);
      std::merge(at(begin), middle, middle, at(begin + 2 * width), merged.begin() + begin, isBefore);
    }
  if (std::ssize(list) == count) std::ranges::move(sorted, list.begin());
}
