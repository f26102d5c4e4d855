#pragma once
#include <algorithm>
#include <iterator>
#include <vector>

// Some comparisons of the game contradict themselves, and scripts replace others, by chance even: std::sort
// and std::stable_sort would leave the list's bounds. `compare` answers below zero when the first one comes
// first, as the game's scripts do. Equal entries keep their order; when a comparison fails, or has made the
// list longer or shorter, the list stays as it then is.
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
