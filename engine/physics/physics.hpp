#pragma once
#include "engine/common.hpp"
#include "engine/graphics/camera.hpp"  // Ray

class Collider;

struct RayHit {
  Ref<Collider> collider;
  Ref<Node> node;
  Vector3 point{0}, normal{0};
  float distance = 0;
};

// Ray casts and falling things. Picking in a 3D scene is Physics::Pick: the nearest collider below a screen
// point.
class Physics {
 public:
  static std::optional<RayHit> Cast(const Ray& ray, float distance = 1000, int layerMask = -1);
  static std::vector<RayHit> CastAll(const Ray& ray, float distance = 1000,
                                     int layerMask = -1);  // nearest first
  static std::optional<RayHit> Pick(const Camera& camera, Vector2 screenPoint, int layerMask = -1,
                                    float distance = 1000);
  static inline Vector3 gravity{0, -9.81f, 0};
};

// Something that rays hit and bodies bump into. A trigger lets all through and reports who enters and leaves:
// OnTriggerEnter and OnTriggerExit on the components of both nodes.
class Collider : public Component {
 public:
  bool isTrigger = false;
  Vector3 center{0};
  void OnEnable() override;
  void OnDisable() override;
  class RigidBody* Body() const;  // that carries it
};

class BoxCollider : public Collider {
 public:
  Vector3 size{1};
  Vector3 GetSize() const { return size; }
  void SetSize(Vector3 value) { size = value; }
  Vector3 GetCenter() const { return center; }
  void SetCenter(Vector3 value) { center = value; }
};

class SphereCollider : public Collider {
 public:
  float radius = 0.5f;
};

// Moved by gravity and collisions together with the colliders on and below its node.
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

// A capsule that walks: it slides along walls, climbs small steps, and falls unless gravity is ignored.
class CharacterController : public Component {
 public:
  Vector3 center{0, 0.5f, 0};
  float radius = 0.2f, height = 1, stepHeight = 0.2f;
  bool useGravity = true;
  void Move(Vector3 distance);               // as far as it can go, without gravity
  void SimpleMove(Vector3 metresPerSecond);  // this frame, with gravity
  bool IsGrounded() const { return grounded; }

 private:
  bool grounded = false;
  float falling = 0;
};
