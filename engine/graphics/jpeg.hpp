#pragma once
#include "engine/graphics/picture.hpp"

// Decodes a JPEG, rotated by its orientation tag. Photos that are too large for a Picture, as from many
// phones, are reduced to a half, a quarter or an eighth. Throws for damaged data.
Picture DecodeJpeg(std::string_view bytes);
