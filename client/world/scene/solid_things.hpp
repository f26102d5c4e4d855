#pragma once
#include <array>
#include <functional>

#include "engine/base/math.hpp"

// Visits the triangles of static, solid scenery, in world space. Leaves out the sky, the sea and the ground
// as a whole.
namespace SolidThings {
void Visit(const std::function<void(const std::array<Vector3, 3>&)>& visit);
}
