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
  std::string scans = whole, wide = Picture(40, 40).Png();
  for (int i = 0; i < 1500; ++i) scans += whole.substr(scan);
  wide.replace(16, 8, std::string("\0\0\x13\x7e\0\0\x13\x7e", 8));
  return {{"scans without end", scans}, {"4990 pixels each way", wide}, {"no picture", "some words"}};
}
