/*
 * Checks the cameras that show figures and models inside windows: where they draw, how figures
 * turn, and when cameras are on. The tests open real windows in the running client, let time pass
 * and then inspect cameras found through the scene. Several of them open a message box, because
 * live figures must give way to a still picture behind it and come back once it is closed.
 */
#include "client/core/prefab_manager.hpp"
#include "client/core/texts.hpp"
#include "client/model/pets/pet_manager.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/world/avatar/name_board_controller.hpp"
#include "client/world/scene/avatar_cameras.hpp"
#include "engine/animation/clip_player.hpp"
#include "engine/graphics/cover.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/objects/world.hpp"
#include "tests/client/playing.hpp"

namespace {
constexpr int kPup = 24011;
struct Previews : Playing {};
}  // namespace

TEST_F(Previews, HaveSeparateCamerasInTheMainScene) {
  Open("RoleBoardWindow", {RoleManager::Instance().SelfData()});
  const auto board = NameBoradController2::Instance->node->GetInChildren<UserNameBoard>();
  ASSERT_TRUE(board);
  EXPECT_EQ(board->nameLabel->Text(), "Juno");
  EXPECT_TRUE(board->BoardCamera()->Sees(board->node->layer));

  // The window shows two models side by side, each before its own camera.
  Node* mask = Qm::UIManager::GetWindow("DragRoleBoardWindow")->GetChild("Mask");
  // The camera that shows the window itself serves as the source for placing the new ones.
  const auto source = mask->GetInParents<Camera>();
  std::vector<Camera*> cameras;
  // The two areas are 200 wide and begin at 0 and 220, which leaves a gap of 20. The first
  // viewport must therefore end before the second begins.
  for (float left : {0.0f, 220.0f}) {
    Node *topLeft = new Node("TopLeft", mask), *bottomRight = new Node("BottomRight", mask);
    topLeft->SetLocalPosition({left, 280, 0});
    bottomRight->SetLocalPosition({left + 200, 40, 0});
    auto* camera = cameras.emplace_back(AvatarCameras::Instance->AddCamera(source, topLeft, bottomRight));
    Node* toy = PrefabManager::Load("models/places/pieces/toy_bear", camera->node);
    // A camera draws by layer, so the whole toy has to be moved to the layer of its own camera.
    toy->SetLayerOfTree(camera->node->layer);
    toy->SetLocalPosition({0, 0, 2});
  }
  Seconds(0.1);
  EXPECT_LT(cameras[0]->viewport.x + cameras[0]->viewport.width, cameras[1]->viewport.x);
  // Child 0 is the toy before the other camera. Seeing it here would show both models in one
  // viewport.
  EXPECT_FALSE(cameras[0]->Sees(cameras[1]->node->Child(0)->Position(), 1));

  Camera* camera3D = ThreeDUI::Instance->Camera3D.get();
  Node* track = PrefabManager::Load("models/places/pieces/note_track", ThreeDUI::Instance->node);
  EXPECT_TRUE(camera3D->Sees(track->layer));
  track->SetLocalAngles({0, 180, 0});
  const auto shake = camera3D->node->Get<ClipPlayer>();
  shake->Play("CameraShake");
  EXPECT_TRUE(shake->IsPlaying());
  Seconds(0.5);
  track->SetLocalPosition({0, 320, 0});
  // With the middle of the view at 0, a height of 320 reaching the upper edge means that the view
  // is 640 units high.
  EXPECT_NEAR(camera3D->WorldToViewport(track->Position()).y, 1, 0.01) << "in the windows' units";
  track->SetLocalPosition({0, 0, 0});
  Shot("previews");
  // Closing the box must bring back only cameras that were on before it: the first stays off, the
  // second returns.
  cameras[0]->SetEnabled(false);
  Seconds(0.1);
  EXPECT_FALSE(cameras[0]->Enabled()) << "a script has switched it off";
  Box::Tell(Texts::kSaved);
  Seconds(0.5);
  Tap("MessageBoxWindow/Mask/Background/OKOne");
  Seconds(0.5);
  EXPECT_FALSE(cameras[0]->Enabled());
  EXPECT_TRUE(cameras[1]->Enabled());
  // Cameras that were added are handed back one by one, and the count must then be 0.
  for (Camera* camera : cameras) AvatarCameras::Instance->DelCamera(camera);
  EXPECT_EQ(AvatarCameras::Instance->Count(), 0);
  Open("DragRoleBoard2Window", {Value(), Value()});  // this window has no viewport
}

