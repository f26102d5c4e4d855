/*
 * The tests build small scenes from colliders, bodies and a character, run World::Frame in steps
 * of 0.02 seconds, and compare positions and hits with values worked out from the sizes. A box is
 * centred on its node, so its faces lie half its size away. Each test starts with an empty frame
 * and clears the world at its end.
 */
#include "engine/physics/physics.hpp"

#include <gtest/gtest.h>

#include "engine/graphics/screen.hpp"
#include "engine/objects/world.hpp"

namespace {

class Gate : public Component {
 public:
  // Adds a name for each entry, so a collider that is reported twice stands in the list twice.
  void OnTriggerEnter(Component* collider) override { inside.push_back(collider->node->name); }
  void OnTriggerExit(Component* collider) override { std::erase(inside, collider->node->name); }
  std::vector<std::string> inside;
};
CLASS(Gate, Component);

class PhysicsTest : public testing::Test {
 protected:
  PhysicsTest() { World::Frame(0); }
  ~PhysicsTest() override { World::Clear(); }
  static BoxCollider* AddBox(const std::string& name, Vector3 at, Vector3 size) {
    auto* node = new Node(name);
    node->SetLocalPosition(at);
    auto* box = node->Add<BoxCollider>();
    box->size = size;
    return box;
  }
  static void Run(double seconds) {
    for (double t = 0; t < seconds; t += 0.02) World::Frame(0.02);
  }
};

TEST_F(PhysicsTest, RaysFindTheNearestColliderOfTheirLayers) {
  auto* near = AddBox("near", {0, 0, 5}, {1, 1, 1});
  auto* far = AddBox("far", {0, 0, 9}, {4, 4, 1});
  near->node->layer = 9;
  Ray ray{{0, 0, 0}, {0, 0, 1}};
  auto hit = Physics::Cast(ray);
  ASSERT_TRUE(hit);
  EXPECT_EQ(hit->node->name, "near");
  EXPECT_NEAR(hit->distance, 4.5f, 1e-4);
  EXPECT_LT(glm::distance(hit->normal, {0, 0, -1}), 1e-4f);
  EXPECT_EQ(Physics::Cast(ray, 1000, 1)->node->name, "far");
  // The front of the far box is at 9 - 0.5 = 8.5, just beyond a reach of 8. The mask 1 leaves out
  // the near box on layer 9.
  EXPECT_FALSE(Physics::Cast(ray, 8, 1));
  EXPECT_EQ(Physics::CastAll(ray).size(), 2u);

  near->node->SetLocalAngles({0, 45, 0});  // turns the box's edge towards the ray
  near->node->SetLocalScale({2, 2, 2});
  // At double scale the box is 2 wide, so its turned edge stands half a diagonal, the root of 2,
  // before the centre: 5 - 1.414 = 3.586.
  EXPECT_NEAR(Physics::Cast(ray)->distance, 5 - std::sqrt(2.0f), 1e-4);
  near->SetEnabled(false);
  EXPECT_EQ(Physics::Cast(ray)->node->name, "far");
  far->node->SetActive(false);
  EXPECT_FALSE(Physics::Cast(ray));
}

TEST_F(PhysicsTest, PicksTheColliderBelowAScreenPoint) {
  Screen::SetSize(960, 640);
  auto* camera = (new Node("Camera"))->Add<Camera>();
  AddBox("left", {-2, 0, 10}, {1, 1, 1});
  auto* ball = (new Node("right"))->Add<SphereCollider>();
  ball->node->SetLocalPosition({2, 0, 10});
  EXPECT_EQ(Physics::Pick(*camera, Vector2(camera->WorldToScreen({-2, 0, 10})))->node->name, "left");
  EXPECT_EQ(Physics::Pick(*camera, Vector2(camera->WorldToScreen({2, 0, 10})))->node->name, "right");
  // The middle of the screen lies between the two colliders.
  EXPECT_FALSE(Physics::Pick(*camera, {480, 320}));
}

TEST_F(PhysicsTest, BodiesFallRestAndPassThroughTriggers) {
  auto* floor = AddBox("floor", {0, 0, 0}, {10, 0.2f, 10});
  auto* gate = AddBox("gate", {0, -3, 0}, {10, 1, 10});
  gate->isTrigger = true;
  auto* watch = gate->node->Add<Gate>();
  auto* toy = AddBox("toy", {0, 1, 0}, {0.4f, 0.4f, 0.4f})->node->Add<RigidBody>();
  toy->mass = 50;
  toy->angularDrag = 100;
  Run(2);
  // The floor's top is at 0.1 and the toy's centre 0.2 above that. The high angular drag keeps the
  // toy from tumbling, which would change that height.
  EXPECT_NEAR(toy->node->Position().y, 0.3f, 0.02f);
  for (int i = 0; i < 50; ++i) {  // lifts the floor like a platform
    floor->node->SetLocalPosition({0, static_cast<float>(i) * 0.02f, 0});
    Run(0.02);
  }
  EXPECT_GT(toy->node->Position().y, 0.9f);
  // The floor jumps by about half a unit within one long frame. The toy should then rest at 1.5 +
  // 0.1 + 0.2 = 1.8.
  floor->node->SetLocalPosition({0, 1.5f, 0});
  World::Frame(0.2);
  EXPECT_GT(toy->node->Position().y, 1.7f) << "a late frame lifts it as well";
  Run(1);
  floor->SetEnabled(false);
  // The gate fills the heights from -3.5 to -2.5, so the toy starts above it and has to fall in.
  toy->node->SetPosition({1, -2, 1});  // the game teleports the toy
  Run(0.5);
  // If the change of mass made a new body in the simulation, the gate could report the toy a
  // second time.
  toy->mass = 60;
  Run(0.02);
  EXPECT_EQ(watch->inside, std::vector<std::string>{"toy"}) << "another weight is no second toy";
  Run(1);
  EXPECT_TRUE(watch->inside.empty());
  toy->useGravity = false;
  toy->SetVelocity({0, 0, 0});
  Run(0.1);
  float height = toy->node->Position().y;
  Run(0.5);
  EXPECT_NEAR(toy->node->Position().y, height, 0.05f);
}

TEST_F(PhysicsTest, CharactersSlideAlongWallsAndClimbSteps) {
  AddBox("floor", {0, -0.5f, 0}, {20, 1, 20});
  AddBox("wall", {2, 1, 0}, {0.2f, 2, 20});
  AddBox("step", {0, 0.05f, 3}, {3, 0.1f, 1});
  auto* walker = (new Node("walker"))->Add<CharacterController>();
  walker->node->SetLocalPosition({0, 1, 0});
  auto walk = [&](Vector3 speed, int frames) {
    for (int i = 0; i < frames; ++i) {
      // The frame comes first, so each move starts from a finished step of the simulation.
      World::Frame(0.02);
      walker->SimpleMove(speed);
    }
    return walker->node->Position();
  };
  EXPECT_NEAR(walk({0, 0, 0}, 60).y, 0, 0.03f);
  EXPECT_TRUE(walker->IsGrounded());
  Vector3 at = walk({0, 0, 1}, 150);
  EXPECT_NEAR(at.z, 3, 0.1f);
  EXPECT_NEAR(at.y, 0.1f, 0.03f);
  at = walk({2, 0, -1}, 150);  // the figure slides along the wall
  // The wall's near face is at 1.9, and the figure stops 0.2 before it. The speed along z goes on,
  // from 3 back to 0 in three seconds.
  EXPECT_NEAR(at.x, 1.7f, 0.05f);
  EXPECT_NEAR(at.z, 0, 0.2f);
  walker->useGravity = false;
  walker->node->SetPosition({0, 3, 0});
  EXPECT_NEAR(walk({0, 0, 0}, 20).y, 3, 0.001f);
}

}  // namespace
