/*
 * Reduces a skinned mesh with meshoptimizer, as far as an error limit allows. Triangles are chosen
 * on a copy of the positions, shifted by joint weights, while the result takes its vertices from
 * the source. The source needs at least one vertex and one part, and weights that run parallel to
 * its vertices.
 */
#include "engine/graphics/coarse_mesh.hpp"

#include <meshoptimizer.h>

namespace {

// At rest an elbow is a straight tube, and would lose its edge loops. So vertices are first shifted in a
// different direction for each joint.
std::vector<Vector3> ShiftedByJoint(const Mesh& mesh) {
  // Weights are bytes, hence the division by 255 below. A vertex wholly on one joint moves by 0.04
  // to 0.057 units.
  constexpr float kPush = 0.04f, kGoldenAngle = 2.4f;
  std::vector<Vector3> pushes, positions;
  pushes.reserve(mesh.joints.size());
  positions.reserve(mesh.vertices.size());
  for (float turn = 0; pushes.size() < mesh.joints.size(); turn += kGoldenAngle)
    pushes.push_back(Vector3(std::cos(turn), std::sin(turn / 2), std::sin(turn)) * (kPush / 255));
  for (std::size_t i = 0; i < mesh.vertices.size(); ++i) {
    Vector3& position = positions.emplace_back(mesh.vertices[i].position);
    for (int k = 0; k < 4; ++k)
      position += pushes[mesh.weights[i].joints[k]] * static_cast<float>(mesh.weights[i].weights[k]);
  }
  return positions;
}

}  // namespace

std::shared_ptr<Mesh> SimplifyMesh(const Mesh& mesh, float error, bool isShadow) {
  const std::vector<Vector3> bent = ShiftedByJoint(mesh);
  const std::size_t count = bent.size();
  constexpr std::size_t kStride = sizeof(Vector3);
  auto coarse = std::make_shared<Mesh>();
  // The target count passed below is 0, so only the error stops the simplifier. It expects an
  // error relative to the mesh's extent: 0.01 units at a scale of 2 become 0.005.
  auto& indices = coarse->indices = mesh.indices;
  // Corners at the same shifted position get one index, so that seams in uv or normals do not hold
  // back a shadow.
  if (isShadow)
    meshopt_generateShadowIndexBuffer(indices.data(), mesh.indices.data(), indices.size(), bent.data(), count,
                                      kStride, kStride);
  // Keeps open edges, as where a sleeve meets an arm, except for shadows.
  indices.resize(meshopt_simplify(indices.data(), indices.data(), indices.size(), &bent[0].x, count, kStride,
                                  0, error / meshopt_simplifyScale(&bent[0].x, count, kStride),
                                  isShadow ? 0 : meshopt_SimplifyLockBorder));

  // Renumbers vertices by first use and drops the others: indices 7, 2, 7 become 0, 1, 0.
  constexpr auto kUnused = ~std::uint32_t();
  std::vector<std::uint32_t> places(count, kUnused);
  std::uint32_t kept = 0;
  for (auto& index : indices) {
    if (places[index] == kUnused) places[index] = kept++;
    index = places[index];
  }
  coarse->vertices.resize(kept);
  coarse->weights.resize(kept);
  for (std::size_t i = 0; i < count; ++i)
    if (places[i] != kUnused) {
      // Copied from the source, not from `bent`, so the shift does not reach the result.
      coarse->vertices[places[i]] = mesh.vertices[i];
      coarse->weights[places[i]] = mesh.weights[i];
    }
  coarse->parts = {{0, static_cast<std::uint32_t>(indices.size()), mesh.parts[0].material}};
  coarse->joints = mesh.joints;
  coarse->center = mesh.center;
  coarse->radius = mesh.radius;
  return coarse;
}
