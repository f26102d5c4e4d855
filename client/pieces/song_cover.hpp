#pragma once
#include "engine/common.hpp"

class Texture;

// The picture of a song, wherever one is shown.
class SongCover : public Object {
 public:
  static std::shared_ptr<Texture> Of(int song);  // the plain one for a song without its own, and for 0
};
