// Bodies and characters. Hides the physics library.
#include <BulletCollision/CollisionDispatch/btGhostObject.h>
#include <btBulletDynamicsCommon.h>

#include "engine/objects/world.hpp"
#include "engine/physics/physics.hpp"

// Keeps a Bullet world in step with the game's nodes and carries the results back. The fixed-step
// callback just counts; the late callback runs Step, which lets Refresh match `things` to the
// colliders, then alternates between moving the objects that the game drives, one Bullet step and
// the report of trigger visits. Dynamic objects write their pose to the node through the motion
// state, others read theirs from it. The methods of RigidBody and CharacterController use the same
// Simulation from outside Step, so those that need current objects call Refresh first.
CLASS(RigidBody, Component);
FIELDS(RigidBody, mass, drag, angularDrag, useGravity, kinematic);
METHODS(RigidBody, Velocity, SetVelocity);
CLASS(CharacterController, Component);
FIELDS(CharacterController, center, radius, height, stepHeight, useGravity);
METHODS(CharacterController, Move, SimpleMove, IsGrounded);

namespace {

btVector3 ToBullet(const Vector3& v) { return {v.x, v.y, v.z}; }
Vector3 FromBullet(const btVector3& v) { return {v.x(), v.y(), v.z()}; }
btTransform PoseOf(const Node& node) {
  Quaternion q = node.Rotation();
  return btTransform(btQuaternion(q.x, q.y, q.z, q.w), ToBullet(node.Position()));
}

// A simulated object: a body with its solid colliders, or a trigger or other collider alone.
class SimulatedObject : public btMotionState {
 public:
  Ref<Node> node;
  Ref<RigidBody> body;
  std::vector<Ref<Collider>> colliders;
  // Bullet keeps plain pointers to child shapes, so they live here. Members end in reverse order:
  // the body goes first, then the compound, then these.
  std::vector<std::unique_ptr<btCollisionShape>> shapes;
  std::vector<std::unique_ptr<btTriangleMesh>> triangles;
  btCompoundShape whole;
  std::unique_ptr<btRigidBody> object;
  std::size_t stamp = 0;
  std::uint32_t id = 0, moves = 0;
  bool dynamic = false, seen = true;
  btTransform before, now;  // for objects moved by the game: pose after the previous frame, and in this step

  // Sets `now` to a point between `before` and the node's present pose. `before` stays until share
  // 1, so the steps of a frame lie on one line: a node that went from x = 0 to 4 is at 1, 2, 3 and
  // 4 in four steps.
  void MoveTowards(float share) {
    const btTransform there = PoseOf(*node);
    now.setOrigin(before.getOrigin().lerp(there.getOrigin(), share));
    now.setRotation(before.getRotation().slerp(there.getRotation(), share));
    if (share == 1) before = there;
  }
  // Bullet asks for this when it constructs the body and, for kinematic ones, in each step, where
  // the change of pose gives their velocity. Therefore `now` must be set before stepSimulation.
  void getWorldTransform(btTransform& pose) const override { pose = dynamic ? PoseOf(*node) : now; }
  void setWorldTransform(const btTransform& pose) override {
    Node* moved = node.get();
    if (!moved) return;
    btQuaternion q = pose.getRotation();
    moved->SetPosition(FromBullet(pose.getOrigin()));
    moved->SetRotation(Quaternion(q.w(), q.x(), q.y(), q.z()));
    // Counts the simulation's own move as known; otherwise Refresh would take it for one of the
    // game's and put the body there again.
    moves = moved->MoveCount();
  }
};

class Simulation {
 public:
  static Simulation& Instance() {
    static Simulation simulation;
    return simulation;
  }

  // The game moves objects once a frame. Interpolates them over the physics steps of that frame, since a jump
  // after a slow frame would drop what they carry.
  void Step() {
    const int steps = std::exchange(due, 0);
    hasRested |= bodies.empty();
    if (bodies.empty() || !steps) return;
    Refresh();
    if (std::exchange(hasRested, false))
      for (auto& [id, thing] : things) thing->MoveTowards(1);  // after a pause, objects jump to their place
    world.setGravity(ToBullet(Physics::gravity));
    for (int step = 1; step <= steps; ++step) {
      for (auto& [id, thing] : things)
        if (!thing->dynamic) thing->MoveTowards(static_cast<float>(step) / static_cast<float>(steps));
      // With 0 substeps, Bullet makes one step of exactly this length and leaves the counting to
      // this loop.
      world.stepSimulation(Time::kFixedStep, 0);
      ReportTriggers();
    }
  }

