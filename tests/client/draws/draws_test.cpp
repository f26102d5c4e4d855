#include "client/draws/lottery_window.hpp"
#include "client/model/items/bag_data_manager.hpp"
#include "tests/client/playing.hpp"

using namespace Qm;

TEST_F(Playing, TheReelsStopAndTheLightsShowWhatWasGiven) {
  const std::string reels = "LuckyDrawWindow/Mask/Background/",
                    board = "LotteryWindow/Mask/LuckyItemContainer/";
  auto diamonds = [] { return RoleManager::Instance().SelfData()->Diamond; };
  const auto rich = diamonds() + 500;
  server.Do([&] { Server::Wallet::Give(server, usersn, MONEYTYPE::MCASH, 500); });
  Tap("CommunityWindow/TopRight/Lucky");
  Until("the price", [&] { return Sees(reels + "BtnChou") && Text(reels + "BtnChou/cost") == "40"; });
  Shot("reels");
  for (std::string lever : {"BtnChou", "RockBar/bar"}) {  // five for diamonds, then the free one for gold
    Tap(reels + lever);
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
  for (std::string button : {"Button/BtnOne", "Button/BtnFive"}) {
    Tap(board + button);
    Tap(board + button);
    Seconds(1.5);
    Shot("lights");
    WaitFor("CommonRewardWindow");
    auto& window = *UIManager::GetWindow<LotteryWindow>();
    EXPECT_EQ(window.RewardIds.size(), window.IsFive ? 5u : 1u);
    for (int code : window.RewardIds) EXPECT_TRUE(BagDataManager::Instance().CheckHasItem(code));
    Seconds(0.5);
    Shot("won");
    Tap("CommonRewardWindow/Board/Ok");
    WaitFor(board + "LabelContainer/TimeCount");
  }
  EXPECT_EQ(diamonds(), rich - 40 - 90);
  Until("the points", [&] { return Text("LotteryWindow/Mask/BottomRight/Others/SprTitle/fenLab") == "10"; });
  Tap("LotteryWindow/Mask/Panel/BtnShop");
  Tap("LotteryShopWindow/TopLeft/Back");
  Tap("LotteryWindow/Mask/TopLeft/Return");
  Tap(reels + "ButtonClose");
  WaitFor("CommunityWindow");
}
