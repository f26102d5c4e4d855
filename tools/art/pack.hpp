#pragma once
#include <string>
#include <vector>

#include "engine/graphics/picture.hpp"

struct Packed {
  std::string name;
  Picture picture;
  int x = 0, y = 0;
};

// Lays pictures side by side into one; their edges are drawn one pixel further, so that neighbours never
// shine through.
Picture PackPictures(std::vector<Packed>& pictures);
