/*
 * Takes a ride out of the bag, then reopens the window and checks that an answer reaches only the
 * new one.
 */
#include "client/world/avatar/role.hpp"
#include "tests/client/playing.hpp"

TEST_F(Playing, ARideIsTakenOutOfTheBag) {
  Tap("CommunityWindow/BottomRight/BagWindow");
  Tap("BagWindow/Right/Page/Rides");
  Tap("BagWindow/Right/Page/Things/View/Grid/Choice1");
  Until("the ride", [] { return RoleManager::Instance().Self()->MountID() != 0; });
  Shot("ride");

  // Replaces the class's method with a counter: were the closed window still listening, one answer
  // would count 2.
  Lua("answers = 0 function BagWindow:Answer() answers = answers + 1 end");
  Tap("BagWindow/TopLeft/Back");
  Tap("CommunityWindow/BottomRight/BagWindow");
  Lua("People.Send('CS_PacketItemEquipReq', { itemcode = 1 })");
  Until("the answer", [] { return Lua("return answers").To<int>() > 0; });
  EXPECT_EQ(Lua("return answers").To<int>(), 1) << "the first window listens no more";
}
