#pragma once
#include "engine/base/routine.hpp"
#include "engine/graphics/texture.hpp"

// Shows the screen as it is at the end of this frame, without what lies above the windows. That goes on
// meanwhile: a tip has to leave.
Routine Photograph(std::function<void(std::shared_ptr<Texture>)> show);