  // Null before Refresh has made the object, and for a body without solid colliders, as triggers
  // are filed under their own ids.
  SimulatedObject* Find(const RigidBody* body) {
    auto found = things.find(body->handle.id);
    return found == things.end() ? nullptr : found->second.get();
  }

  // Updates the objects from the colliders.
  void Refresh() {
    for (auto& [id, thing] : things) thing->seen = false;
    std::unordered_map<std::uint32_t, std::vector<Collider*>> groups;
    for (auto* collider : Collider::All()) {
      auto* box = dynamic_cast<BoxCollider*>(collider);
      if (box && (box->size.x == 0 || box->size.y == 0 || box->size.z == 0)) continue;
      RigidBody* body = collider->Body();
      if (body && !body->IsActive()) body = nullptr;
      // Solid colliders of an active body share its id, the others stand alone. Body 7 with solid
      // colliders 8 and 9 and trigger 10 gives the groups 7: {8, 9} and 10: {10}.
      groups[body && !collider->isTrigger ? body->handle.id : collider->handle.id].push_back(collider);
    }
    for (auto& [id, colliders] : groups) {
      auto& thing = things[id];
      RigidBody* body = colliders[0]->isTrigger ? nullptr : colliders[0]->Body();
      if (body && !body->IsActive()) body = nullptr;
      std::size_t stamp = HashSettings(body, colliders);
      if (!thing || thing->stamp != stamp) Make(thing, body, colliders, stamp);
      thing->id = id;
      thing->seen = true;
      if (thing->node->MoveCount() == thing->moves) continue;
      thing->moves = thing->node->MoveCount();  // moved by the game
      btTransform pose = PoseOf(*thing->node);
      thing->object->setWorldTransform(pose);
      if (thing->dynamic) {
        thing->object->setInterpolationWorldTransform(pose);
        thing->object->activate(true);
      }
      // Sweeps find objects by these boxes. CharacterController::Move may sweep before the next
      // step, and would otherwise still search the old place.
      world.updateSingleAabb(thing->object.get());
    }
    std::erase_if(things, [&](auto& entry) {
      if (!entry.second->seen) End(*entry.second);
      return !entry.second->seen;
    });
  }

  std::vector<RigidBody*> bodies;
  btDefaultCollisionConfiguration configuration;
  btCollisionDispatcher dispatcher{&configuration};
  btDbvtBroadphase broadphase;
  btSequentialImpulseConstraintSolver solver;
  btDiscreteDynamicsWorld world{&dispatcher, &broadphase, &solver, &configuration};

 private:
  Simulation() {
    World::On(World::Phase::FixedStep, "the time to fall", [this] { ++due; });
    World::On(World::Phase::Late, "falling things", [this] { Step(); });
    WhenDestroyed([this](Object* object) {
      if (auto* node = dynamic_cast<Node*>(object))
        std::erase_if(things, [&](auto& entry) {
          bool gone = entry.second->node.handle() == node->handle;
          if (gone) End(*entry.second);
          return gone;
        });
    });
  }
  ~Simulation() {
    for (auto& [id, thing] : things) End(*thing);
  }

  // A simulated object is rebuilt when this hash of its settings changes.
  static std::size_t HashSettings(const RigidBody* body, const std::vector<Collider*>& colliders) {
    std::size_t stamp = 1;
    auto add = [&](float value) { stamp = stamp * 1000003 + std::hash<float>()(value); };
    if (body)
      add(body->mass), add(body->drag), add(body->angularDrag), add(body->useGravity), add(body->kinematic);
    for (auto* collider : colliders) {
      stamp = stamp * 31 + collider->handle.id * 2 + collider->isTrigger;
      Vector3 scale = collider->node->WorldScale(), size(0);
      if (auto* box = dynamic_cast<const BoxCollider*>(collider)) size = box->size;
      if (auto* ball = dynamic_cast<const SphereCollider*>(collider)) size = Vector3(ball->radius);
      // Rounding to 1/10000 hides the noise of computed scales: 1.00002 and 1 both give 10000, so
      // no rebuild follows.
      for (int i = 0; i < 3; ++i) add(std::round(scale[i] * 1e4f)), add(size[i]), add(collider->center[i]);
    }
    return stamp;
  }

