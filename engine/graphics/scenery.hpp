#pragma once
#include "engine/graphics/camera.hpp"
#include "engine/graphics/renderer.hpp"

// Merges the opaque parts of static renderers into one mesh, with a part per material. It is rebuilt when a
// renderer joins or leaves, and holds only the triangles that the camera can see, near ones first.
class Scenery {
 public:
  // True if `renderer` is `fixed` and has not moved lately.
  static bool IsStill(const Renderer& renderer);
  static bool IsMerged(const Renderer& renderer, const Material& material);

  // Returns the merged renderer, which has no node, or null. Only for perspective cameras.
  static Renderer* MergedRendererFor(const Camera& camera);
  static void EndFrame();  // frees the merged mesh if no longer drawn
};
