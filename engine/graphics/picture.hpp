#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// An image in memory, from the upper left: RGBA, 8 bits each, not premultiplied.
struct Picture {
  int width = 0, height = 0;
  std::vector<std::uint8_t> pixels;

  Picture() = default;
  Picture(int width, int height)
      : width(width), height(height), pixels(static_cast<std::size_t>(width) * height * 4) {}
  std::uint8_t* At(int x, int y) { return &pixels[(static_cast<std::size_t>(y) * width + x) * 4]; }
  const std::uint8_t* At(int x, int y) const { return const_cast<Picture*>(this)->At(x, y); }

  static Picture Decode(std::string_view bytes);  // PNG or JPEG; throws for anything else
  static Picture Load(const std::string& file);
  std::string Png() const;
  std::string Jpeg(int quality = 90) const;
  void Save(const std::string& file) const;  // as PNG
  Picture Scaled(int largestSide) const;     // smooth; a smaller picture stays as it is

  // Share of the pixels (0 to 1) that differ by more than `tolerance` (0 to 255) in any colour; 1 for another
  // size. `difference` shows them red over a pale copy.
  double Difference(const Picture& other, int tolerance, Picture* difference = nullptr) const;
};
