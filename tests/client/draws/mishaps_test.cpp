/*
 * Disturbs the prize draws with lost requests, lost answers, late answers, a full bag and missing
 * prices. The tests start from the open reels and step in on the server's side, by replacing a
 * handler, filtering what it sends or cutting the lines, while taps drive the client. What the
 * server has charged is compared with what the client shows. A lost request must cost nothing, and
 * a lost answer must still bring its prize after the reconnect.
 */
#include "client/config/rows/draws.hpp"
#include "client/draws/lottery_window.hpp"
#include "client/protocol/messages/lottery.hpp"
#include "server/draws/draws_kept.hpp"
#include "tests/client/dead_line.hpp"
#include "tests/client/full_bag.hpp"

using namespace Qm;

namespace {

const std::string kReels = "LuckyDrawWindow/Mask/Background/", kLights = "LotteryWindow/Mask/",
                  kFive = kLights + "LuckyItemContainer/Button/BtnFive";
// The price in diamonds of one tap on `kFive`.
constexpr int kFiveDraws = 90;

// Gives the player 1000 diamonds and leaves the reels open with their price shown, so the tests
// can tap the lever or go on to the lottery right away.
struct PrizeDraws : Playing {
  PrizeDraws() {
    server.Do([&] { Server::Wallet::Give(server, usersn, MONEYTYPE::MCASH, 1000); });
    WaitFor("CommunityWindow/TopRight/Lucky/Dot");
    Tap("CommunityWindow/TopRight/Lucky");
    Until("the price", [&] { return Sees(kReels + "BtnChou") && Text(kReels + "BtnChou/cost") == "40"; });
  }
  // Reads the balance inside `Do`, where the server's data may be used. `kept` is a local captured
  // by reference, so this relies on `Do` having run the lambda before it returns.
  int ServerDiamonds() {
    int kept = 0;
    server.Do([&] { kept = Server::Players::Base(server, usersn).mcash; });
    return kept;
  }
  static int ShownDiamonds() { return RoleManager::Instance().SelfData()->Diamond; }
};

}  // namespace

TEST_F(PrizeDraws, ALotteryDrawSurvivesLeavingForTheShopAndADisconnect) {
  Shot("reels");
  Tap(kReels + "Lottery");
  WaitFor(kFive);
  // Asks for the window at each use, so no pointer is held while the shop opens and the connection
  // drops.
  auto lights = [] { return UIManager::GetWindow<LotteryWindow>(); };
  Until("winners", [&] { return !lights()->LotteryLogLst.empty(); });
  Seconds(1);
  Shot("winners");
  const int rich = ServerDiamonds();

  // A copy, to be compared with the live list after the reconnect news arrives in the middle of
  // the draw.
  const auto winners = lights()->LotteryLogLst;
  Tap(kFive);
  Seconds(0.5);
  ClientMsgDispatcher::Instance().Dispatch(MH_Reconnect, MA_Refresh, {1.0f});  // simulates resuming the app
  Seconds(0.5);
  EXPECT_EQ(lights()->LotteryLogLst, winners) << "the lights tell the prize, nothing else before them";
  Tap(kLights + "Panel/BtnShop");
  Tap("CommonRewardWindow/Board/Ok");  // the prizes appear before the lights stop
  Tap("LotteryShopWindow/TopLeft/Back");
  WaitFor(kFive);
  Seconds(1);
  EXPECT_FALSE(lights()->IsLotterying);
  EXPECT_EQ(ServerDiamonds(), rich - kFiveDraws);

  // The replaced handler ignores this request, so the server charges nothing for it, and the
  // player is told to try again.
  LoseRequest<CS_PacketLotteryReq>(*this, [&] { Tap(kFive); });
  WaitForTip(*this, "That did not work. Please try again.");
  // Here the server handles the draw and only its answer vanishes. The draw is paid for, so the
  // prizes must still appear.
  LoseAnswer<CS_PacketLotteryReq>(*this, [&] { Tap(kFive); });
  Until("the buttons", [&] { return !lights()->IsLotterying; });
  WaitFor("CommonRewardWindow/Board/Things/View/Grid/Thing5");  // the prizes are read from the winners' list
  Seconds(0.5);
  Shot("cut");
  Tap("CommonRewardWindow/Board/Ok");
  // Of three taps, the first and the last were charged: 180 diamonds, not 270.
  EXPECT_EQ(ServerDiamonds(), rich - 2 * kFiveDraws);
  EXPECT_EQ(ShownDiamonds(), ServerDiamonds());
  Tap(kLights + "TopLeft/Return");
  WaitFor(kReels + "BtnChou");
}

