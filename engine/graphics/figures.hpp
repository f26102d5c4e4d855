#pragma once
#include "engine/graphics/renderer.hpp"

// Allowed geometric error of simplified meshes, in world units.
struct MeshErrorLimits {
  float anywhere = 0;
  float perUnit = 0;  // more per unit of distance from `eye`
  Vector3 eye{0};
  bool isShadow = false;  // ignores colours and edges
};

// Merges the meshes of a dressed figure, about ten on the same bones, where they share a material, and
// simplifies them as `limits` allows. The merged renderers replace them in the list, and are valid until the
// next call.
void MergeFigures(std::vector<Renderer*>& renderers, const MeshErrorLimits& limits);
void ForgetUnseenFigures();  // call it once a frame
