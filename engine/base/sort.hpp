#pragma once
#include <algorithm>

// Some comparisons of the game contradict themselves; std::sort would then leave the list's bounds. `compare`
// answers below zero when the first one comes first, as the game's scripts do. Equal entries keep their
// order.
template <class List, class Compare>
void Sort(List& list, Compare compare) {
#pragma clang diagnostic push
#pragma clang diagnostic ignored "-Wdeprecated-declarations"  // inside the standard library
  std::stable_sort(list.begin(), list.end(), [&](const auto& a, const auto& b) { return compare(a, b) < 0; });
#pragma clang diagnostic pop
}
