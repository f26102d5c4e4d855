#pragma once
// Small files that would cost much where they are shown.
#include "engine/graphics/picture.hpp"

struct HeavyPicture {
  const char* what;
  std::string bytes;
};

inline std::vector<HeavyPicture> HeavyPictures() {
  const std::string jpeg = Picture(40, 40).Jpeg();
  const auto scan = jpeg.find("\xff\xda");
  const std::string whole = jpeg.substr(0, jpeg.size() - 2);
  const auto withScans = [&](int count) {
    std::string bytes = whole;
    for (int i = 0; i < count; ++i) bytes += whole.substr(scan);
    return bytes;
  };
  std::string wide = Picture(40, 40).Png();
  wide.replace(16, 8, std::string("\0\0\x13\x7e\0\0\x13\x7e", 8));
  // A mark without a length, after which careless readers skip the head of what comes.
  constexpr std::size_t kLongestSegment = 0xffff;
  std::string hidden = "\xff\xd8\xff\x01" + withScans(150).substr(2) + "\xff\xd9";
  hidden.resize(std::max(hidden.size(), kLongestSegment + 4));
  hidden += jpeg.substr(2);
  return {{"scans without end", withScans(1500)},
          {"scans that hide", hidden},
          {"4990 pixels each way", wide},
          {"no picture", "some words"}};
}
