/*
 * Plays the lucky draw and the lottery as a player would, by tapping node paths, and checks the
 * diamonds, prizes and buttons that result. The first test works out the expected total of
 * diamonds up front, so an extra charge on the way shows up in its sums. The second keeps asking
 * one question, whether the try-on model can be seen, while offers open and close over the
 * lottery.
 */
#include "client/draws/lottery_window.hpp"
#include "client/model/items/bag_data_manager.hpp"
#include "client/world/avatar/role.hpp"
#include "engine/graphics/cover.hpp"
#include "tests/client/playing.hpp"

using namespace Qm;

TEST_F(Playing, TheLuckyDrawAndLotteryGiveThePrizesTheyShow) {
  const std::string reels = "LuckyDrawWindow/Mask/Background/",
                    board = "LotteryWindow/Mask/LuckyItemContainer/";
  auto diamonds = [] { return RoleManager::Instance().SelfData()->Diamond; };
  // Worked out before the gift is sent, so it already counts the 500 that are on their way.
  const auto rich = diamonds() + 500;
  server.Do([&] { Server::Wallet::Give(server, usersn, MONEYTYPE::MCASH, 500); });
  Tap("CommunityWindow/TopRight/Lucky");
  Until("the price", [&] { return Sees(reels + "BtnChou") && Text(reels + "BtnChou/cost") == "40"; });
  Shot("reels");
  for (std::string lever : {"BtnChou", "RockBar/bar"}) {  // 5 spins for diamonds, then one free spin
    Tap(reels + lever);
    // This second tap follows at once and must not pay again: the sum after the loop is 40 lower,
    // not 80.
    Tap(reels + lever);
    Until("a result", [&] { return Sees("ShowRewardWindow") || Sees("MessageBoxWindow"); }, 40);
    Seconds(0.5);
    Shot("spun");
    Tap(Sees("ShowRewardWindow") ? "ShowRewardWindow/Mask/Sign/Right/Board"
                                 : "MessageBoxWindow/Mask/Background/OKOne");
    Tap(reels + "Title/Toggle1");
    Until("gold", [&] { return Text(reels + "BtnChou/cost") == (lever == "BtnChou" ? "1200" : "1500"); });
  }
  EXPECT_EQ(diamonds(), rich - 40);

  Tap(reels + "Lottery");
  WaitFor(board + "Button/BtnOne/Label_Free");
  Tap(board + "1/23002");  // the cell is named after its prize
  Until("the best prize, tried on", [] { return RoleManager::Instance().Extra()->MountID() == 23002; });
  Seconds(1);
  Shot("ride_tried_on");
  Tap("RoleDressingWindow/Mask/TopLeft/Return");
  for (std::string button : {"Button/BtnOne", "Button/BtnFive"}) {
    Tap(board + button);
    // Another tap that must not count. The single draw is free and five draws cost 90, so both
    // rounds together take 90.
    Tap(board + button);
    Seconds(1.5);
    Shot("lights");
    // While the lights run, both buttons must look disabled, including the one that was not
    // tapped.
    for (auto* other : {"BtnOne", "BtnFive"})
      EXPECT_EQ(WaitFor(board + "Button/" + other)->Get<Sprite>()->SpriteName(), "button_off") << button;
    WaitFor("CommonRewardWindow");
    auto& window = *UIManager::GetWindow<LotteryWindow>();
    EXPECT_EQ(window.RewardIds.size(), window.IsFive ? 5u : 1u);
    for (int code : window.RewardIds) EXPECT_TRUE(BagDataManager::Instance().CheckHasItem(code));
    Seconds(0.5);
    Shot("won");
    Tap("CommonRewardWindow/Board/Ok");
    WaitFor(board + "LabelContainer/TimeCount");
    EXPECT_NE(WaitFor(board + button)->Get<Sprite>()->SpriteName(), "button_off");
  }
  EXPECT_EQ(diamonds(), rich - 40 - 90);
  Until("the points", [&] { return Text("LotteryWindow/Mask/BottomRight/Others/SprTitle/fenLab") == "10"; });
  Tap("LotteryWindow/Mask/Panel/BtnShop");
  Tap("LotteryShopWindow/TopLeft/Back");
  Tap("LotteryWindow/Mask/TopLeft/Return");
  Tap(reels + "ButtonClose");
  WaitFor("CommunityWindow");
}

TEST_F(Playing, TheLotteryModelHidesWhileGoldOrGiftOffersAreOpen) {
  const std::string board = "LotteryWindow/Mask/LuckyItemContainer/", back = "/Mask/Board/btn_close";
  // The model is seen if it hangs below a camera that is active and not hidden by a cover. Without
  // a model the answer is false, so `Until` can poll this before one has loaded.
  auto modelIsSeen = [] {
    const auto model = RoleManager::Instance().Extra();
    const auto eye = model ? model->node->GetInParents<Camera>() : nullptr;
    return eye && eye->IsActive() && !Cover::Hides(*eye);
  };
  Tap("CommunityWindow/TopRight/Lucky");
  Tap("LuckyDrawWindow/Mask/Background/Lottery");
  WaitFor(board + "Button/BtnOne/Label_Free");
  // The first round opens the gift offer over the plain lottery. The second opens the gold and
  // gift offers over the dressing window, where the model must come back after the first of them
  // closes.
  for (bool triesOn : {false, true}) {
    Until("the model", modelIsSeen);
    if (triesOn) {
      Tap(board + "1/23002");
      WaitFor("RoleDressingWindow");
      Seconds(0.5);
      EXPECT_TRUE(modelIsSeen());
      Tap("TopUI/Riches/Riches/Gold");
      WaitFor("MoneyExchangeWindow");
      Seconds(0.5);
      Shot("gold");
      EXPECT_FALSE(modelIsSeen()) << "before the price of gold";
      Lua("BackKey.LeadsBack()");
      Until("what is tried on", modelIsSeen);
    }
    Tap("TopUI/Riches/Riches/Diamond");
    WaitFor("FirstPaySurprise" + back);
    Seconds(0.5);
    Shot("gift");
    EXPECT_FALSE(modelIsSeen()) << triesOn;
    Tap("FirstPaySurprise" + back);
  }
  Until("the model", modelIsSeen);
  Seconds(0.5);
  Shot("model");
}
