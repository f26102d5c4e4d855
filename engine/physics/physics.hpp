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

// Ray casts against the active colliders. Picking in a 3D scene is Physics::Pick: the nearest collider below
// a point of the screen.
class Physics {
 public:
  static std::optional<RayHit> Cast(const Ray& ray, float distance = 1000, int layerMask = -1);
  static std::vector<RayHit> CastAll(const Ray& ray, float distance = 1000,
                                     int layerMask = -1);  // nearest first
  static std::optional<RayHit> Pick(const Camera& camera, Vector2 screenPoint, int layerMask = -1,
                                    float distance = 1000);
  static inline Vector3 gravity{0, -9.81f, 0};
};

// Something that rays hit and bodies bump into. A trigger lets all through and reports the bodies that enter
// and leave: OnTriggerEnter and OnTriggerExit on the components of both nodes. Flat boxes (widgets) are for
// rays only.
class Collider : public Component {
 public:
  bool isTrigger = false;
  Vector3 center{0};
  RigidBody* Body() const;  // that carries it

  // Where a ray in its own space first meets it, as a share of the direction; the normal comes along.
  virtual std::optional<float> Meet(const Vector3& from, const Vector3& direction, Vector3& normal) const = 0;

  void OnEnable() override;
  void OnDisable() override;
  static const std::vector<Collider*>& All();  // active ones
};

class BoxCollider : public Collider {
 public:
  Vector3 size{1};
  Vector3 GetSize() const { return size; }
  void SetSize(Vector3 value) { size = value; }
  Vector3 GetCenter() const { return center; }
  void SetCenter(Vector3 value) { center = value; }
  std::optional<float> Meet(const Vector3& from, const Vector3& direction, Vector3& normal) const override;
};

class SphereCollider : public Collider {
 public:
  float radius = 0.5f;
  std::optional<float> Meet(const Vector3& from, const Vector3& direction, Vector3& normal) const override;
};

// Every triangle of a mesh, for what stands still.
class MeshCollider : public Collider {
 public:
  std::shared_ptr<Mesh> mesh;
  std::optional<float> Meet(const Vector3& from, const Vector3& direction, Vector3& normal) const override;
};

// Moved by gravity and collisions together with the colliders on and below its node. Whoever sets the node's
// position puts the body there.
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

// A capsule that walks: it slides along what stands in its way, climbs small steps, and falls unless told
// otherwise.
class CharacterController : public Component {
 public:
  Vector3 center{0, 0.5f, 0};
  float radius = 0.2f, height = 1, stepHeight = 0.2f;
  bool useGravity = true;
  void Move(Vector3 distance);               // as far as it can go
  void SimpleMove(Vector3 metresPerSecond);  // for this frame, and falling
  bool IsGrounded() const { return grounded; }

 private:
  bool grounded = false;
  float falling = 0;
};
