// Tests the payment windows by taps.
#include <future>

#include "client/config/client_configs.hpp"
#include "client/config/data_manager.hpp"
#include "client/model/pay/rechargehelper.hpp"
#include "client/model/platform/sdkhelper.hpp"
#include "client/pay/riches.hpp"
#include "client/protocol/messages/claw_machine.hpp"
#include "client/protocol/messages/rewards.hpp"
#include "client/world/avatar/role.hpp"
#include "engine/graphics/cover.hpp"
#include "tests/client/clocks.hpp"
#include "tests/client/playing.hpp"
#include "tools/journey/double_tap.hpp"

namespace {

using namespace Qm;

// Declarators are initialised from left to right, so kBoard is complete when kCards is built from
// it. Each path ends in a slash, so tests append a child's name directly.
const std::string kBoard = "RechargeWindow/Mask/Board/", kCards = kBoard + "RechargePanel/item_list/Grid/";
const std::string kBar = "TopUI/Riches/Riches/", kBox = "MessageBoxWindow/Mask/Background/";

struct PaymentWindows : Playing {
  // Returns a reference to the client's live record, so a test has to copy a number before the
  // action that changes it.
  static RoleData& Me() { return *RoleManager::Instance().SelfData(); }
  void TakePicture(const char* name) { Seconds(0.6), Shot(name); }
  // Its return shows only that the store has closed, not that the game has handled the result.
  // Callers therefore wait for the effect they need, such as new diamonds or a tip.
  void EndPaymentWith(const std::string& how) {
    Tap("StandInStoreWindow/Board/" + how);
    Until("the store gone", [&] { return !Sees("StandInStoreWindow"); });
  }
};

TEST_F(PaymentWindows, TheBarSellsGoldAndHeartsAndCountsDown) {
  // Taking Count - 3 hearts leaves three, whatever the account started with. The 20 diamonds are
  // used up by the purchases below, which the last exchange relies on.
  server.Do([&] {
    Server::Players::Base(server, usersn).mcash = 20;
    Server::Hearts::Take(server, usersn, Server::Hearts::Count(server, usersn) - 3);
  });
  Until("three hearts", [&] { return Text(kBar + "Heart/Label") == "3"; });
  // This compares text, not time. It orders correctly while both sides have two digits before and
  // after the colon: "02:25" passes and "02:19" fails.
  EXPECT_GE(Text(kBar + "Heart/Next"), "02:20");
  TakePicture("bar");
  server.Do([&] {
    // Moving the next heart to two seconds from now spares the test the full countdown. The change
    // is made directly in the server's record, so the values are then sent to the client.
    Server::Players::Base(server, usersn).nexttili = Server::Now() + 2;
    Server::Players::SendPlayerValues(server, usersn);
  });
  Until("one more", [&] { return Text(kBar + "Heart/Label") == "4"; });

  const int gold = Me().Gold;
  Tap(kBar + "Gold");
  WaitFor("MoneyExchangeWindow/Today"), TakePicture("buy_gold");
  Tap("MoneyExchangeWindow/Today");
  TapBlindly(*this, PointOf(WaitFor("MoneyExchangeWindow/Today")));  // second tap, while the window fades
  Until("the gold", [&] { return Text(kBar + "Gold/Label") == std::to_string(gold + 1500); });
  Tap(kBar + "Heart");
  Tap(kBox + "OK");
  // The four hearts from before plus the 20 bought make 24, and at that number no countdown is
  // shown.
  Until("the hearts", [&] { return Text(kBar + "Heart/Label") == "24"; });
  EXPECT_EQ(Text(kBar + "Heart/Next"), "");
  Tap(kBar + "Heart/About");
  TakePicture("what_hearts_are_for");
  Tap(kBox + "OKOne");

  Tap(kBar + "Gold");  // Juno has no diamonds left
  Tap("MoneyExchangeWindow/ButtonExchange");
  Tap(kBox + "OK");
  // Without diamonds, the confirmed exchange leads to the first-payment gift instead of gold. It
  // is closed before the test goes on with the bar.
  Tap("FirstPaySurprise/Mask/Board/btn_close");
  // Gives just the difference to 2,500,000: a player with 1,500 gold gets 2,498,500. The label
  // then has to shorten the total to thousands.
  server.Do([&] { Server::Wallet::Give(server, usersn, MONEYTYPE::GCASH, 2'500'000 - Me().Gold); });
  Until("a short number", [&] { return Text(kBar + "Gold/Label") == "2500K"; });
}

TEST_F(PaymentWindows, TheFirstPaymentGiftAndItsPreviewCoverThePageBehind) {
  const std::string gift = "FirstPaySurprise/Mask/Board/", couple = "DragRoleBoardWindow/Mask/DragPanel";
  Tap("sign_lovers_tree/Board");
  Tap("LoversTreeWindow/Container/BottomLeft/ButtonRank");
  Until("the leading couple", [&] { return Reaches(couple); });
  Tap(kBar + "Diamond");
  Tap(gift + "Grid/reward_4/Background");
  Tap("ItemTipCenter/Tip/Sprite/BtnOk");
  TakePicture("before_the_couples");
  EXPECT_TRUE(Reaches(gift + "btn_close"));
  // The couple is still open beneath the gift, so the test asks whether a tap can reach it, not
  // whether it exists.
  EXPECT_FALSE(Reaches(couple));
  Tap(gift + "Grid/reward_5/Background");
  WaitFor("RoleDressingWindow"), TakePicture("wings_alone");
  EXPECT_FALSE(Sees("CoupleNameWindow"));
  // The subscription has to exist before the lines are cut, or the event could pass unheard. The
  // second argument counts as false if absent, and |= keeps an earlier success when further events
  // follow.
  bool isBack = false;
  const EventSubscription news{MH_Reconnect, MA_Refresh,
                               [&](Args news) { isBack |= news.Get<bool>(1, false); }};
  server.CutLines();
  Until("a new line", [&] { return isBack; });
  TakePicture("wings_on_a_new_line");  // the ranking behind reloads its couple after the reconnect
  // The couple reloaded behind must not take over the preview: the extra model still has to be
  // Juno's own, and its camera has to be active and uncovered.
  const auto model = RoleManager::Instance().Extra();
  EXPECT_EQ(model->Data()->ID, usersn);
  const auto eye = model->node->GetInParents<Camera>();
  EXPECT_TRUE(eye->IsActive() && !Cover::Hides(*eye));
  Tap("RoleDressingWindow/Mask/TopLeft/Return");
  Tap(gift + "btn_close");
  Until("the couple again", [&] { return Reaches(couple) && Sees("CoupleNameWindow"); });
  TakePicture("couples_again");
}

TEST_F(PaymentWindows, GoldThatIsNotForSaleIsNotOfferedForFree) {
  // Takes the item off sale in the client's live data. Offering it must then open nothing, which
  // can be checked only after giving a window time to appear.
  Lua("ShopDataManager.Instance:GetItemByItemId(700001).Sale = false");
  Lua("MoneyExchangeWindow.Offer(9133, function() end)");
  Seconds(0.5);
  EXPECT_FALSE(Sees("MoneyExchangeWindow"));
  Tap(kBar + "Gold");
  WaitFor(kBox + "OK"), TakePicture("gold_unsold");
  const int gold = Me().Gold;
  Tap(kBox + "OK");  // confirms buying today's offer
  Until("the gold", [&] { return Me().Gold == gold + 1500; });
}

TEST_F(PaymentWindows, TokenOffersDependOnTheDaysPurchases) {
  // The replaced handler answers each request with an untouched response, so the count below rises
  // through the client's handling of that answer alone.
  server.Replace<CS_PacketClawToyTokenBuyReq>(
      [](Session& player, auto&) { player.Send<CS_PacketClawToyTokenBuyRes>(); });
  Riches::Instance()->ShowWaWaIcon(7);
  EXPECT_FALSE(Sees(kBar + "Gold") || Sees(kBar + "Heart"));
  Tap(kBar + "Token");
  Tap(kBox + "OK");
  Until("the purchase", [] { return Riches::Instance()->BuyWaWaCount == 1; });
  // Sets the day's count directly instead of buying eight more times. The next offer then has to
  // be the one that follows nine purchases.
  Riches::Instance()->SetBuyWaWaCoinCount(9);
  Tap(kBar + "Token");
  EXPECT_EQ(Text(kBox + "Board/Label"), "Buy 3 tokens for 20 diamonds?");
  Tap(kBox + "Cancel");
  Riches::Instance()->HideWaWaIcon();
  // Dispatches the event inside the client, without a server message. The discount then takes the
  // heart's place, while gold returns with the end of the token display.
  ClientMsgDispatcher::Instance().Dispatch(MH_ShowDiscountCart, MA_ShowDiscountCart, {true});
  EXPECT_TRUE(Sees(kBar + "Gold") && Sees(kBar + "Discount") && !Sees(kBar + "Heart"));
}

TEST_F(PaymentWindows, AFailedOrCancelledPaymentDoesNotBlockTheNext) {
  ClientConfigs::Instance().versionTag = "en";  // this edition allows one purchase at a time
  const int before = Me().Diamond;
  Open("RechargeWindow", {1});
  // Runs one purchase: the tap, then whatever the caller does meanwhile, then the end of the wait.
  // The limit is five seconds beyond the client's own patience, so an unanswered request has time
  // to expire by itself.
  auto buyAndWait = [&](auto meanwhile) {
    Tap(kCards + "item_2");
    meanwhile();
    Until("the wait's end", [&] { return !Sees("RechargeWaiteWindow"); }, rechargehelper::kStorePatience + 5);
  };
  // With no answer at all, only the client's own time limit can end the wait.
  server.Replace<CS_PacketCPOrderIDReq>([](Session&, auto&) {});
  buyAndWait([&] { WaitFor("RechargeWaiteWindow"), TakePicture("waiting"); });
  // Here the server does answer, with the requested pid and a respcode of 1, and the wait has to
  // end on that.
  server.Replace<CS_PacketCPOrderIDReq>([](Session& player, auto& request) {
    player.Send<CS_PacketCPOrderIDRes>([&](auto& answer) { answer.pid = request.pid, answer.respcode = 1; });
  });
  buyAndWait([] {});
  // The real handler has to be back before the next purchases, which must get as far as the store.
  server.Restore<CS_PacketCPOrderIDReq>();
  buyAndWait([&] { EndPaymentWith("Silent"); });
  EXPECT_EQ(Text("TopUI/Tips/Tip(Clone)"), Helper::GetLanguage("pay_store_silent"));
  // Each round starts with a new tap on the same card, so a payment left blocking would stop the
  // next one. Only "Pay" adds the 120 diamonds.
  for (auto* how : {"Fail", "Cancel", "Pay"}) buyAndWait([&] { EndPaymentWith(how); });
  Until("the diamonds", [&] { return Me().Diamond == before + 120; });
  Seconds(1);
  EXPECT_EQ(rechargehelper::Instance()._unfinishPayment.size(), 1u) << "the silent one may still be paid";
}

TEST_F(PaymentWindows, TheShortListAndTheAdvertsLeadToTheProducts) {
  Open("Pay");
  const std::string level = "Pay/Mask/background/Board/payItem3/";
  // The doubling holds until this level is bought; at the end the same label reads "680".
  EXPECT_EQ(Text(level + "Label"), "680X2");
  TakePicture("levels");
  Tap(level + "btn");
  EndPaymentWith("Pay");
  Until("VIP 2", [&] { return Me().VIPLevel == 2 && Me().HasFirstPay; });
  Tap("Pay/Mask/All");
  Tap(kBoard + "TopLeft/Offers");
  Tap("ChargeBrocastWindow/Board/Arrows/Next");
  // Children count from zero, so Child(1) is the second dot. Its sprite changes once the next
  // advert is the current one.
  Until("the second dot", [&] {
    return WaitFor("ChargeBrocastWindow/Board/Dots")->Child(1)->Get<Sprite>()->SpriteName() == "pic_dian_1";
  });
  TakePicture("adverts");
  Tap("ChargeBrocastWindow/Board/Goto");
  Tap(kCards + "item_0");
  EndPaymentWith("Pay");
  Until("the card's days", [&] { return Text(kCards + "item_0/lab_desc") == "30 days left"; });
  Tap(kBoard + "TopLeft/btn_close");
  EXPECT_EQ(Text(level + "Label"), "680");

  // 29 days are 2,505,600,000 milliseconds, more than a 32-bit int holds, so the first factor is
  // already 64 bits wide. Of the card's 30 days one remains, which also tests the singular.
  SetClocks(*this, Time::Utc() + std::int64_t{29} * 24 * 3600'000);
  Open("RechargeWindow", {1});
  Until("its last day", [&] { return Text(kCards + "item_0/lab_desc") == "1 day left"; });
}

TEST_F(PaymentWindows, TheDiamondButtonLeadsFromTheTryOnToTheProducts) {
  Open("RechargeWindow", {2});
  Tap(kBoard + "VipPanel/item_list/Grid/reward_1");
  WaitFor("RoleDressingWindow");
  Tap(kBar + "Diamond");
  // Being reachable means more than being open: the try-on must no longer cover the products.
  Until("the products", [&] { return Reaches(kCards + "item_0"); });
}

TEST_F(PaymentWindows, TheEmptyOffersNoteWaitsForTheList) {
  // The handler blocks until set_value, which keeps the list loading for as long as the test
  // wants. A promise gives out its future once, so this serves a single request.
  std::promise<void> time;
  updates.Answers("/late.json", [&](auto&) {
    time.get_future().wait();
    return HttpServer::Answer{"[]"};
  });
  ClientConfigs::Instance().chargeAdUrl = updates.Url() + "late.json";
  Open("ChargeBrocastWindow");
  Seconds(1);
  // A failed EXPECT lets the test continue to set_value, which releases the waiting handler.
  EXPECT_FALSE(Sees("ChargeBrocastWindow/Board/Empty"));
  time.set_value();
  WaitFor("ChargeBrocastWindow/Board/Empty");
}

TEST_F(PaymentWindows, AnAdvertWritesOnlyIntoItsOwnFolder) {
  ExpectErrors("no file name");
  updates.Answers("/bad.json", [](auto&) {
    // The image name climbs one folder up, so joining it unchecked to the adverts' folder would
    // write outside it.
    return HttpServer::Answer{R"([{"index":3,"date":"1","image":"../gateway.txt"}])"};
  });
  ClientConfigs::Instance().chargeAdUrl = updates.Url() + "adverts/../bad.json";
  // A file left from an earlier run would make the last check fail without any new write.
  std::filesystem::remove(Device::persistentPath + "/gateway.txt");
  Open("ChargeBrocastWindow");
  WaitFor("ChargeBrocastWindow/Board/View/Pages");
  Seconds(1);
  EXPECT_FALSE(std::filesystem::exists(Device::persistentPath + "/gateway.txt"));
}

TEST_F(PaymentWindows, EditionsDifferInPaymentPlatformsAndSharing) {
  sdkhelper::Instance()._sdk = "taiguo";
  ClientConfigs::Instance().globalSwitch = {1, 0};
  DataManager::Instance().LoadServerTable("recharge");
  Open("RechargeWindow", {1});
  EXPECT_EQ(Text(kCards + "item_7/lab_rmb"), "648 ¥") << "what the store takes";
  Node* grid = WaitFor(kCards + "item_7")->Parent();
  const auto cards = grid->ChildCount();
  Me().Level = 12;
  Client::Send<CS_PacketRechargeInfoReq>();
  // The platform's card is added at the end of the grid, which is why the last child is clicked.
  // Calling OnClick directly works even if the card is scrolled out of view.
  Until("the platform's card", [&] { return grid->ChildCount() == cards + 1; });
  grid->Children().back()->Get<Button>()->OnClick();
  const std::string first = "LumoLocalRechargeWindow/Mask/Board/RechargePanel/Grid/rechargeItem(Clone)";
  EXPECT_EQ(Text(first + "/lab_rmb"), "35THB");
  TakePicture("other_platform");
  Tap(first);
  EndPaymentWith("Cancel");
  Tap("LumoLocalRechargeWindow/Mask/Board/ButtonClose");

  Open("LumoSelectSharePlatform", {"https://example.org/a.png", 2});
  EXPECT_FALSE(Sees("LumoSelectSharePlatform/bg/Grid/Line"));
  TakePicture("share");
  Tap("LumoSelectSharePlatform/bg/Grid/FaceBook");
  Until("the tip",
        [&] { return Sees("TopUI/Tips/Tip(Clone)") && Text("TopUI/Tips/Tip(Clone)") == "Shared!"; });
  Tap("LumoSelectSharePlatform/close");

  // From here on another edition applies, with its own share window. A picture shows the targets
  // abroad and hides the others, while a song hides those abroad.
  sdkhelper::Instance()._sdk = "english", sdkhelper::Instance()._platform = "android";
  ClientConfigs::Instance().OverrideVersionTag("english");
  Open("SelectSharePlatform", {"https://example.org/a.png", 2});
  TakePicture("share_abroad");
  EXPECT_FALSE(Sees("SelectSharePlatform/Board/Targets"));
  Tap("SelectSharePlatform/Board/Abroad/Grid/FaceBook");
  Open("SelectSharePlatform", {Device::persistentPath + "/song.mp3", 1});
  TakePicture("song_abroad");
  EXPECT_FALSE(Sees("SelectSharePlatform/Board/Abroad")) << "songs stay on the device there";
  Tap("SelectSharePlatform/Board/Copy");
}

}  // namespace