  void Make(std::unique_ptr<SimulatedObject>& place, RigidBody* body, const std::vector<Collider*>& colliders,
            std::size_t stamp) {
    btVector3 velocity(0, 0, 0);
    if (place) {
      velocity = place->object->getLinearVelocity();
      world.removeRigidBody(place->object.get());  // unlike End, keeps its pairs in `inside`
    }
    place = std::make_unique<SimulatedObject>();
    SimulatedObject& thing = *place;
    thing.stamp = stamp;
    thing.body = body;
    thing.node = body ? body->node : colliders[0]->node;
    thing.moves = thing.node->MoveCount();
    const btTransform base = thing.before = thing.now = PoseOf(*thing.node);
    for (auto* collider : colliders) {
      thing.colliders.push_back(collider);
      btTransform own = PoseOf(*collider->node);
      own.setOrigin(ToBullet(collider->node->ToWorld(collider->center)));
      thing.shapes.push_back(ShapeOf(*collider, thing));
      // The child's pose is relative to the object: with the node at x = 10 and the collider's
      // centre at x = 12, unrotated, it is x = 2.
      thing.whole.addChildShape(base.inverse() * own, thing.shapes.back().get());
    }
    thing.dynamic = body && !body->kinematic;
    float mass = thing.dynamic ? body->mass : 0;
    btVector3 inertia(0, 0, 0);
    if (mass > 0) thing.whole.calculateLocalInertia(mass, inertia);
    // Bullet keeps the addresses of `thing` and its shape, which stay put since `things` holds the
    // object by unique_ptr.
    btRigidBody::btRigidBodyConstructionInfo info(mass, &thing, &thing.whole, inertia);
    info.m_friction = 0.6f;
    if (body) {  // damping is the fraction lost per second
      // Bullet scales the velocity by (1 - damping)^t, so this gives exp(-drag * t). Drag 0 loses
      // nothing, drag 1 loses 63% in a second.
      info.m_linearDamping = 1 - std::exp(-body->drag);
      info.m_angularDamping = 1 - std::exp(-body->angularDrag);
    }
    thing.object = std::make_unique<btRigidBody>(info);
    thing.object->setUserPointer(&thing);
    if (thing.dynamic) {
      thing.object->setLinearVelocity(velocity);
      thing.object->setActivationState(DISABLE_DEACTIVATION);  // stays active, as its support may move away
    } else {
      thing.object->setCollisionFlags(thing.object->getCollisionFlags() |
                                      btCollisionObject::CF_KINEMATIC_OBJECT);
      thing.object->setActivationState(DISABLE_DEACTIVATION);
    }
    if (colliders[0]->isTrigger)
      thing.object->setCollisionFlags(thing.object->getCollisionFlags() |
                                      btCollisionObject::CF_NO_CONTACT_RESPONSE);
    // Bullet picks the collision group from the flags, so they are set before. Objects that are
    // not dynamic share a group that is not paired with itself: a trigger notices dynamic bodies,
    // but no walls or other triggers.
    world.addRigidBody(thing.object.get());
    // Comes after addRigidBody, which gives the body the world's gravity. The flag keeps
    // world.setGravity in Step from bringing it back.
    if (thing.dynamic && !body->useGravity)
      thing.object->setGravity(btVector3(0, 0, 0)), thing.object->setFlags(BT_DISABLE_WORLD_GRAVITY);
  }

  static std::unique_ptr<btCollisionShape> ShapeOf(const Collider& collider, SimulatedObject& thing) {
    Vector3 scale = collider.node->WorldScale();
    std::unique_ptr<btCollisionShape> shape;
    float smallest = 1;
    if (auto* box = dynamic_cast<const BoxCollider*>(&collider)) {
      Vector3 half = glm::abs(box->size * scale) / 2.0f;
      smallest = std::min({half.x, half.y, half.z});
      shape = std::make_unique<btBoxShape>(ToBullet(half));
    } else if (auto* ball = dynamic_cast<const SphereCollider*>(&collider)) {
      // A Bullet sphere cannot be stretched, so the largest scale counts: radius 0.5 at scale (1,
      // 2, 1) becomes 1. It uses its radius as margin and skips the setting below.
      return std::make_unique<btSphereShape>(ball->radius * std::max({scale.x, scale.y, scale.z}));
    } else {
      auto& mesh = static_cast<const MeshCollider&>(collider).mesh;
      auto& triangles = thing.triangles.emplace_back(std::make_unique<btTriangleMesh>());
      if (!mesh || mesh->indices.size() < 3) return std::make_unique<btEmptyShape>();
      auto corner = [&](std::size_t i) {
        return ToBullet(mesh->vertices[mesh->indices[i]].position * scale);
      };
      for (std::size_t i = 0; i + 2 < mesh->indices.size(); i += 3)
        triangles->addTriangle(corner(i), corner(i + 1), corner(i + 2));
      shape = std::make_unique<btBvhTriangleMeshShape>(triangles.get(), true);
    }
    shape->setMargin(std::min(0.04f, smallest * 0.1f));  // smaller margin for small shapes
    return shape;
  }

