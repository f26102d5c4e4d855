#pragma once
#include <string>
#include <vector>

#include "engine/graphics/picture.hpp"

struct AtlasEntry {
  std::string name;
  Picture picture;
  int x = 0, y = 0;
};

// Packs pictures into one. Their edges are repeated by one pixel, so that neighbours never bleed in.
Picture PackPictures(std::vector<AtlasEntry>& pictures);
