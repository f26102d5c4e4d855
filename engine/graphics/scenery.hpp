#pragma once
#include "engine/graphics/camera.hpp"
#include "engine/graphics/renderer.hpp"

// The solid parts of all that stands still are one mesh with a part for each material. It is made anew when
// something joins or leaves, and holds only the triangles that the camera can see, near ones first.
class Scenery {
 public:
  // It is `fixed`, and nobody has moved it lately all the same.
  static bool Stands(const Renderer& renderer);
  static bool Holds(const Renderer& renderer, const Material& material);  // its parts of that material

  // A stand-in without a node, for a camera with perspective. None when nothing stands.
  static Renderer* SeenBy(const Camera& camera);
  static void EndFrame();  // forgets a place that has gone
};
