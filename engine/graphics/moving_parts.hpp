#pragma once
#include "engine/graphics/renderer.hpp"

// A ride is a body, wheels and wings: small, stiff meshes that move. Those of one owner become one mesh
// with a bone for each, which may join a crowd. Stand-ins take their place in the list, and hold until
// the next call.
void MergeMovingParts(std::vector<Renderer*>& renderers);
void ForgetUnseenMovingParts();  // once a frame
