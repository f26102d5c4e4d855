#pragma once
#include "engine/graphics/mesh.hpp"

// Simplifies a skinned mesh of one part. The surface stays within `error` of the original, also when joints
// bend. For shadows it keeps only the shape.
std::shared_ptr<Mesh> SimplifyMesh(const Mesh& mesh, float error, bool isShadow);
