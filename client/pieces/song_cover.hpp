#pragma once
#include "engine/common.hpp"

class Texture;

// The cover picture of a song.
class SongCover : public Object {
 public:
  static std::shared_ptr<Texture> Of(int song);  // the default for songs without their own, and for 0
};
