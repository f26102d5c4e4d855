/*
 * Draws small scenes into an offscreen picture and compares single pixels and draw call counts
 * with what order, clipping, merging and a lost graphics context should leave. The usual path is
 * to create nodes with components, run World::Frame and read the result through PixelAt. The later
 * tests open no screen and check projection, script access, packed files and picture comparison,
 * mostly by converting there and back. World, Assets and Script are global state, so nodes or
 * sources that a test leaves there would reach the next one.
 */
#include <gtest/gtest.h>

#include "engine/graphics/batch.hpp"
#include "engine/graphics/camera.hpp"
#include "engine/graphics/packed_picture.hpp"
#include "engine/graphics/particles.hpp"
#include "engine/graphics/renderer.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/objects/world.hpp"
#include "engine/script/script.hpp"
#include "tests/errors.hpp"

namespace {

// Gives each test a new screen of 96 by 64 pixels. With the interface camera one layout unit is
// one pixel and the origin is pixel (48, 32), so expected places can be worked out by hand: x =
// -36 is column 48 - 36 = 12.
class DrawingTest : public testing::Test {
 protected:
  void SetUp() override { Screen::Open(Screen::Kind::Offscreen, 96, 64); }
  void TearDown() override {
    // The nodes go while the screen is still open; the tests create them with new and leave their
    // end to this call.
    World::Clear();
    Screen::Close();
  }

