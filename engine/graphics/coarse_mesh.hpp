#pragma once
#include "engine/graphics/mesh.hpp"

// A skinned mesh of one part with fewer triangles, whose surface stays within `error` of the true one, also
// when its joints bend. One for shadows keeps only the shape.
std::shared_ptr<Mesh> CoarseMesh(const Mesh& mesh, float error, bool isShadow);