TEST_F(PrizeDraws, TheLotteryTakesNoPaymentBeforeItsPricesArrive) {
  // The request for the lottery's details is swallowed, so the window stays without prices while
  // both buttons are tapped.
  server.Replace<CS_PacketLotteryInfoReq>([](auto&, auto&) {});
  const int before = ServerDiamonds();
  Tap(kReels + "Lottery");
  for (auto* button : {"BtnOne", "BtnFive"}) Tap(kLights + "LuckyItemContainer/Button/" + button);
  Seconds(0.5);
  EXPECT_EQ(ServerDiamonds(), before);
  EXPECT_TRUE(server.Received<CS_PacketLotteryReq>().empty());
}

TEST_F(PrizeDraws, OnlyASecondPetOfAKindTurnsIntoCrystals) {
  constexpr int kPup = 24011;
  // The server now answers with one pup and puts it into the bag, so the second round wins a pet
  // that the player already owns.
  server.Replace<CS_PacketLotteryReq>([](Session& player, auto&) {
    player.Send<CS_PacketLotteryRes>(
        [](auto& answer) { answer.lotteryid = {kPup}, answer.lotterycnt = {1}; });
    Server::Bag::Give(player.server, player.usersn, kPup, 1);
  });
  Tap(kReels + "Lottery");
  WaitFor(kFive);
  // `at` throws beyond the end of the list, so the cells must have arrived before one of them is
  // changed.
  Until("the prizes", [] { return !UIManager::GetWindow<LotteryWindow>()->ShowIds.empty(); });
  for (bool isSecond : {false, true}) {
    // Puts the pup into a cell, so that the prize in the answer is one that the window shows.
    UIManager::GetWindow<LotteryWindow>()->ShowIds.at(3) = kPup;
    Tap(kFive);
    WaitFor("CommonRewardWindow", 30);
    Seconds(1);
    ASSERT_EQ(Sees("PetResolveWindow"), isSecond);
    if (isSecond) Tap("PetResolveWindow/Mask/Board/btn_ok");
    Tap("CommonRewardWindow/Board/Ok");
    Until("the buttons", [] { return !UIManager::GetWindow<LotteryWindow>()->IsLotterying; });
  }

  server.Replace<CS_PacketLotteryReq>([](Session& player, auto&) {  // gives a prize, but sends no answer
    auto win = std::make_shared<LotteryLog>();
    win->usersn = player.usersn, win->itemcode = kPup, win->itemcnt = 1, win->sec = Server::Now();
    auto& winners = player.server.store.Get<Kept::Winners>(1).latest;
    // The winners' list is the only place where the client can learn of this prize. The entry
    // carries the player's own `usersn` and goes to the front.
    winners.insert(winners.begin(), win);
    player.StoreGrantedRequest();
  });
  Seconds(1);  // until the winners' list has updated
  UIManager::GetWindow<LotteryWindow>()->ShowIds.at(3) = kPup;
  Tap(kFive);
  // Two requests came from the loop, the third is this one. Cutting the line earlier could lose
  // the request itself instead of its answer.
  Until("the draw", [&] { return server.Received<CS_PacketLotteryReq>().size() == 3; });
  server.CutLines();
  WaitFor("PetResolveWindow/Mask/Board/btn_ok");
}

