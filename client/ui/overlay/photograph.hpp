#pragma once
#include "engine/base/callback.hpp"
#include "engine/base/object.hpp"
#include "engine/base/routine.hpp"
#include "engine/graphics/texture.hpp"

// Takes screenshots of the windows without the overlay above them, which keeps running: tips must still
// expire.
class Photograph : public Object {
 public:
  static Routine Take(Callback<void(std::shared_ptr<Texture>)> show);  // at the end of this frame
};
