#pragma once
#include "engine/graphics/gl.hpp"

// The sun's two shadow maps: one for scenery, drawn again only when something there changes, and a
// close-fitting one for what moves.
class Shadows {
 public:
  // Draws the maps for what the camera looks at, and gives their places to the shaders.
  static void Update(const Camera& camera, const Light& light, FrameBlock& frame);
  static void Bind();
};

// Draws `count` indices of a renderer's mesh; the program is in use and the frame's block is set.
void DrawMesh(const Renderer& renderer, const Program& program, std::uint32_t first, std::uint32_t count);
void SendFrame(const FrameBlock& frame);
