// The town is drawn only where a window lets it be seen.
#include "client/world/avatar/role.hpp"
#include "engine/graphics/renderer.hpp"
#include "tests/client/rooms/in_room.hpp"

struct BehindWindows : InRoom {
  static bool IsDrawn(const Node* figure) {
    return std::ranges::any_of(figure->AllInChildren<SkinnedMesh>(), &Renderer::IsVisible);
  }
  static bool SeesTown() { return IsDrawn(RoleManager::Instance().Self()->node); }
  void TapAndRest(const std::string& path) {
    Tap(path);
    Seconds(0.5);
  }
};

TEST_F(BehindWindows, TheTownComesBackWheneverNothingCoversIt) {
  const std::string kTasks = "CommunityWindow/BottomRight/TaskWindow";
  EXPECT_TRUE(SeesTown());
  TapAndRest(kTasks);
  EXPECT_FALSE(SeesTown());
  TapAndRest("TaskWindow/Tabs/Achievements");
  EXPECT_FALSE(SeesTown());
  TapAndRest("BadgeFactoryWindow/Mask/TopLeft/btnClose");
  EXPECT_FALSE(SeesTown()) << "the first window is back";
  Open("ChatWindow");
  Qm::UIManager::CloseWindow("ChatWindow");
  Seconds(0.5);
  EXPECT_FALSE(SeesTown()) << "one of two has closed";
  TapAndRest("TaskWindow/TopLeft/Back");
  EXPECT_TRUE(SeesTown());

  Open("SysSet");
  EXPECT_TRUE(SeesTown()) << "around a dialog";
  Lua("Qm.UIManager.CloseAllWindow()");
  Seconds(0.5);
  EXPECT_TRUE(SeesTown());

  Open("BagWindow");
  EXPECT_FALSE(SeesTown());
  EXPECT_TRUE(IsDrawn(World::Find("AvatarCameras"))) << "whom the clothes are tried on";
  Create({.password = "1234"});
  Seconds(1);
  EXPECT_TRUE(IsDrawn(room().GetMyRole()->node)) << "another place, and the window gone";
}
