#pragma once
#include "engine/common.hpp"
#include "engine/graphics/camera.hpp"  // Ray
#include "engine/graphics/mesh.hpp"

class Collider;
class RigidBody;

struct RayHit {
  Ref<Collider> collider;
  Ref<Node> node;
  Vector3 point{0}, normal{0};
  float distance = 0;
};

// Ray casts against the active colliders. Pick returns the nearest collider at a point of the screen.
class Physics {
 public:
  static std::optional<RayHit> Cast(const Ray& ray, float distance = 1000, int layerMask = -1);
  static std::vector<RayHit> CastAll(const Ray& ray, float distance = 1000,
                                     int layerMask = -1);  // nearest first
  static std::optional<RayHit> Pick(const Camera& camera, Vector2 screenPoint, int layerMask = -1,
                                    float distance = 1000);
  static inline Vector3 gravity{0, -9.81f, 0};
};

// A shape that rays hit and bodies collide with. Triggers do not collide, but report bodies that enter and
// leave, except kinematic ones: OnTriggerEnter and OnTriggerExit on the components of both nodes. Only rays
// hit flat boxes (widgets).
class Collider : public Component {
 public:
  bool isTrigger = false;
  Vector3 center{0};
  RigidBody* Body() const;  // the body that moves this collider

  // Returns the fraction of `direction` at which a ray in local space first hits; also sets `normal`.
  virtual std::optional<float> Intersect(const Vector3& from, const Vector3& direction,
                                         Vector3& normal) const = 0;

  void OnEnable() override;
  void OnDisable() override;
  static const std::vector<Collider*>& All();  // active colliders
};

class BoxCollider : public Collider {
 public:
  Vector3 size{1};
  Vector3 GetSize() const { return size; }
  void SetSize(Vector3 value) { size = value; }
  Vector3 GetCenter() const { return center; }
  void SetCenter(Vector3 value) { center = value; }
  std::optional<float> Intersect(const Vector3& from, const Vector3& direction,
                                 Vector3& normal) const override;
};

class SphereCollider : public Collider {
 public:
  float radius = 0.5f;
  std::optional<float> Intersect(const Vector3& from, const Vector3& direction,
                                 Vector3& normal) const override;
};

// All triangles of a mesh, for static objects.
class MeshCollider : public Collider {
 public:
  std::shared_ptr<Mesh> mesh;
  std::optional<float> Intersect(const Vector3& from, const Vector3& direction,
                                 Vector3& normal) const override;
};

// Moved by gravity and collisions, with the colliders on and below its node. Setting the node's position
// moves the body there.
class RigidBody : public Component {
 public:
  float mass = 1, drag = 0, angularDrag = 0.05f;
  bool useGravity = true;
  bool kinematic = false;  // moved by its node only, and pushes others
  Vector3 Velocity() const;
  void SetVelocity(Vector3 velocity);
  void OnEnable() override;
  void OnDisable() override;
};

// A walking capsule: slides along obstacles, climbs small steps, and falls in SimpleMove if `useGravity` is
// set.
class CharacterController : public Component {
 public:
  Vector3 center{0, 0.5f, 0};
  float radius = 0.2f, height = 1, stepHeight = 0.2f;
  bool useGravity = true;
  void Move(Vector3 distance);               // moves as far as obstacles allow
  void SimpleMove(Vector3 metresPerSecond);  // moves for the length of this frame; also falls
  bool IsGrounded() const { return grounded; }

 private:
  bool grounded = false;
  float falling = 0;
};
