#include "tests/client/playing.hpp"

TEST_F(Playing, EscapeLeadsBackOnADesktopAndAsksToQuitOnAPhone) {
  auto escape = [this] {
    Input::PostKey(Key::Escape);
    Seconds(1);
    return Sees("QuitAppWindow");
  };
  for (auto* window : {"BagWindow", "Email", "ShopWindow"}) {
    Tap(std::string("CommunityWindow/BottomRight/") + window);
    WaitFor(window);
    EXPECT_FALSE(escape()) << window;
    EXPECT_TRUE(Sees("CommunityWindow")) << window;
  }
  Tap("CommunityWindow/BottomRight/ShopWindow");
  Tap("ShopWindow/Right/Cart");
  WaitFor("CartWindow");
  EXPECT_FALSE(escape());
  EXPECT_TRUE(Sees("ShopWindow") && !Sees("CartWindow")) << "one step at a time";
  EXPECT_FALSE(escape());
  EXPECT_TRUE(escape()) << "from the square there is no way back";

  Tap("QuitAppWindow/Mask/Background/Cancel");
  Tap("CommunityWindow/BottomRight/BagWindow");
  const auto here = std::exchange(Device::platform, PlatformKind::Android);
  EXPECT_TRUE(escape());
  Device::platform = here;
}