TEST_F(Previews, FiguresTurnEquallyOnAnyScreenSize) {
  Open("RoleBoardWindow", {RoleManager::Instance().SelfData()});
  Seconds(1);
  const auto figure = Qm::UIManager::GetWindow("RoleBoardWindow")->GetChild("Role");
  std::vector<float> turns;
  // Both screens have the shape 3 to 2, namely 960 by 640 and 1920 by 1280.
  for (const int height : {640, 1280}) {
    Screen::SetSize(height * 3 / 2, height);
    Seconds(0.1);
    const float before = figure->LocalAngles().y;
    const Vector2 start = PointOf(WaitFor("DragRoleBoardWindow/Mask/DragPanel"));
    // The drag is a sixteenth of the height, 40 pixels on the small screen and 80 on the large
    // one, so the same share of the screen must give the same turn.
    Drag(start, start + Vector2(static_cast<float>(height) / 16, 0));
    // The remainder brings the difference into -180 to 180 degrees. A turn from 30 to 350 reads as
    // 320 at first and becomes -40.
    turns.push_back(std::remainder(figure->LocalAngles().y - before, 360.0f));
  }
  EXPECT_NEAR(turns[0], -40, 1);
  EXPECT_NEAR(turns[1], turns[0], 1);
}

// Live figures are drawn over all windows, so windows that open above theirs show a picture of them.
TEST_F(Previews, FiguresAreReplacedByAPictureBehindDialogs) {
  server.Do([&] { Server::Bag::Give(server, usersn, kPup, 1); });
  Until("the pup", [] { return !PetManager::Instance().pets.empty(); });
  // Counts the cameras that really show a live figure: active, not hidden by a cover and with
  // something beneath them. Both roots are searched, as a window may use either.
  const auto live = [] {
    int figures = 0;
    for (auto* root : {World::Find("RoleCamera").get(), World::Find("AvatarCameras").get()})
      for (auto* eye : root->AllInChildren<Camera>())
        figures += eye->IsActive() && !Cover::Hides(*eye) && eye->node->ChildCount() > 0;
    return figures;
  };
  const Args pup{PetManager::Instance().pets.front()};
  for (const auto& [window, pars, figures] : {std::tuple("PersonalWindow", Args(), 1),
                                              {"BagWindow", Args(), 1},
                                              {"PetWindow", Args(), 1},
                                              {"PetChooseWindow", pup, 3}})
    for (const bool isLater : {false, true}) {
      SCOPED_TRACE(window);
      // Both orders are tried. The box either opens before the window, whose figures then must not
      // appear live, or one frame is enough for it to replace figures that already move.
      if (isLater) Box::Tell("house_food", 1);
      Qm::UIManager::OpenWindow(window, pars);
      Seconds(1);
      if (!isLater) {
        Until("the figures", [&] { return live() == figures; });
        Box::Tell("house_food", 1);
        Frames(1);
      }
      EXPECT_EQ(live(), 0);
      Shot("behind_a_box");
      Tap("MessageBoxWindow/Mask/Background/OKOne");
      Until("they move again", [&] { return live() == figures; });
      Qm::UIManager::CloseAllHoverWindow();
      // Returns to the town's window, so the next round starts from the same place.
      Qm::UIManager::OpenWindow("CommunityWindow");
    }
}

TEST_F(Previews, AFigureFrozenBehindADialogHasOpenEyes) {
  Open("BagWindow");
  const auto face = [] { return World::Find("Double")->GetInChildren<Role>()->mFace->MainTexture(); };
  constexpr int kFrames = 200;  // frames; longer than two blinks
  std::map<const Texture*, int> seen;
  // Counts for how many frames each face texture is shown. Blinks are short, so the texture seen
  // most often is the one with open eyes.
  for (int i = 0; i < kFrames; ++i) Frames(1), ++seen[face().get()];
  const auto* awake = std::ranges::max_element(seen, {}, [](auto& each) { return each.second; })->first;
  // Opens the box in the middle of a blink, the moment when a plain copy of the figure would keep
  // its eyes shut.
  Until("a blink", [&] { return face().get() != awake; });
  Box::Tell("house_food", 1);
  Frames(1);
  EXPECT_EQ(face().get(), awake);
}

// Each active camera is drawn in every frame, so unused ones must be off.
TEST_F(Previews, AFiguresCameraIsActiveOnlyInItsWindow) {
  Qm::UIManager::OpenWindow("BagWindow");
  // The camera is found upwards from the figure and kept in a Ref, so that it can still be asked
  // after its window has closed.
  const Ref<Camera> camera = World::Find("Double")->GetInParents<Camera>();
  EXPECT_LT(camera->viewport.width, 0.5);
  Qm::UIManager::ReturnOpenWindow();
  // No frame is run in between, so closing the window has to switch the camera off at once.
  EXPECT_FALSE(camera->IsActive());
}
