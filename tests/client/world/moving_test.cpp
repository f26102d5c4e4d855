/*
 * Checks three things that move a player through the world: queued work steps, the dragged camera
 * and the search for walkable ways. The tests build small scenes by hand and call World::Frame
 * with chosen frame lengths, so results depend on simulated time alone. The fixture empties the
 * singletons and the world after each test, so that none inherits nodes or queued steps.
 */
#include "client/core/client_msg_dispatcher.hpp"
#include "client/world/scene/overlook.hpp"
#include "client/world/scene/walk_ground.hpp"
#include "client/world/scene/work_lead.hpp"
#include "tests/client/world/town.hpp"

namespace {

struct WorldMoving : testing::Test {
  ~WorldMoving() override {
    Singletons::Clear();
    World::Clear();
  }
};

}  // namespace

TEST_F(WorldMoving, StepsWaitForScenesTimesAndChecks) {
  using namespace WorkLead;
  std::string seen;
  int ready = 0;
  // Each callback keeps its own copy of the word but shares `seen`, so the string records the
  // order in which the steps ran.
  auto say = [&](std::string word) { return MethodCallback1([&seen, word] { seen += word; }); };
  // The list runs until it meets something to wait for: a scene step, a time in seconds or a check
  // that returns 0. So "a" is said at once, and "b" waits for the world.
  WorkLeadPack::AddWorkLead({say("a"), Step::Enter_World, say("b"), 0.5f, say("c"), Step::Enter_Room,
                             Callback<int()>([&] { return ready; }), say("d")});
  EXPECT_EQ(seen, "a");
  auto tell = [](Step step) { ClientMsgDispatcher::Instance().Dispatch(MH_WorkLead, MA_WorkLead, {step}); };
  // A step told out of turn is not remembered: the list is still waiting for Enter_World, so
  // Enter_Room has no effect now.
  tell(Step::Enter_Room);
  EXPECT_EQ(seen, "a");
  tell(Step::Enter_World);
  EXPECT_EQ(seen, "ab");
  // Twenty frames of 0.05 make one second, well past the pause of 0.5 before "c".
  for (int i = 0; i < 20; ++i) World::Frame(0.05);
  EXPECT_EQ(seen, "abc");
  // The step is the right one, but the check still returns 0, so "d" is held back until the step
  // is told again with `ready` set.
  tell(Step::Enter_Room);
  EXPECT_EQ(seen, "abc");
  ready = 1;
  tell(Step::Enter_Room);
  EXPECT_EQ(seen, "abcd");
}

TEST_F(WorldMoving, DraggingKeepsTheCameraWithinItsLimits) {
  auto* node = new Node("MainCamera");
  node->tag = "MainCamera";
  node->Add<Camera>();
  auto* overlook = node->Add<Overlook>();
  for (int i = 0; i < 2; ++i) World::Frame(0.02);  // two frames, as a program's first frame takes no time
  Overlook::EnterWorld();
  Overlook::CamParam community;
  auto pulled = [&](Vector2 pull) {
    overlook->Drag(pull);
    // Sixty frames of 0.02 give the camera 1.2 seconds to come to rest after the single pull.
    for (int i = 0; i < 60; ++i) World::Frame(0.02);
    return node->Position();
  };
  // The camera moves against the finger, as if the town itself were pulled: a drag to the right
  // ends at the left limit.
  EXPECT_NEAR(pulled({9000, 0}).x, community.left, 0.01f);
  EXPECT_NEAR(pulled({-9000, 0}).x, community.right, 0.01f);
  EXPECT_NEAR(pulled({0, -9000}).z, community.distantpos.z, 0.01f);
  EXPECT_NEAR(pulled({0, 9000}).z, community.defaultpos.z, 0.01f);
}

TEST_F(WorldMoving, DraggingMovesTheCameraEquallyAtAnyFrameRate) {
  auto* node = new Node("MainCamera");
  node->tag = "MainCamera";
  node->Add<Camera>();
  auto* overlook = node->Add<Overlook>();
  std::vector<float> ways;
  for (const int frames : {60, 30, 8}) {
    World::Frame(1.0 / frames);
    Overlook::EnterWorld();
    const float start = node->Position().x;
    for (int i = 0; i < frames; ++i) {  // drags for a second
      World::Frame(1.0 / frames);
      // The pull is shared among the frames of one second, so it adds up to -300 each time: 60
      // steps of -5, 30 of -10 or 8 of -37.5.
      overlook->Drag({-300.0f / static_cast<float>(frames), 0});
    }
    ways.push_back(node->Position().x - start);
  }
  // Without this check a camera that never moved would pass the two comparisons below.
  EXPECT_GT(std::abs(ways[0]), 0.5f);
  EXPECT_NEAR(ways[1], ways[0], 0.01f);
  EXPECT_NEAR(ways[2], ways[0], 0.01f);
}

