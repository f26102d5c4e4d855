#pragma once
#include "engine/graphics/gl.hpp"

// The sun's two shadow maps: one for scenery, redrawn only when it or the map's region changes, and a
// tight one for moving objects.
class Shadows {
 public:
  // Draws the maps for the camera's view, and sets their matrices in `frame`.
  static void Update(const Camera& camera, const Light& light, FrameBlock& frame);
  static void Bind();
};

// Draws `count` indices of a renderer's mesh. The caller has set the program and the frame's block.
void DrawMesh(const Renderer& renderer, const Program& program, std::uint32_t first, std::uint32_t count);
void UploadFrameBlock(const FrameBlock& frame);
