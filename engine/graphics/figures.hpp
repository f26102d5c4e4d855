#pragma once
#include "engine/graphics/renderer.hpp"

// A dressed figure is ten meshes on the same bones. Those that also share their material are drawn as one:
// the list comes back with stand-ins in their place, which live until the next frame that doesn't need them.
std::vector<Renderer*> MergeFigures(const std::vector<Renderer*>& renderers);