TEST_F(PrizeDraws, ReelsWhoseAnswerWasLostSpinAfterReconnecting) {
  constexpr int kRarest = 27103;
  server.Do([&] {
    FillTheBag(server, usersn);
    // The comparison gives the weight 1 to `kRarest` and 0 to the other prizes, so the result of
    // the spin is known.
    for (auto& prize : server.Rows<DrawPrize>("drawprize"))
      const_cast<DrawPrize&>(prize).weight = prize.itemcode == kRarest;
  });
  LoseRequest<Qm::CS_PacketLotteryReq>(*this, [&] { Tap(kReels + "BtnChou"); });
  WaitForTip(*this, "That did not work. Please try again.");
  // The lever is pulled and closing is tried while the answer is being dropped. The tip shows that
  // the reels stay open, which they must for the spin to play after the reconnect.
  LoseAnswer<Qm::CS_PacketLotteryReq>(*this, [&] {
    for (auto* button : {"BtnChou", "ButtonClose"}) Tap(kReels + button);
    WaitForTip(*this, "One moment");
  });
  WaitFor("ShowRewardWindow", 40);
  Tap("ShowRewardWindow/Mask/Sign/Right/Board");
  WaitFor("MessageBoxWindow");  // says that the bag is full
}

TEST_F(PrizeDraws, ReopeningTheReelsShowsThePrizeOfALateSpin) {
  server.Do([&] {
    // Holds back what the server sends and delivers it later. `body` is captured by value because
    // the reference would not outlive this call.
    server.between = [](Server::Session& session, const std::string& body) {
      session.After(5, [body](Server::Session& later) { later.SendBody(body); });
    };
  });
  Tap(kReels + "BtnChou");
  // The spin is paid for but its answer is still on the way when the window goes. The prize then
  // has to appear without turning reels, once the window is open again.
  UIManager::CloseWindow("LuckyDrawWindow", true);  // as when Juno accepts a friend's invitation
  UIManager::OpenWindow("CommunityWindow");
  Tap("CommunityWindow/TopRight/Lucky");
  WaitFor("CommonRewardWindow/Board/Ok");
}

TEST_F(PrizeDraws, TheReelsSurviveADisconnectAndAFullBag) {
  server.CutLines();
  Tap(kReels + "Title/Toggle1");
  Until("the other reels", [&] { return Text(kReels + "BtnChou/cost") == "1200"; });
  server.CutLines();
  // Starts a spin right after the cut. It must not leave `m_bIsTurning` set for good, as the test
  // goes on to switch reels and spin again.
  Lua("Qm.UIManager.GetWindow('LuckyDrawWindow'):OnClickOK()");
  Until("the lever",
        [] { return !Lua("return Qm.UIManager.GetWindow('LuckyDrawWindow').m_bIsTurning").To<bool>(); });
  Tap(kReels + "Title/Toggle2");
  Until("the first reels", [&] { return Text(kReels + "BtnChou/cost") == "40"; });

  server.Do([&] {
    auto& items = Server::Bag::Items(server, usersn);
    // Adds as many single items as the bag may hold, so it is full whatever it held before.
    for (int i = 0; i < server.catalogue.Value("BAG_LIMIT"); ++i) {
      items.push_back(std::make_shared<PacketItemInfo>());
      items.back()->itemcode = 25001;
      items.back()->itemcnt = 1;
    }
  });
  Tap(kReels + "BtnChou");
  WaitFor("ShowRewardWindow", 40);
  Tap("ShowRewardWindow/Mask/Sign/Right/Board");
  WaitFor("MessageBoxWindow");
  Seconds(0.5);
  Shot("full");
  Tap("MessageBoxWindow/Mask/Background/OKOne");
  Tap(kReels + "ButtonClose");
  WaitFor("CommunityWindow");
}
