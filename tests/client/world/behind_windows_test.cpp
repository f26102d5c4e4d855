// Tests that the world is drawn only where windows do not cover it.
#include "client/world/avatar/role.hpp"
#include "engine/graphics/cover.hpp"
#include "engine/graphics/renderer.hpp"
#include "engine/graphics/screen.hpp"
#include "tests/client/rooms/in_room.hpp"

struct BehindWindows : InRoom {
  // One visible part is enough, so false means that the whole figure is left out of the drawing.
  static bool IsDrawn(const Node* figure) {
    return std::ranges::any_of(figure->AllInChildren<SkinnedMesh>(), &Renderer::IsVisible);
  }
  static bool SeesTown() { return IsDrawn(RoleManager::Instance().Self()->node); }
  // The wait gives the windows time to finish opening or closing, as the world may still show
  // until then.
  void TapAndWait(const std::string& path) {
    Tap(path);
    Seconds(0.5);
  }
};

TEST_F(BehindWindows, TheTownIsDrawnOnlyWhenNoWindowCoversIt) {
  const std::string kTasks = "CommunityWindow/BottomRight/TaskWindow";
  EXPECT_TRUE(SeesTown());
  TapAndWait(kTasks);
  EXPECT_FALSE(SeesTown());
  TapAndWait("TaskWindow/Tabs/Achievements");
  EXPECT_FALSE(SeesTown());
  TapAndWait("BadgeFactoryWindow/Mask/TopLeft/btnClose");
  EXPECT_FALSE(SeesTown()) << "the first window is back";
  Open("ChatWindow");
  // TaskWindow is still open beneath, so closing the upper window must not bring the town back.
  Qm::UIManager::CloseWindow("ChatWindow");
  Seconds(0.5);
  EXPECT_FALSE(SeesTown()) << "one of two has closed";
  TapAndWait("TaskWindow/TopLeft/Back");
  EXPECT_TRUE(SeesTown());

  // A dialog leaves part of the screen free, so the town must go on being drawn.
  Open("SysSet");
  EXPECT_TRUE(SeesTown()) << "around a dialog";
  Lua("Qm.UIManager.CloseAllWindow()");
  Seconds(0.5);
  EXPECT_TRUE(SeesTown());

  Open("BagWindow");
  EXPECT_FALSE(SeesTown());
  // The figure in the bag has its own place in the world, and must not vanish along with the town.
  EXPECT_TRUE(IsDrawn(World::Find("AvatarCameras"))) << "whom the clothes are tried on";
  Create({.password = "1234"});
  Seconds(1);
  EXPECT_TRUE(IsDrawn(room().GetMyRole()->node)) << "another place, and the window gone";
}

// Draws each window with the parts that it covers skipped, and again with all of them.
TEST_F(BehindWindows, SkippingCoveredPartsDoesNotChangeThePicture) {
  Screen::Open(Screen::Kind::Offscreen);
  const std::tuple<const char*, int, int> screens[] = {
      {"TaskWindow", 960, 640},  {"BagWindow", 960, 640},        {"LoversTreeWindow", 960, 640},
      {"ChatWindow", 1400, 640}, {"LuckyDrawWindow", 1400, 640}, {"PetWindow", 960, 720}};
  for (auto [window, width, height] : screens) {
    Screen::SetSize(width, height);
    Open(window);
    // Makes sure that something is being skipped; otherwise both pictures would be equal without
    // proving anything.
    EXPECT_TRUE(Cover::front.camera) << window;
    const Picture alone = Screen::Shot();
    // Forgets the cover, so that the repaint draws the hidden parts too.
    Cover::front = {};
    Screen::Repaint();
    EXPECT_TRUE(Screen::Shot().pixels == alone.pixels) << window << " on " << width << " x " << height;
  }
}
