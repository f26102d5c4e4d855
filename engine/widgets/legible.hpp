#pragma once
#include "engine/base/math.hpp"

// Returns a mark-up colour, darkened or lightened to a contrast of 4.5 with the label's background. Dark
// labels are assumed to be on light pages, light ones on dark plates.
Color MakeLegible(const Color& marked, const Color& label);