  static Camera* MakeInterfaceCamera() {
    auto* camera = (new Node("Camera"))->Add<Camera>();
    camera->orthographic = camera->layered = true;
    // Half the visible height: the 64 rows show 64 units.
    camera->size = 32;
    // A near plane behind the camera keeps solid meshes whole, as a ball of radius 20 at the
    // camera's own place reaches from z = -20 to 20.
    camera->nearClip = -100;
    camera->farClip = 100;
    camera->clear = CameraClear::Color;
    return camera;
  }
  // Makes a rectangle of widget geometry, in layout units around the screen's middle.
  static std::unique_ptr<Batch> MakeRectangle(Rect area, std::uint32_t color, DrawOrder order) {
    auto batch = std::make_unique<Batch>(new Node("Panel"));
    float right = area.x + area.width, top = area.y + area.height;
    // Vertex colours hold red in the lowest byte, so 0xff0000ff is opaque red, while PixelAt
    // returns the same red as 0xff0000. Texture row 0 belongs to the upper edge.
    batch->vertices = {{{area.x, top, 0}, {0, 0}, color},
                       {{right, top, 0}, {1, 0}, color},
                       {{right, area.y, 0}, {1, 1}, color},
                       {{area.x, area.y, 0}, {0, 1}, color}};
    batch->order = order;
    return batch;
  }
  // Builds an octahedron from six corners. The order of the 24 indices matters: the first 12 form
  // the four upper faces and the last 12 the lower ones, which
  // AFiguresTextureAppliesOnlyToItsFirstPart uses to split it.
  static std::shared_ptr<Mesh> MakeBall(float radius, const std::shared_ptr<Material>& material) {
    auto mesh = std::make_shared<Mesh>();
    for (Vector3 way : {Vector3(0, 1, 0), Vector3(1, 0, 0), Vector3(0, 0, -1), Vector3(-1, 0, 0),
                        Vector3(0, 0, 1), Vector3(0, -1, 0)})
      mesh->vertices.push_back({way * radius});
    mesh->indices = {0, 1, 2, 0, 2, 3, 0, 3, 4, 0, 4, 1, 5, 2, 1, 5, 3, 2, 5, 4, 3, 5, 1, 4};
    mesh->parts = {{0, 24, material}};
    mesh->Measure();
    return mesh;
  }
  static std::uint32_t PixelAt(int x, int y) {  // returns 0xRRGGBB; (0, 0) is the lower left
    Picture shot = Screen::Shot();
    // Picture rows run from the top down, so y = 0 reads row 63.
    const std::uint8_t* p = shot.At(x, shot.height - 1 - y);
    return p[0] << 16 | p[1] << 8 | p[2];
  }
};

TEST_F(DrawingTest, MeshesAndWidgetsAreDrawnInTheirOrder) {
  MakeInterfaceCamera();
  // This board covers columns 8 to 88, the front one 48 to 88 and the ball 28 to 68 at its middle
  // row. Columns 2, 12, 40 and 56 therefore show the empty ground, back, ball and front.
  auto back = MakeRectangle({-40, -30, 80, 60}, 0xff0000ff, 1);
  auto front = MakeRectangle({0, -30, 40, 60}, 0xff00ff00, 3);
  auto glow = std::make_shared<Material>("glow");
  glow->color = {0, 0, 1, 1};
  auto* ball = (new Node("Ball"))->Add<MeshRenderer>();
  ball->mesh = MakeBall(20, glow);
  ball->order = 2;
  for (bool lost : {false, true}) {
    if (lost) Screen::LoseContext();  // everything must be uploaded again
    World::Frame(0.1);
    EXPECT_EQ(PixelAt(2, 32), 0x000000u);
    EXPECT_EQ(PixelAt(12, 32), 0xff0000u);
    EXPECT_EQ(PixelAt(40, 32), 0x0000ffu);
    EXPECT_EQ(PixelAt(56, 32), 0x00ff00u);
  }
  EXPECT_EQ(Screen::DrawCalls(), 3);
  ball->order = 4;
  World::Frame(0.1);
  EXPECT_EQ(PixelAt(56, 32), 0x0000ffu);
  EXPECT_TRUE(ball->IsVisible());
}

TEST_F(DrawingTest, APortraitShowsOneCamerasModelOnATransparentGround) {
  MakeInterfaceCamera();
  const auto back = MakeRectangle({-48, -32, 96, 64}, 0xff0000ff, 1);
  auto* preview = (new Node("Preview"))->Add<Camera>();
  // The mask has one bit for each layer: 2 is 1 << 1 and selects layer 1, where the ball is put.
  preview->mask = 2;
  preview->clear = CameraClear::Depth;
  preview->order = 1;
  // The right half starts at column 48, so its middle is column 72 and its portrait measures 48 by
  // 64 pixels.
  preview->viewport = {0.5f, 0, 0.5f, 1};
  auto glow = std::make_shared<Material>("glow");
  glow->color = {0, 0, 1, 1};
  auto* ball = (new Node("Ball"))->Add<MeshRenderer>();
  ball->mesh = MakeBall(1, glow);
  ball->node->layer = 1;
  ball->node->SetLocalPosition({0, 0, 6});
  World::Frame(0.1);
  const std::uint32_t before = PixelAt(72, 32);
  preview->SetEnabled(false);
  const Picture portrait = Screen::Portrait(*preview);
  ASSERT_EQ(std::pair(portrait.width, portrait.height), std::pair(48, 64));
  const std::uint8_t *middle = portrait.At(24, 32), *corner = portrait.At(1, 1);
  EXPECT_EQ(std::vector<int>(middle, middle + 4), (std::vector{0, 0, 255, 255}));
  EXPECT_EQ(corner[3], 0);
  EXPECT_EQ(before, 0x0000ffu);
  // No World::Frame has run since the camera was switched off, yet the screen must already show
  // the red board in the ball's place.
  EXPECT_EQ(PixelAt(72, 32), 0xff0000u) << "it is off";
}

TEST_F(DrawingTest, MergedSceneryLooksTheSameAndItsShadowIsCached) {
  auto* camera = (new Node("Camera"))->Add<Camera>();
  camera->mask = 1;
  auto* preview = (new Node("Preview"))->Add<Camera>();
  preview->mask = 2;
  preview->clear = CameraClear::Depth;
  auto paint = std::make_shared<Material>("paint");
  auto ballAt = [&](Vector3 place) {
    auto* ball = (new Node("Ball"))->Add<MeshRenderer>();
    ball->mesh = MakeBall(1, paint);
    ball->castsShadow = false;
    ball->node->SetLocalPosition(place);
    return ball;
  };
  auto* model = ballAt({0, 2, 9});
  model->node->layer = 1;
  // The third ball stands behind the camera and is seen only after a turn by 180 degrees.
  const std::array balls{ballAt({-2, 0, 8}), ballAt({2, 0, 8}), ballAt({0, 0, -8})};
  auto pixels = [&](bool fixed) {
    for (auto* ball : balls) ball->fixed = fixed;
    World::Frame(0.1);
    return std::array{PixelAt(29, 33), PixelAt(50, 33), PixelAt(68, 33)};
  };
  const std::function<void()> changes[] = {
      [] {},
      [&] { camera->node->SetLocalAngles({0, 180, 0}); },
      [&] { camera->node->SetLocalAngles({0, 0, 0}), balls[0]->node->SetActive(false); },
      [&] { balls[1]->node->SetLocalPosition({0, 0, 8}); },
  };
  // Each pass ends with the balls not fixed, so the next change is made to loose objects. Marking
  // them as fixed again must then merge their new state instead of showing the earlier one.
  for (auto& change : changes) {
    change();
    const auto merged = pixels(true);
    EXPECT_EQ(merged, pixels(false));
  }

  balls[2]->castsShadow = true;
  pixels(true);
  const int first = Screen::DrawCalls();
  pixels(true);
  // The first frame draws the shadow of the one caster and the second reuses it, as nothing has
  // moved, which saves exactly one call.
  EXPECT_EQ(Screen::DrawCalls(), first - 1);
}

TEST_F(DrawingTest, MergedMovingPartsLookTheSameAsSeparateOnes) {
  (new Node("Camera"))->Add<Camera>();
  // Both nodes stay at the origin, so hanging the parts below them changes how the parts are
  // grouped but not where they are.
  Node* ride = new Node("Ride", new Node("Place"));
  auto paint = std::make_shared<Material>("paint"), glow = std::make_shared<Material>("glow");
  std::vector<Node*> parts;
  for (auto& material : {paint, glow, paint}) {
    Node* part = parts.emplace_back(new Node("Part"));
    part->Add<MeshRenderer>()->mesh = MakeBall(1, material);
    part->SetLocalPosition({2.0f * static_cast<float>(parts.size()) - 4, 0, 8});
  }
  auto pixelsBelow = [&](Node* owner) {
    for (Node* part : parts) part->SetParent(owner, true);
    World::Frame(0.1);
    return std::array{PixelAt(29, 33), PixelAt(50, 33), PixelAt(68, 33)};
  };
  const auto apart = pixelsBelow(nullptr);
  EXPECT_EQ(pixelsBelow(ride), apart);
  EXPECT_EQ(Screen::DrawCalls(), 3);  // two materials, and their shadows

  // The parts still hang below Ride, so this moves one of them inside a group that is already
  // merged, and the merged picture has to follow.
  parts[0]->SetLocalPosition({-2, 3, 8});
  const auto moved = pixelsBelow(ride);
  EXPECT_NE(moved, apart);
  EXPECT_EQ(moved, pixelsBelow(nullptr));
}

TEST_F(DrawingTest, FiguresWithOneMaterialLookTheSameInOneDrawCall) {
  (new Node("Camera"))->Add<Camera>();
  std::array<Node*, 3> bones;
  std::array<SkinnedMesh*, 3> figures;
  auto shared = std::make_shared<Material>("paint");
  for (std::size_t i = 0; i < 3; ++i) {
    bones[i] = new Node("Bone", new Node("Figure"));
    bones[i]->SetLocalPosition({2.0f * static_cast<float>(i) - 2, 0, 8});
    figures[i] = bones[i]->Parent()->Add<SkinnedMesh>();
  }
  auto pixels = [&](bool together) {
    for (std::size_t i = 0; i < 3; ++i) {
      // Only the identity of the material differs between the two cases: one object for all
      // figures lets them share a call, one for each keeps them apart.
      auto mesh = MakeBall(1, together ? shared : std::make_shared<Material>("paint"));
      mesh->weights.resize(mesh->vertices.size());
      mesh->joints = {{"Bone"}};
      // Shifting 0xff by 0, 8 or 16 bits makes the figures red, green and blue, so a figure drawn
      // with another one's data is noticed.
      for (auto& vertex : mesh->vertices) vertex.color = 0xff000000 | 0xffu << (i * 8);
      figures[i]->mesh = mesh;
      // The mesh is new each time and brings its own joints, so binding has to follow the
      // assignment.
      figures[i]->Bind(figures[i]->node);
    }
    World::Frame(0.1);
    return std::array{PixelAt(29, 33), PixelAt(50, 33), PixelAt(68, 33)};
  };
  const auto apart = pixels(false);
  const int calls = Screen::DrawCalls();
  EXPECT_EQ(pixels(true), apart);
  EXPECT_EQ(Screen::DrawCalls(), calls - 2);
  bones[0]->SetLocalPosition({-2, 3, 8});
  const auto moved = pixels(true);
  // The figures share a call but not a pose: the first rises by 3 and leaves its pixel, while the
  // second stays.
  EXPECT_NE(moved[0], apart[0]);
  EXPECT_EQ(moved[1], apart[1]);
}

TEST_F(DrawingTest, AFiguresTextureAppliesOnlyToItsFirstPart) {
  (new Node("Camera"))->Add<Camera>();
  auto* figure = (new Node("Figure"))->Add<SkinnedMesh>();
  figure->node->SetLocalPosition({0, 0, 8});
  auto mesh = MakeBall(1, std::make_shared<Material>("glow"));
  mesh->weights.resize(mesh->vertices.size());
  mesh->joints.resize(1);
  // The entries give the first index, the count and the material. The right side is built in full
  // before it replaces the old list, so parts[0] can still be read in it.
  mesh->parts = {{0, 12, mesh->parts[0].material}, {12, 12, mesh->parts[0].material}};  // upper, lower half
  figure->mesh = mesh;
  Picture green(1, 1);
  green.pixels = {0, 255, 0, 255};
  // The texture is set on the figure and not on the material, which both halves share. Row 35 lies
  // in the upper half and turns green; row 28 lies in the lower one and stays white.
  figure->texture = std::make_shared<Texture>(std::move(green));
  World::Frame(0.1);
  EXPECT_EQ(PixelAt(48, 35), 0x00ff00u);
  EXPECT_EQ(PixelAt(48, 28), 0xffffffu);
}

TEST_F(DrawingTest, TransparentObjectsAtOnePlaceAreDrawnInOrder) {
  (new Node("Camera"))->Add<Camera>();
  // An unstable sort such as std::sort often keeps ties in order in short lists, so a handful of
  // balls could hide a loss of order.
  constexpr int kMany = 40;
  for (int i = 1; i <= kMany; ++i) {
    auto sheer = std::make_shared<Material>("haze");
    // All balls have the same distance from the camera, so only the order of creation can decide.
    // The last one is opaque and green and must cover the 39 red ones.
    sheer->color = i == kMany ? Color{0, 1, 0, 1} : Color{1, 0, 0, 1};
    auto* ball = (new Node("Ball"))->Add<MeshRenderer>();
    ball->node->SetLocalPosition({0, 0, 8});
    ball->mesh = MakeBall(1, sheer);
  }
  World::Frame(0.1);
  EXPECT_EQ(PixelAt(50, 33), 0x00ff00u);
}

TEST_F(DrawingTest, ConsecutiveSmallBatchesShareOneDrawCall) {
  MakeInterfaceCamera();
  auto plain = [](std::uint8_t red, std::uint8_t green) {
    Picture picture(1, 1);
    picture.pixels = {red, green, 0, 255};
    return std::make_shared<Texture>(std::move(picture));
  };
  auto red = plain(255, 0), green = plain(0, 255);
  // Left covers columns 28 to 36. Right gets its place from its node: -4 + 16 = 12 puts it at
  // columns 60 to 68, which a shared draw call has to respect.
  auto left = MakeRectangle({-20, -5, 8, 8}, 0xffffffff, 1),
       right = MakeRectangle({-4, -5, 8, 8}, 0xffffffff, 2);
  left->textures = {red};
  right->textures = {green};
  right->node->SetLocalPosition({16, 0, 0});
  World::Frame(0.1);
  EXPECT_EQ(PixelAt(32, 30), 0xff0000u);
  EXPECT_EQ(PixelAt(64, 30), 0x00ff00u);
  EXPECT_EQ(Screen::DrawCalls(), 1);
  left->textures = {green};
  // The clip leaves only rows 27 and 28 of the rectangle, so row 30 becomes black.
  left->clips = {{left->node, {-20, -5, 8, 2}}};  // clipped batches are not merged
  World::Frame(0.1);
  EXPECT_EQ(PixelAt(32, 30), 0x000000u);
  EXPECT_EQ(Screen::DrawCalls(), 2);
}

TEST_F(DrawingTest, PackedPicturesAreShownAndDamagedOnesStayClear) {
  MakeInterfaceCamera();
  Picture picture(512, 600);
  for (int y = 0; y < picture.height; ++y)
    for (int x = 0; x < picture.width; ++x) picture.At(x, y)[y < 300 ? 0 : 2] = picture.At(x, y)[3] = 255;
  const std::string whole = PackedPicture::Pack(picture);
  // Names other than whole.png get the data without its last byte. The lambda refers to `whole`,
  // so the source has to be removed before the test ends.
  Assets::AddSource("pictures", [&](std::string_view path) -> std::optional<std::string> {
    return path == "whole.png" ? whole : whole.substr(0, whole.size() - 1);
  });
  auto board = MakeRectangle({-40, -30, 80, 60}, 0xffffffff, 1);
  for (bool isWhole : {true, false}) {
    if (!isWhole) ExpectErrors("cut.png");
    board->textures[0] = Assets::Load<Texture>(isWhole ? "whole.png" : "cut.png");
    for (bool lost : {false, true}) {
      if (lost) Screen::LoseContext();
      World::Frame(0.1);
      // Ten picture rows fall on one screen row, counted down from the board's upper edge at 62.
      // Screen row 50 thus shows picture rows near 115, which are red, and row 10 those near 515,
      // which are blue. A damaged picture leaves the black ground visible.
      EXPECT_EQ(PixelAt(48, 50), isWhole ? 0xff0000u : 0u);
      EXPECT_EQ(PixelAt(48, 10), isWhole ? 0x0000ffu : 0u);
    }
  }
  Assets::RemoveSource("pictures");
}

TEST_F(DrawingTest, ClipAreasMoveWithTheirNode) {
  MakeInterfaceCamera();
  auto batch = MakeRectangle({-40, -30, 80, 60}, 0xffffffff, 1);
  auto* window = new Node("Window");
  // The area is measured from the window's node, not from the batch's: it covers columns 38 to 58,
  // and 18 to 38 once the window has moved by -20.
  batch->clips = {{window, {-10, -10, 20, 20}}};
  World::Frame(0.1);
  EXPECT_EQ(PixelAt(48, 32), 0xffffffu);
  EXPECT_EQ(PixelAt(30, 32), 0x000000u);
  window->SetLocalPosition({-20, 0, 0});
  World::Frame(0.1);
  EXPECT_EQ(PixelAt(48, 32), 0x000000u);
  EXPECT_EQ(PixelAt(30, 32), 0xffffffu);
}

// A minimal scroll view that clips its content.
class ClippingView : public Component, public DrawingParent {
 public:
  // Places the content between the boards of the next test, which have the orders 1 and 3.
  DrawOrder OrderOfContent() const override { return 2; }
  // Hands out the view's own list, so the pointer must not be used after the view is gone.
  const std::vector<Clip>* ClipsOfContent() const override { return &clips; }
  std::vector<Clip> clips;
};

TEST_F(DrawingTest, MeshesAndEffectsAreClippedToTheirScrollView) {
  MakeInterfaceCamera();
  auto back = MakeRectangle({-40, -30, 80, 60}, 0xff000080, 1),
       front = MakeRectangle({-40, -30, 80, 10}, 0xff008000, 3);
  auto* view = (new Node("View"))->Add<ClippingView>();
  // The clip covers columns 38 to 58. The ball and later the spark reach 25 units to each side,
  // columns 23 to 73, so without the clip either would show at column 36.
  view->clips = {{view->node, {-10, -30, 20, 60}}};
  auto glow = std::make_shared<Material>("glow");
  glow->color = {0, 0, 1, 1};
  (new Node("Ball", view->node))->Add<MeshRenderer>()->mesh = MakeBall(25, glow);
  World::Frame(0.1);
  EXPECT_EQ(PixelAt(50, 32), 0x0000ffu);
  EXPECT_EQ(PixelAt(36, 32), 0x800000u);  // the ball is clipped beside the view
  EXPECT_EQ(PixelAt(48, 10), 0x008000u);  // the front board covers the ball

  DestroyNow(view->node->Child(0));
  auto* sparks = (new Node("Sparks", view->node))->Add<ParticleSystem>();
  sparks->speed = {0, 0};
  sparks->burst = 1;
  sparks->rate = 0;
  sparks->size = {50, 50};
  sparks->angle = {0, 0};
  World::Frame(0.1);
  EXPECT_EQ(PixelAt(50, 32), 0xffffffu);
  EXPECT_EQ(PixelAt(36, 32), 0x800000u);
}

TEST_F(DrawingTest, AParticleLivingForAFullLoopReappearsInEachLoop) {
  auto* ring = (new Node("Ring"))->Add<ParticleSystem>();
  ring->burst = ring->most = 1;
  ring->rate = 0;
  // The particle lives exactly as long as one loop, so its end and the next burst fall together. A
  // frame or so without a particle is tolerated at each change, a whole empty loop is not.
  ring->duration = 10, ring->life = {10, 10};
  int gone = 0;
  for (int frame = 0; frame < 10000; ++frame) {
    // Uneven steps let the loops end at varying points within a frame. In total 3334 * 0.11 + 6666
    // * 0.017 gives about 480 seconds, or 48 loops.
    World::Frame(frame % 3 ? 0.017 : 0.11);
    gone += ring->Count() == 0;
  }
  EXPECT_LT(gone, 60) << "of some fifty rounds, hardly a frame each";
}

TEST(CameraTest, PointsConvertToTheScreenAndBack) {
  Screen::SetSize(960, 640);
  auto* camera = (new Node("Camera"))->Add<Camera>();
  camera->viewport = {0.5f, 0, 0.5f, 1};
  camera->node->SetLocalPosition({1, 2, 3});
  camera->node->SetLocalAngles({0, 90, 0});  // the camera looks along x
  for (bool orthographic : {false, true}) {
    camera->orthographic = orthographic;
    // The point lies 10 units ahead of the camera, and z returns that distance in both
    // projections. The viewport spans columns 480 to 960, hence the middle at 720.
    Vector3 middle = camera->WorldToScreen({11, 2, 3});
    EXPECT_NEAR(middle.x, 720, 0.01);
    EXPECT_NEAR(middle.y, 320, 0.01);
    EXPECT_NEAR(middle.z, 10, 0.001);
    EXPECT_LT(camera->WorldToScreen({11, 2, 4}).x, 720);  // left-handed: z lies to the left of x
    Vector3 point(8, 2.5f, 2.7f), screen = camera->WorldToScreen(point);
    EXPECT_LT(glm::distance(camera->ScreenToWorld(screen), point), 0.001f);
    Ray ray = camera->ScreenRay(Vector2(screen));
    // The cross product vanishes when the point lies on the ray's line.
    Vector3 off = glm::cross(point - ray.origin, ray.direction);
    EXPECT_LT(glm::length(off), 0.001f);
    EXPECT_TRUE(camera->Sees(point, 0.1f));
    EXPECT_FALSE(camera->Sees({-8, 2, 3}, 0.1f));
  }
  World::Clear();
}

TEST(TextureTest, ScriptsCanReadTextureSizesAndSetMaterialColours) {
  Script::Start([](std::string_view) { return std::nullopt; });
  auto material = std::make_shared<Material>();
  material->texture = std::make_shared<Texture>(30, 20);
  Script::SetGlobal("material", Value(material));
  // 30 / 60 has to give 0.5 and not a whole number, and the colour must arrive in the same
  // material object that the test holds.
  Script::Run("material.color = Color(material.texture.width / 60, 0, 0, 1)", "test");
  Script::Stop();
  EXPECT_FLOAT_EQ(material->color.r, 0.5f);
}

// The seed is fixed, so equal sizes give equal bytes in each run; the tests that load the same
// noise twice depend on this.
Picture MakeNoise(int width, int height) {
  Picture noise(width, height);
  std::uint32_t random = 1;
  // The product wraps at 32 bits, which is defined for unsigned numbers. The top byte is used
  // because the low bits of such a generator repeat after a few steps.
  for (auto& part : noise.pixels)
    part = static_cast<std::uint8_t>((random = random * 1664525 + 1013904223) >> 24);
  return noise;
}

TEST(TextureTest, ADamagedPictureIsTransparentAndLogged) {
  const Picture noise = MakeNoise(400, 200);
  const std::string whole = PackedPicture::Pack(noise);
  Assets::AddSource("pictures", [&](std::string_view path) -> std::optional<std::string> {
    return path == "whole.png" ? whole : whole.substr(0, whole.size() / 2);
  });
  EXPECT_EQ(Assets::Load<Texture>("whole.png")->Read().Difference(noise, 0), 0);
  ExpectErrors("half.png");
  auto half = Assets::Load<Texture>("half.png");
  // The size is known although half of the data is lost, and the content is clear as a whole,
  // without the rows that could still have been read.
  EXPECT_EQ(half->Width(), 400);
  EXPECT_EQ(half->Read().Difference(Picture(400, 200), 0), 0);
  Assets::RemoveSource("pictures");
}

TEST(TextureTest, AnUnchangedPictureKeepsItsTextureAfterAnUpdate) {
  auto load = [](const Picture& picture) {
    Assets::RemoveSource("pictures");
    // The source refers to `picture`, a temporary of the caller, so it may be asked only during
    // this call. The next call removes it before anything is loaded.
    Assets::AddSource("pictures", [&](std::string_view) { return PackedPicture::Pack(picture); });
    return Assets::Load<Texture>("shown.png");
  };
  const auto shown = load(MakeNoise(4, 4));
  // Compares the pointers and not the content: loading equal data again must return the object
  // that `shown` keeps alive.
  EXPECT_EQ(load(MakeNoise(4, 4)), shown);
  EXPECT_EQ(load(MakeNoise(4, 8))->Height(), 8);
  Assets::RemoveSource("pictures");
}

TEST(PackedPictureTest, RestoresEachPixelAndRefusesDamagedFiles) {
  const Picture noise = MakeNoise(300, 700);
  const std::string whole = PackedPicture::Pack(noise);
  EXPECT_EQ(PackedPicture::SizeOf(whole), std::pair(300, 700));
  EXPECT_TRUE(PackedPicture::Read(whole).pixels == noise.pixels);
  // XOR with a value other than 0 changes the byte whatever it held, so the copy is sure to differ
  // from the whole file.
  auto with = [&](std::size_t at, char byte) {
    std::string damaged = whole;
    damaged[at] = static_cast<char>(damaged[at] ^ byte);
    return damaged;
  };
  constexpr std::size_t kWidth = 4, kHeight = 8;
  for (const std::string& damaged :
       {std::string("TPX1"), whole.substr(0, 12), whole.substr(0, whole.size() - 1), with(kWidth, 1),
        with(kHeight + 3, 0x7f), with(kHeight + 3, -128), with(whole.size() / 2, 1),
        with(whole.size() - 1, 1)})
    EXPECT_THROW(PackedPicture::Read(damaged), std::runtime_error);
}

TEST(PictureTest, ComparesEncodesAndScalesPictures) {
  Picture a(40, 20);
  // The largest colour value is 39 * 5 + 2 * 20 = 235, so no channel wraps around.
  for (int x = 0; x < 40; ++x)
    for (int y = 0; y < 20; ++y)
      for (int i = 0; i < 4; ++i) a.At(x, y)[i] = static_cast<std::uint8_t>(i == 3 ? 255 : x * 5 + i * 20);
  EXPECT_EQ(a.Difference(Picture::Decode(a.Png()), 0), 0);
  EXPECT_EQ(a.Difference(Picture::Decode(a.Jpeg()), 24), 0);
  Picture b = a, difference;
  // Raises one channel of one pixel from 3 * 5 + 20 = 35 to 65. The step of 30 is within a
  // tolerance of 40 but not of 10, which then reports 1 of 40 * 20 = 800 pixels.
  b.At(3, 4)[1] += 30;
  EXPECT_EQ(a.Difference(b, 40), 0);
  EXPECT_NEAR(a.Difference(b, 10, &difference), 1 / 800.0, 1e-9);
  EXPECT_EQ(difference.At(3, 4)[0], 220);
  EXPECT_EQ(a.Scaled(20).height, 10);
  for (std::string damaged : {std::string("no picture"), a.Png().substr(0, 60), std::string("\xff\xd8\xff")})
    EXPECT_THROW(Picture::Decode(damaged), std::exception);
}

}  // namespace
