#pragma once
#include "engine/graphics/picture.hpp"

// Upright, whichever way the camera was held. One that is too large for a Picture, as many phones take them,
// comes at a half, a quarter or an eighth of its size. Throws for a damaged one.
Picture DecodeJpeg(std::string_view bytes);
