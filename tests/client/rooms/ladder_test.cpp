/*
 * Tests the parts of a ladder match between two players: the bar that shows who leads, the script
 * timer, and the result window. The bar and the timer are called directly. The result window gets
 * hand-made records, including ones with missing or unknown fighters, and is judged by the labels
 * and pictures it shows.
 */
#include "client/rooms/ladder/fight_bar.hpp"
#include "client/rooms/ladder/fight_parts.hpp"
#include "client/rooms/ladder/fight_result.hpp"
#include "tests/client/rooms/in_room.hpp"

TEST(LadderBar, GrowsWithTheLeadUpToNinetyFivePercent) {
  // Swapping the scores mirrors the share: 0.55 and 0.45 add up to 1. A lead of one point gives
  // 0.55 at rate 2, but the full 0.95 at rate 1.
  const struct {
    int red, blue;
    float rate, share;
  } cases[] = {{0, 0, 2, 0.5f},        {700, 700, 1, 0.5f}, {1001, 1000, 2, 0.55f},
               {1000, 1001, 2, 0.45f}, {9000, 0, 2, 0.95f}, {0, 9000, 2, 0.05f},
               {2, 1, 1, 0.95f},       {1, 2, 1, 0.05f},    {2000, 1000, 2, 0.8f}};
  for (auto [red, blue, rate, share] : cases)
    EXPECT_NEAR(DanceGame1v1RealTimeFight::ShareOfRed(red, blue, 1000, rate), share, 1e-4)
        << red << ":" << blue;
}

TEST_F(Playing, ATimerOfTheLadderFiresTheGivenNumberOfTimes) {
  Lua("fires = 0; tick = DanceGame1v1Window.Tick(1, function() fires = fires + 1 end, 3)");
  Seconds(2.5);
  // One update fires at most once, so the two fires due after 2.5 seconds take two calls.
  EXPECT_TRUE(Lua("return tick:update() and tick:update() and not tick:update()").To<bool>());
  Seconds(3);
  // More than one interval has passed again, but only one of the three fires is left. `num` starts
  // at 1 and so ends at 4.
  EXPECT_TRUE(
      Lua("return tick:update() and not tick:update() and tick:num() == 4 and fires == 3").To<bool>());
  EXPECT_TRUE(Lua("tick:reset(); return tick:num() == 1 and not tick:update()").To<bool>());
}

TEST_F(InRoom, ALadderResultCopesWithFewPointsAndMissingFighters) {
  const std::string window = "DanceGame1v1ResultWindow";
  Create({});
  WaitForCompany();
  // Fewer points than the 30 she is about to lose, and set before CacheData takes the players.
  room().Players[0]->baseinfo->ladderpoint = 20;
  LadderMgr::Instance().CacheData(room().Players[0], room().Players[1]);
  auto recordOf = [](int slot, int score, int change) {
    auto record = std::make_shared<Qm::PacketRecord>();
    record->usersn = room().SlotID(slot);
    record->score = score;
    record->ladderpoint = change;
    return record;
  };
  auto show = [&](std::vector<DanceGame1v1ResultWindow::Record> records) {
    // Closes the last result by opening another window, then gives the new one time to finish
    // counting up its numbers.
    Qm::UIManager::OpenWindow("EmptyWindow");
    Qm::UIManager::OpenWindow(window, {records});
    Seconds(5);
  };

  show({recordOf(1, 9876, 30), recordOf(0, 50, -30)});
  Shot("lost");
  // Of the 30 points, only the 20 she has are taken, which leaves a total of 0.
  EXPECT_EQ(Text(window + "/up/top/score"), "[FF6770FF]-20[-]");
  EXPECT_EQ(Text(window + "/up/top/totalscore"), "0");
  EXPECT_EQ(Text(window + "/middle/right/Label"), "9876");
  EXPECT_TRUE(Sees(window + "/down/leftresult/fail"));
  EXPECT_FALSE(Sees(window + "/down/rightresult/win"));

  show({recordOf(1, 9876, 30), recordOf(0, 50, 0)});
  EXPECT_EQ(Text(window + "/up/top/score"), "[6EFE68FF]+0[-]");

  show({recordOf(0, 50, 0), recordOf(1, 50, 0)});
  // With 50 to 50, the picture otherwise used for a defeat shows a draw.
  EXPECT_EQ(WaitFor(window + "/down/leftresult/fail")->Get<Sprite>()->SpriteName(), "draw");

  show({});
  EXPECT_TRUE(Sees(window + "/middle/leftescape") && Sees(window + "/middle/rightescape"));
  EXPECT_FALSE(Sees(window + "/down/leftresult") || Sees(window + "/down/bottom/ButtonSave"));

  show({recordOf(0, 50, 30), recordOf(2, 10, 0)});  // shows a stranger's record in place of the rival's
  EXPECT_TRUE(Sees(window + "/middle/rightescape") && Sees(window + "/down/leftresult/win"));

  Qm::UIManager::OpenWindow("EmptyWindow");
  // Opened without `show`, whose five seconds would let the score finish counting.
  Qm::UIManager::OpenWindow(window, {std::vector{recordOf(0, 9876, 30), recordOf(1, 50, -30)}});
  const std::string score = window + "/middle/left/Label";
  Until("a half-counted score", [&] { return Sees(score) && Text(score) != "0"; });
  EXPECT_NE(Text(score), "9876");
  Tap(window + "/down/bottom/ButtonShare");
  Until("the poster", [&] { return Sees("InviteNaiveBoyWindow"); });
  Shot("shared_early");
  // Sharing must bring the numbers to their final values at once: score 9876, change +30, total 20
  // + 30 = 50.
  EXPECT_EQ(Text(score) + Text(window + "/up/top/score") + Text(window + "/up/top/totalscore"),
            "9876[6EFE68FF]+30[-]50");
}
