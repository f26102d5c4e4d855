/*
 * Tests models as the game loads them: it instantiates built templates, plays their clips, and
 * then checks bones, touches and a picture. The suite registers the asset source once for all
 * tests, and each test leaves an empty world and a closed screen. Two tests go below that level
 * and hand clip lists to the controller generator or damaged bytes to the readers.
 */
#include "tools/models/controllers.hpp"

#include <gtest/gtest.h>

#include <nlohmann/json.hpp>
#include <random>

#include "engine/animation/animator.hpp"
#include "engine/graphics/renderer.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/objects/world.hpp"
#include "engine/physics/physics.hpp"
#include "engine/templates/template.hpp"
#include "tests/pictures.hpp"

namespace {

// Tests the game's own models, built as for a player.
class ModelsTest : public testing::Test {
 protected:
  static void SetUpTestSuite() { Assets::AddSource("test models", Assets::Folder("build/content/assets")); }
  static void TearDownTestSuite() { Assets::RemoveSource("test models"); }
  // Runs after tests that opened no screen, too.
  void TearDown() override {
    World::Clear();
    Screen::Close();
  }
  // `path` has no extension. Without a parent the model stands at the top of the world.
  static Node* PlaceModel(const std::string& path, Node* parent = nullptr) {
    return Assets::Load<Template>(path + ".tmpl")->Instantiate(parent);
  }
};

TEST_F(ModelsTest, FiguresWearTheirPartsInEveryPose) {
  Node* mika = PlaceModel("models/figure/people/mika");
  const auto skirt = mika->Find("pleated_skirt")->Get<SkinnedMesh>();
  ASSERT_EQ(skirt->bones.size(), 37u);
  // The skirt must hang on this figure's own skeleton, not on bones of its own, or it would not
  // follow the poses.
  EXPECT_EQ(skirt->bones[0], Ref<Node>(mika->Find("Bip01")));
  EXPECT_FALSE(mika->Find("trunk")->Active());  // the hoodie covers the trunk
  const auto animator = mika->Get<Animator>();
  EXPECT_TRUE(animator->HasState("w_daiji001"));  // the game knows the clip by this name
  EXPECT_NEAR(FindBone(mika, "Bip01 Head")->Position().y, 1.0f, 0.1f);
  // Although the axes are mirrored, the right hand stays on the figure's right side.
  animator->Play("wave", 1);
  // Applies the pose at once, so the hands can be read without a frame.
  animator->Sample();
  EXPECT_GT(FindBone(mika, "Bip01 R Hand")->Position().y, 0.8f);
  EXPECT_GT(FindBone(mika, "Bip01 R Hand")->Position().x, 0);
  EXPECT_LT(FindBone(mika, "Bip01 L Hand")->Position().y, 0.8f);
}

TEST_F(ModelsTest, FiguresKeepMovingAfterAClipEnds) {
  const std::string idle = R"({"name": "idle", "loop": true})",
                    bow = R"({"name": "bow", "loop": false, "next": "wave"})";
  auto build = [&](const std::string& wave) {
    return AnimationControllerXml(nlohmann::json::parse("[" + idle + "," + bow + "," + wave + "]"), "figure");
  };
  // A clip that does not loop must lead to one that does: bow, wave, idle.
  EXPECT_NE(build(R"({"name": "wave", "loop": false, "next": "idle"})").find("next=\"wave\""),
            std::string::npos);
  // Three chains that never reach a loop: wave has no successor, wave and bow follow each other
  // forever, or the successor does not exist.
  for (const char* next : {"", R"(, "next": "bow")", R"(, "next": "juggle")"})
    EXPECT_THROW(build(R"({"name": "wave", "loop": false)" + std::string(next) + "}"), std::runtime_error)
        << next;

  Node* mika = PlaceModel("models/figure/people/mika");
  const auto animator = mika->Get<Animator>();
  const Ref<Node> hand = FindBone(mika, "Bip01 R Hand");
  for (const char* clip : {"wave", "bow", "lose", "high_five", "show_1"}) {
    animator->Play(clip);
    // 120 steps of 0.1 are 12 seconds, in which the clip can end and its successors take over.
    for (int i = 0; i < 120; ++i) World::Frame(0.1);
    const Vector3 before = hand->Position();
    float moved = 0;
    // Takes the largest distance from the starting point within 4 seconds, so a movement that
    // returns to its start still counts.
    for (int i = 0; i < 40; ++i)
      World::Frame(0.1), moved = std::max(moved, glm::distance(before, hand->Position()));
    EXPECT_GT(moved, 0.002f) << clip;
  }
}

TEST_F(ModelsTest, BuildingsCanBeTouched) {
  Screen::SetSize(960, 640);
  Node* town = PlaceModel("models/places/scenes/community");
  Camera* view = FindBone(town, "sceneCamera")->Get<Camera>();
  Node* hall = FindBone(town, "dance_hall");
  // Aims at a point one unit above the hall's origin, with the same camera for projecting and
  // picking.
  auto hit = Physics::Pick(*view, Vector2(view->WorldToScreen(hall->Position() + Vector3(0, 1, 0))));
  ASSERT_TRUE(hit);
  EXPECT_EQ(hit->node->name, "touch_dance_hall");
}

TEST_F(ModelsTest, FourDancersOnTheTerraceMatchTheirPicture) {
  Screen::Open(Screen::Kind::Offscreen, 480, 320);
  Node* terrace = PlaceModel("models/places/scenes/roof_terrace");
  Node* mark = FindBone(terrace, "sceneCamera");
  auto* camera = (new Node("Camera"))->Add<Camera>();
  // The picture is taken by a separate camera that copies the view of the scene's own.
  camera->fieldOfView = mark->Get<Camera>()->fieldOfView;
  camera->node->SetPosition(mark->Position());
  camera->node->SetRotation(mark->Rotation());
  std::string dances[] = {"wave", "dance_09_jump", "dance_05_point", "dance_06_salsa"};
  int spot = 0;
  for (std::string name : {"mika", "ravi", "sol", "dario"}) {
    Node* friend_ = PlaceModel("models/figure/people/" + name, terrace->Find(Format("positions_{0}", spot)));
    friend_->SetLocalScale(Vector3(2 / 3.0f));
    // `spot` advances only here, after it has chosen the place: mika gets positions_0 and "wave",
    // ravi positions_1 and the next dance.
    friend_->Get<Animator>()->Play(dances[spot++], 2);
  }
  // A frame of no duration, so the poses in the picture do not depend on elapsed time.
  World::Frame(0);
  ExpectPicture(Screen::Shot(), "terrace", 16, 0.01);
}

TEST_F(ModelsTest, DamagedFilesAreRefused) {
  auto mesh = Assets::Bytes("models/figure/parts/bob/bob.mesh").value(),
       clip = Assets::Bytes("models/figure/body_female/wave.anim").value();
  // The fixed seed gives the same damage in each run, so a failure can be repeated.
  std::minstd_rand random(7);
  // Truncated or changed files throw or load, but never crash.
  for (int round = 0; round < 300; ++round) {
    for (std::string bytes : {mesh, clip}) {
      // Odd rounds also cut the copy, perhaps to nothing, hence the check for empty bytes below.
      if (round % 2) bytes.resize(random() % bytes.size());
      for (int i = 0; i < 3; ++i)
        if (!bytes.empty())
          bytes[random() % std::min<std::size_t>(bytes.size(), 4000)] = static_cast<char>(random());
      // Both readers get both kinds of file. The plus turns the lambdas into function pointers, as
      // the list needs one type.
      for (auto read : {+[](std::string_view data) { Mesh::Read(data); },
                        +[](std::string_view data) { AnimationClip::Read(data); }})
        try {
          read(bytes);
        } catch (const std::exception&) {
        }
    }
  }
  // Random damage may go unnoticed, but a file that lacks its last byte must be refused.
  EXPECT_THROW(Mesh::Read(mesh.substr(0, mesh.size() - 1)), std::exception);
  EXPECT_THROW(AnimationClip::Read(clip.substr(0, clip.size() - 1)), std::exception);
}

}  // namespace
