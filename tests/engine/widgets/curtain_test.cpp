// Tests that anything behind a full-screen picture is not drawn, and counts as unseen.
#include "engine/graphics/cover.hpp"
#include "engine/graphics/renderer.hpp"
#include "tests/engine/widgets/interface_fixture.hpp"

// Sets up balls that are seen by one camera each and windows whose picture can cover the whole
// screen, then asks the renderer whether a ball is still visible.
struct CurtainTest : InterfaceTest {
  MeshRenderer* AddBall(const char* name, int order) {  // makes a ball with its own camera
    auto* eye = (new Node(name))->Add<Camera>();
    eye->order = order;
    // The mask is the bit of the ball's layer: order 6 gives mask 64 and layer 6. Two balls in a
    // test therefore need different orders, or both cameras would see both.
    eye->mask = 1 << order;
    auto* ball = new Node("ball", eye->node);
    ball->layer = order;
    ball->SetLocalPosition({0, 0, 5});
    auto* renderer = ball->Add<MeshRenderer>();
    renderer->mesh = std::make_shared<Mesh>();
    renderer->mesh->radius = 1;
    return renderer;
  }
  Image* AddCurtain(const char* name) {
    // On the 960 by 640 screen this leaves 2 units to spare on every side. The window is the
    // picture's parent, which the tests use to hide, move or destroy the two together.
    auto* cloth = AddRectangle(AddWindow(name), "cloth", {0, 0}, 964, 644);
    cloth->node->AddComponent("Curtain");
    return cloth;
  }
  Node* AddWindow(const char* name) {
    auto* window = new Node(name, camera);
    window->Add<Panel>();
    return window;
  }
  bool IsSeen(const Renderer* ball) {
    // Visibility is settled by running a frame, so a change made just before the call is taken
    // into account.
    Frame();
    return ball->IsVisible();
  }
};

TEST_F(CurtainTest, HidesOnlyCamerasBehindIt) {
  auto *town = AddBall("Town", 1), *preview = AddBall("Preview", 6);
  // The order is raised after the ball is made, because AddBall would also shift 1 by 63, more
  // than an int can hold. Layer and mask stay those of 6.
  preview->node->Parent()->Need<Camera>()->order = 63;
  EXPECT_TRUE(IsSeen(town));
  auto *first = AddCurtain("first"), *second = AddCurtain("second");
  EXPECT_FALSE(IsSeen(town));
  EXPECT_TRUE(preview->IsVisible());
  first->node->Parent()->SetActive(false);
  EXPECT_FALSE(IsSeen(town)) << "the other one hangs still";
  DestroyNow(second->node->Parent());
  EXPECT_TRUE(IsSeen(town));
  first->node->Parent()->SetActive(true);
  EXPECT_FALSE(IsSeen(town));
}

TEST_F(CurtainTest, HidesNothingUntilItFullyCoversTheScreen) {
  auto* town = AddBall("Town", 1);
  auto* cloth = AddCurtain("window");
  Node* window = cloth->node->Parent();
  // Each setter opens its gap on true and must close it fully on false, since the next gap starts
  // from a covered screen.
  const std::pair<const char*, std::function<void(bool)>> gaps[] = {
      {"it fades in", [&](bool is) { window->Get<Panel>()->SetAlpha(is ? 0.9f : 1); }},
      {"it is switched off", [&](bool is) { cloth->SetEnabled(!is); }},
      {"it can be seen through", [&](bool is) { cloth->SetAlpha(is ? 0.5f : 1); }},
      {"it has no picture yet", [&](bool is) { cloth->SetTexture(is ? nullptr : Geometry::White()); }},
      {"it slides in", [&](bool is) { window->SetLocalPosition({is ? 40 : 0, 0, 0}); }},
      {"it is small", [&](bool is) { window->SetLocalScale(Vector3(is ? 0.95f : 1)); }},
      {"it is clipped",
       [&](bool is) { window->Get<Panel>()->SetClipping(is ? Clipping::Hard : Clipping::None); }},
      {"the screen is wider", [&](bool is) { Screen::SetSize(is ? 1280 : 960, 640); }},
      {"its camera is off", [&](bool is) { camera->Get<Camera>()->SetEnabled(!is); }}};
  for (auto& [gap, set] : gaps) {
    set(true);
    EXPECT_TRUE(IsSeen(town)) << gap;
    set(false);
    EXPECT_FALSE(IsSeen(town)) << "no longer: " << gap;
  }
}

// Rebuilding the meshes of many figures is slow, so hidden ones are kept for a while.
TEST_F(CurtainTest, HiddenFiguresAreNotFreedWhileWindowsCoverThem) {
  constexpr int kUsually = 300, kReading = 400;  // frames
  // The frame count is captured once, here, and stands for the last time the figure was drawn.
  auto isForgotten = [drawn = Time::Frames()] { return Cover::MayFree(drawn, kUsually); };
  auto* first = AddCurtain("first");
  Frame(kReading);
  auto* second = AddCurtain("second");
  Frame(kReading);
  EXPECT_FALSE(isForgotten());
  DestroyNow(second->node->Parent());
  Frame(kReading);
  EXPECT_FALSE(isForgotten()) << "a second window has come and gone";
  // By now 1200 frames have passed, four times the limit, yet covered frames must not count. The
  // 400 uncovered ones that follow exceed 300 and do.
  DestroyNow(first->node->Parent());
  Frame();
  EXPECT_FALSE(isForgotten()) << "the first picture without a window";
  Frame(kReading);
  EXPECT_TRUE(isForgotten()) << "it is not where it was";
}
