#pragma once
#include "engine/graphics/renderer.hpp"

// How far a drawn surface may lie from the true one without anybody seeing it, in world units.
struct Grain {
  float anywhere = 0;
  float perUnit = 0;  // of distance from the eye
  Vector3 eye{0};
  bool isShadow = false;  // then neither colours nor edges count
};

// A dressed figure is ten meshes on the same bones. Those that also share their material are drawn as one,
// with no more triangles than the grain asks for: stand-ins take their place in the list, and hold until the
// next call.
void MergeFigures(std::vector<Renderer*>& renderers, const Grain& grain);
void ForgetUnseenFigures();  // once a frame
