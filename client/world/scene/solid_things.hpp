#pragma once
#include <array>
#include <functional>

#include "engine/base/math.hpp"

// The scenery that stands still and that nobody sees or walks through, as triangles in the world. The sky,
// the sea and the ground as a whole are none of it.
namespace SolidThings {
void Visit(const std::function<void(const std::array<Vector3, 3>&)>& visit);
}
