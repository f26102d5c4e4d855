#pragma once
#include "engine/base/math.hpp"

// A colour that a text marks, as it can be read where its label stands: dark labels stand on light pages,
// light ones on dark plates. There it grows darker or lighter until it reaches a contrast of 4.5.
Color Legible(const Color& marked, const Color& label);
