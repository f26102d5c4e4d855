#pragma once
#include "engine/graphics/renderer.hpp"

// Merges an owner's small rigid meshes, such as a ride's body, wheels and wings, into one mesh with a bone
// for each, which may join a SkinnedBatch. Replaces them in the list; valid until the next call.
void MergeMovingParts(std::vector<Renderer*>& renderers);
void ForgetUnseenMovingParts();  // call it once a frame
