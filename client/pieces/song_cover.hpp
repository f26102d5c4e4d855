#pragma once
#include "engine/common.hpp"

class Texture;

class SongCover : public Object {
 public:
  static std::shared_ptr<Texture> Of(int song);  // the plain one for a song without its own, and for 0
};