TEST_F(WorldMoving, PathsLeadAroundObstacles) {
  auto square = [](float size) {  // makes a square around the origin
    auto mesh = std::make_shared<Mesh>();
    for (Vector3 corner : {Vector3(-1, 0, -1), Vector3(1, 0, -1), Vector3(1, 0, 1), Vector3(-1, 0, 1)})
      mesh->vertices.push_back({.position = corner * size});
    mesh->indices = {0, 2, 1, 0, 3, 2};
    return mesh;
  };
  Node* scene = new Node("scene");
  auto add = [&](const char* name, std::shared_ptr<Mesh> mesh) {
    Node* node = new Node(name, scene);
    node->Add<MeshRenderer>()->mesh = mesh;
    return node;
  };
  add("walk_blocks", square(2));
  // The area reaches from -6 to 6 and the block from -2 to 2 on both axes. The way along z = -5
  // therefore misses the block and needs only its end point, while the way along z = 0 must bend.
  auto* ground = add("walk_area", square(6))->Add<WalkGround>();
  EXPECT_EQ(ground->FindWay({-5, 0, -5}, {5, 0, -5}).size(), 1u);
  auto around = ground->FindWay({-5, 0, 0}, {5, 0, 0});
  ASSERT_GE(around.size(), 2u);
  EXPECT_LT(glm::distance(around.back(), Vector3(5, 0, 0)), 0.01f);
  Vector3 from(-5, 0, 0);
  for (auto& corner : around) {
    // Samples each leg at steps of a twentieth, since free corners alone would not show that the
    // lines between them are free. The way leaves out its start, so `from` supplies it.
    for (float share = 0; share < 1; share += 0.05f) EXPECT_TRUE(ground->IsFree(Lerp(from, corner, share)));
    from = corner;
  }
  EXPECT_FALSE(ground->IsFree({0, 0, 0}));

  // A fence as high as a table, and the area inside it, cannot be walked on.
  auto fence = std::make_shared<Mesh>();
  const Vector2 corners[] = {{3, 3}, {5, 3}, {5, 5}, {3, 5}};
  // Builds one upright panel per side from four vertices: low and high at one end, then low and
  // high at the other. The remainder joins the last corner to the first, and 4 * i moves the
  // indices to the panel's own vertices.
  for (std::uint32_t i = 0; i < 4; ++i) {
    for (auto& end : {corners[i], corners[(i + 1) % 4]})
      for (float height : {0.0f, 0.6f}) fence->vertices.push_back({.position = {end.x, height, end.y}});
    for (std::uint32_t corner : {0, 1, 2, 1, 3, 2}) fence->indices.push_back(4 * i + corner);
  }
  // Four panels of six indices each make the 24 of this part.
  fence->parts = {{0, 24, std::make_shared<Material>()}};
  EXPECT_TRUE(ground->IsFree({3, 0, 4}) && ground->IsFree({4, 0, 4}));
  add("fence", fence)->Need<MeshRenderer>()->fixed = true;
  // The ground has to look at the scene again, as the fence was added after it had been set up.
  ground->Wake();
  EXPECT_FALSE(ground->IsFree({3, 0, 4}) || ground->IsFree({4, 0, 4}));
  // The target lies inside the fence, so the way has to end at some free place instead.
  EXPECT_TRUE(ground->IsFree(ground->FindWay({-5, 0, 0}, {4, 0, 4}).back()));
  // Targets in the block, far outside or not even numbers must still give a way with at least one
  // point, as back() needs one, and that point must be free.
  for (Vector3 odd : {Vector3(0), Vector3(1e30f, 0, -1e30f), Vector3(NAN, 0, NAN), Vector3(INFINITY, 0, 0)})
    EXPECT_TRUE(ground->IsFree(ground->FindWay({-5, 0, 0}, odd).back()));
}
