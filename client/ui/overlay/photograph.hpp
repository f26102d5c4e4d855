#pragma once
#include "engine/base/callback.hpp"
#include "engine/base/object.hpp"
#include "engine/base/routine.hpp"
#include "engine/graphics/texture.hpp"

// Pictures of the screen show the windows, and nothing that lies above them. That goes on meanwhile: a tip
// has to leave.
class Photograph : public Object {
 public:
  static Routine Take(Callback<void(std::shared_ptr<Texture>)> show);  // at the end of this frame
};
