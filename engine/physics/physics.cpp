/*
 * Finds what a ray hits among the enabled colliders. They enter a shared list when enabled and
 * leave it when disabled, and a cast tests those whose layer is in the mask. Each shape works in
 * its node's local space and answers with a fraction of the ray from 0 to 1, which is then turned
 * into a world distance, point and normal.
 */
#include "engine/physics/physics.hpp"

CLASS(Collider, Component);
FIELDS(Collider, isTrigger, center);
CLASS(BoxCollider, Collider);
FIELDS(BoxCollider, size);
METHODS(BoxCollider, GetSize, SetSize, GetCenter, SetCenter);
CLASS(SphereCollider, Collider);
FIELDS(SphereCollider, radius);
CLASS(MeshCollider, Collider);
FIELDS(MeshCollider, mesh);

namespace {

std::vector<Collider*>& Colliders() {
  static std::vector<Collider*> colliders;
  return colliders;
}

std::optional<RayHit> Intersect(const Collider& collider, const Ray& ray, float distance) {
  // In the collider's space, fractions of the ray stay the same.
  Matrix toLocal = glm::inverse(collider.node->World());
  // The fourth component is 1 for the origin and 0 for the direction, so only the origin is
  // shifted by the node's position.
  Vector3 from(toLocal * Vector4(ray.origin, 1)), direction(toLocal * Vector4(ray.direction * distance, 0)),
      normal(0);
  auto share = collider.Intersect(from, direction, normal);
  if (!share) return std::nullopt;
  RayHit hit;
  hit.collider = const_cast<Collider*>(&collider);
  hit.node = collider.node;
  hit.distance = *share * distance;
  hit.point = ray.At(hit.distance);
  // Normals need the inverse transpose of World to stay perpendicular under uneven scale;
  // `toLocal` is the inverse already.
  hit.normal = Normalized(glm::transpose(glm::mat3(toLocal)) * normal);
  return hit;
}

}  // namespace

void Collider::OnEnable() { Colliders().push_back(this); }
void Collider::OnDisable() { std::erase(Colliders(), this); }
const std::vector<Collider*>& Collider::All() { return Colliders(); }
RigidBody* Collider::Body() const { return node->GetInParents<RigidBody>(); }

// `& 31` keeps the shift in range, so layer 33 tests bit 1. Hits at equal distance stay in the
// order of the collider list.
std::vector<RayHit> Physics::CastAll(const Ray& ray, float distance, int layerMask) {
  std::vector<RayHit> hits;
  for (auto* collider : Colliders())
    if (layerMask >> (collider->node->layer & 31) & 1)
      if (auto hit = Intersect(*collider, ray, distance)) hits.push_back(*hit);
  std::stable_sort(hits.begin(), hits.end(),
                   [](const RayHit& a, const RayHit& b) { return a.distance < b.distance; });
  return hits;
}

std::optional<RayHit> Physics::Cast(const Ray& ray, float distance, int layerMask) {
  std::optional<RayHit> nearest;
  for (auto* collider : Colliders())
    if (layerMask >> (collider->node->layer & 31) & 1)
      if (auto hit = Intersect(*collider, ray, distance);
          hit && (!nearest || hit->distance < nearest->distance))
        nearest = hit;
  return nearest;
}

std::optional<RayHit> Physics::Pick(const Camera& camera, Vector2 screenPoint, int layerMask,
                                    float distance) {
  return Cast(camera.ScreenRay(screenPoint), distance, layerMask & camera.mask);
}

// Cuts the ray with the two faces on each axis and keeps the overlap. For size 2 around 0, a start
// at x = -3 and a direction of 4 along x, `a` is 0.5 and `b` is 1, so the hit is at 0.5 with
// normal -1 on x.
std::optional<float> BoxCollider::Intersect(const Vector3& from, const Vector3& direction,
                                            Vector3& normal) const {
  Vector3 start = from - center, half = glm::abs(size) / 2.0f;
  float enter = 0, leave = 1;
  int side = -1;
  for (int axis = 0; axis < 3; ++axis) {
    if (std::abs(direction[axis]) < 1e-12f) {
      if (std::abs(start[axis]) > half[axis]) return std::nullopt;
      continue;
    }
    float a = (-half[axis] - start[axis]) / direction[axis], b = (half[axis] - start[axis]) / direction[axis];
    if (a > b) std::swap(a, b);
    if (a > enter) enter = a, side = axis;
    leave = std::min(leave, b);
    // Not >=, since both are equal for a flat box, which rays must still hit.
    if (enter > leave) return std::nullopt;
  }
  if (side < 0) return std::nullopt;  // the ray begins inside
  normal[side] = direction[side] > 0 ? -1.0f : 1.0f;
  return enter;
}

std::optional<float> SphereCollider::Intersect(const Vector3& from, const Vector3& direction,
                                               Vector3& normal) const {
  Vector3 start = from - center;
  // Terms of a*t*t + 2*b*t + c = 0, whose smaller root is the entry point. With radius 1, start x
  // = -3 and direction 4, they are 16, -12 and 8, so the share is (12 - 4) / 16 = 0.5.
  float a = glm::dot(direction, direction), b = glm::dot(start, direction),
        c = glm::dot(start, start) - radius * radius;
  float inside = b * b - a * c;
  // A negative `c` means that the ray begins inside, which is no hit, as for the box.
  if (inside < 0 || c < 0 || a <= 0) return std::nullopt;
  float share = (-b - std::sqrt(inside)) / a;
  if (share < 0 || share > 1) return std::nullopt;
  normal = Normalized(start + direction * share);
  return share;
}

std::optional<float> MeshCollider::Intersect(const Vector3& from, const Vector3& direction,
                                             Vector3& normal) const {
  if (!mesh) return std::nullopt;
  std::optional<float> nearest;
  for (std::size_t i = 0; i + 2 < mesh->indices.size(); i += 3) {
    Vector3 corner[3];
    for (std::size_t k = 0; k < 3; ++k) corner[k] = mesh->vertices[mesh->indices[i + k]].position;
    Vector3 a = corner[1] - corner[0], b = corner[2] - corner[0], p = glm::cross(direction, b);
    float size = glm::dot(a, p);
    // Near 0 the ray runs parallel to the triangle, or the triangle has no area.
    if (std::abs(size) < 1e-12f) continue;
    Vector3 start = from - corner[0], q = glm::cross(start, a);
    float u = glm::dot(start, p) / size, v = glm::dot(direction, q) / size, share = glm::dot(b, q) / size;
    // Outside the triangle, `u` or `v` is negative or their sum exceeds 1. The nearest share so
    // far replaces 1 as the limit.
    if (u < 0 || v < 0 || u + v > 1 || share < 0 || share > nearest.value_or(1)) continue;
    nearest = share;
    normal = Normalized(glm::cross(a, b));
    // Triangles are hit from both sides, so the normal is turned against the ray.
    if (glm::dot(normal, direction) > 0) normal = -normal;
  }
  return nearest;
}