  // Must come before the object is destroyed, as the world holds its address. Its pairs go too, so
  // no exit is reported for it.
  void End(SimulatedObject& thing) {
    world.removeRigidBody(thing.object.get());
    std::erase_if(inside, [&](auto& pair) { return pair.first == thing.id || pair.second == thing.id; });
  }

  static void RunTriggerStep(SimulatedObject& thing, SimulatedObject& other, bool entered) {
    Node* node = thing.node.get();
    Component* collider = other.colliders.empty() ? nullptr : other.colliders[0].get();
    if (!node || !collider) return;
    for (auto* component : std::vector(node->Components()))
      component->RunStep(entered ? LifeStep::OnTriggerEnter : LifeStep::OnTriggerExit, collider);
  }

  void ReportTriggers() {
    Pairs now;
    for (int i = 0; i < dispatcher.getNumManifolds(); ++i) {
      auto* manifold = dispatcher.getManifoldByIndexInternal(i);
      bool touches = false;
      for (int k = 0; k < manifold->getNumContacts(); ++k)
        touches |= manifold->getContactPoint(k).getDistance() <= 0;
      if (!touches) continue;
      auto* a = static_cast<SimulatedObject*>(manifold->getBody0()->getUserPointer());
      auto* b = static_cast<SimulatedObject*>(manifold->getBody1()->getUserPointer());
      if (!a->colliders[0] || !b->colliders[0]) continue;
      // Puts the trigger first, whatever order Bullet used, so that a pair looks the same in each
      // step. Two solid objects are not recorded.
      if (b->colliders[0]->isTrigger) std::swap(a, b);
      if (a->colliders[0]->isTrigger) now.emplace(a->id, b->id);
    }
    // `inside` is renewed before the handlers run: they may cause a Refresh, which erases from
    // `inside`, while the loops below go over local sets.
    auto before = std::exchange(inside, now);
    auto alive = [&](const Pairs::value_type& pair) {  // handlers may remove objects
      return things.contains(pair.first) && things.contains(pair.second);
    };
    auto report = [&](const Pairs& these, const Pairs& those, bool entered) {
      for (auto& pair : these)
        if (!those.contains(pair) && alive(pair)) {
          RunTriggerStep(*things[pair.first], *things[pair.second], entered);
          if (alive(pair)) RunTriggerStep(*things[pair.second], *things[pair.first], entered);
        }
    };
    report(now, before, true);
    report(before, now, false);
  }

  using Pairs = std::set<std::pair<std::uint32_t, std::uint32_t>>;  // ids of trigger and visitor
  std::unordered_map<std::uint32_t, std::unique_ptr<SimulatedObject>>
      things;  // by the body's or the collider's id
  Pairs inside;
  int due = 0;             // physics steps to run in this frame
  bool hasRested = false;  // true after frames without bodies
};

}  // namespace

void RigidBody::OnEnable() { Simulation::Instance().bodies.push_back(this); }
void RigidBody::OnDisable() { std::erase(Simulation::Instance().bodies, this); }
Vector3 RigidBody::Velocity() const {
  SimulatedObject* thing = Simulation::Instance().Find(this);
  return thing ? FromBullet(thing->object->getLinearVelocity()) : Vector3(0);
}
// Refreshes first, so that a body added in this frame already has an object to take the velocity.
void RigidBody::SetVelocity(Vector3 velocity) {
  auto& simulation = Simulation::Instance();
  simulation.Refresh();
  if (SimulatedObject* thing = simulation.Find(this)) thing->object->setLinearVelocity(ToBullet(velocity));
}

