/*
 * Finds a place in the atlas for each picture, then copies them all into it. The sizes decide the
 * width first; then rows are filled and x and y written into the entries. The entries keep their
 * order in the vector, since only `order` is sorted.
 */
#include "tools/art/pack.hpp"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numeric>
#include <stdexcept>

constexpr int kMargin = 2, kLargest = 4096;

Picture PackPictures(std::vector<AtlasEntry>& pictures) {
  std::vector<std::size_t> order(pictures.size());
  std::iota(order.begin(), order.end(), 0);
  std::stable_sort(order.begin(), order.end(), [&](std::size_t a, std::size_t b) {
    return pictures[a].picture.height > pictures[b].picture.height;
  });
  double area = 0;
  int widest = 0;
  for (auto& entry : pictures) {
    area += (entry.picture.width + 2.0 * kMargin) * (entry.picture.height + 2.0 * kMargin);
    widest = std::max(widest, entry.picture.width + 2 * kMargin);
  }
  // An area of 5000 gives 128, as 64 * 64 is only 4096.
  int side = 64;
  while (side < widest || side * 1.0 * side < area) side *= 2;
  int x = 0, y = 0, row = 0;
  for (auto index : order) {  // in rows, tallest first
    auto& entry = pictures[index];
    int width = entry.picture.width + 2 * kMargin, height = entry.picture.height + 2 * kMargin;
    // `side` is at least `widest`, so a picture always fits the width of a fresh row.
    if (x + width > side) x = 0, y += row, row = 0;
    entry.x = x + kMargin;
    entry.y = y + kMargin;
    x += width;
    row = std::max(row, height);
  }
  // Rounds up to a multiple of 4: 130 becomes 132.
  int height = (y + row + 3) / 4 * 4;
  if (side > kLargest || height > kLargest)
    throw std::runtime_error("the pictures need more than one atlas: part the folder");

  Picture all(side, height);
  for (auto& entry : pictures) {
    const auto& from = entry.picture;
    // Runs one pixel past each edge, where clamp repeats the border; the outer pixel of the margin
    // is left alone.
    for (int v = -1; v <= from.height; ++v)
      for (int u = -1; u <= from.width; ++u)
        std::memcpy(all.At(entry.x + u, entry.y + v),
                    from.At(std::clamp(u, 0, from.width - 1), std::clamp(v, 0, from.height - 1)), 4);
  }
  return all;
}