// Sweeps an upright capsule up, along and down again, and then moves the node by the way found.
// `grounded` carries over from one call to the next, as it decides on stepping up.
void CharacterController::Move(Vector3 distance) {
  auto& simulation = Simulation::Instance();
  simulation.Refresh();
  float scale = node->WorldScale().y, wide = radius * scale;
  // Bullet's capsule height is the distance between its sphere centres: height 2 and radius 0.5
  // give 1. A height below the diameter leaves a sphere.
  btCapsuleShape capsule(wide, std::max(0.0f, height * scale - 2 * wide));
  btTransform from = btTransform::getIdentity(), to = from;
  constexpr float kSkin = 0.01f;

  // Ignores triggers and the character's own colliders.
  struct Sweep : btCollisionWorld::ClosestConvexResultCallback {
    Sweep(const btVector3& a, const btVector3& b) : ClosestConvexResultCallback(a, b) {}
    const Node* self = nullptr;
    bool needsCollision(btBroadphaseProxy* proxy) const override {
      auto* object = static_cast<btCollisionObject*>(proxy->m_clientObject);
      auto* thing = static_cast<SimulatedObject*>(object->getUserPointer());
      return object->hasContactResponse() && thing->node && !thing->node->IsBelow(self);
    }
  };
  Vector3 place = node->ToWorld(center);
  // Moves `place` along `way` up to the first obstacle and returns the share covered: 1 if free,
  // less after a hit. `normal` is written only on a hit.
  auto go = [&](Vector3 way, Vector3& normal) {
    float length = glm::length(way);
    if (length < 1e-6f) return 1.0f;
    from.setOrigin(ToBullet(place));
    to.setOrigin(ToBullet(place + way));
    Sweep sweep(from.getOrigin(), to.getOrigin());
    sweep.self = node;
    simulation.world.convexSweepTest(&capsule, from, to, sweep);
    if (!sweep.hasHit()) return place += way, 1.0f;
    normal = FromBullet(sweep.m_hitNormalWorld);
    // Stops kSkin short: a hit at 0.4 of a way of 0.5 gives 0.4 - 0.02 = 0.38. Closer than that,
    // it stays put instead of backing off.
    float share = std::max(0.0f, sweep.m_closestHitFraction - kSkin / length);
    place += way * share;
    return share;
  };

  Vector3 start = place, normal(0), level(distance.x, 0, distance.z);
  bool walks = glm::length(level) > 1e-6f;
  float lifted = 0;
  if (walks && grounded && stepHeight > 0) {  // steps up before it walks, then down again
    float before = place.y;
    go({0, stepHeight * scale, 0}, normal);
    lifted = place.y - before;
  }
  for (int turn = 0; turn < 3 && walks; ++turn) {
    float share = go(level, normal);
    if (share >= 1) break;
    // Keeps the rest of the way without its part into the wall. With level (1, 0, 1), share 0.4
    // and normal (-1, 0, 0), the rest (0.6, 0, 0.6) becomes (0, 0, 0.6).
    level *= 1 - share;
    normal.y = 0;
    normal = Normalized(normal);
    level -= normal * std::min(glm::dot(level, normal), 0.0f);  // slides along the wall
  }
  // Takes back the lift: a drop of 0.02 after a lift of 0.3 sweeps 0.32 down, and so ends on a
  // step 0.2 high.
  float down = distance.y - lifted;
  if (down != 0) {
    float share = go({0, down, 0}, normal);
    // An upward component above 0.5 means a slope under 60 degrees. Without vertical movement,
    // `grounded` keeps its value.
    grounded = down < 0 && share < 1 && normal.y > 0.5f;
  }
  node->SetPosition(node->Position() + place - start);
}

void CharacterController::SimpleMove(Vector3 metresPerSecond) {
  float seconds = Time::Frame();
  // A speed, negative when gravity points down. At gravity -10 and 0.1 s a frame it goes to -1,
  // -2, -3 in the air, and back to 0 on the ground.
  falling = grounded || !useGravity ? 0 : falling + Physics::gravity.y * seconds;
  // At least 0.02 down even at rest, so that Move's downward sweep meets the ground and `grounded`
  // stays true.
  float drop = useGravity ? std::min(falling * seconds, -0.02f) : 0;
  Move({metresPerSecond.x * seconds, drop, metresPerSecond.z * seconds});
}
