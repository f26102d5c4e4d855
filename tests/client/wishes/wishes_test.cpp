/*
 * Plays the wish windows by taps on node paths and checks what they show against a server whose
 * records the test can change. Wishes are made, repeated, paid and deleted, by the player or by
 * guests who send requests of their own, and the windows, the tips and the purse must follow.
 * Several tests set `server.between` to a function that does nothing, which keeps the answers from
 * the client. They then clear it and cut the lines, so that the client must find out over a new
 * connection what became of its request.
 */
#include "client/protocol/messages/mail.hpp"
#include "client/protocol/messages/shop.hpp"
#include "engine/input/input.hpp"
#include "engine/objects/world.hpp"
#include "engine/sound/audio_clip.hpp"
#include "engine/sound/microphone.hpp"
#include "server/wishes/wishes_kept.hpp"
#include "tests/client/dead_line.hpp"
#include "tests/client/shop/shopping.hpp"

// The nodes of the lists are named after the wishes' ids. Here the player wishes before the pool
// is first opened and gets id 1, while 6 is someone else's wish. Tests that open the pool first
// find others' wishes up to 5, and the next one made is 6.
TEST_F(Shopping, AWishComesTrueAndAnotherIsGranted) {
  const std::string box = "WishPoolWindow/Container/Mask/Wish/Box/",
                    list = box + "WishPool/DragablePanel/Grid/", tab = "PersonalWindow/Mask/Page/Wishes/";
  Tap(kShop + "Shelves/Tabs/Things");
  Tap(kShop + "Shelves/Tabs/Words/item_02");  // opens the shelf of presents
  Seconds(1);
  AddToCart(0);
  Tap(kShop + "Cart");
  Tap(kCart + "Wish");
  Type("GoToWishWindow/Board/Words", "Roses, please");
  Shot("making");
  Tap("GoToWishWindow/Board/Send");
  // The next taps go to the pool without an `Open`, so this button must lead there.
  Tap("WishTipBox/Mask/Background/Cancel");
  EXPECT_TRUE(RoleManager::Instance().Cart->CartItems.empty());
  Tap(box + "Toggles/MyWish");
  WaitFor(list + "1/SprIsInpool");
  Tap(box + "Toggles/AllWish");
  Seconds(1);
  Shot("pool");

  const auto gold = Me().Gold;
  Tap(list + "6/BtnLook");
  Seconds(0.5);
  Shot("wish");
  Tap("WishListWindow/Mask/Pay");
  // Waits for both signs of the payment, less gold and the vanished button, as either alone could
  // show up while the other is still missing.
  Until("the payment", [&] { return Me().Gold < gold && !Sees(list + "6/BtnLook"); });
  Tap(box + "Toggles/FriendWish");
  WaitFor(box + "Empty");

  // No step of this test pays for wish 1, yet it must show BtnFinish after this wait, so it has to
  // be granted on the server's side in the meantime.
  Seconds(21);
  Open("PersonalWindow");
  Tap("PersonalWindow/Mask/Tabs/Tab10");
  WaitFor(tab + "HasGift/Scroll View/Grid/1/BtnFinish");
  Shot("tab");
  Tap(tab + "HasGift/btn_gift_log");
  Tap(tab + "HasGift/Scroll View/Grid/1/BtnDel");
  // Wish 1 was the only one on the profile, so deleting it must change the page from HasGift to
  // NoGift.
  Tap(tab + "NoGift/ButtonWish");
  Tap("WishTip/Board/Close");
}

TEST_F(Shopping, WishesCanBeRepeatedPinnedDeletedAndPaidOnAProfile) {
  const std::string box = "WishPoolWindow/Container/Mask/Wish/Box/",
                    list = box + "WishPool/DragablePanel/Grid/", tab = "PersonalWindow/Mask/Page/Wishes/";
  // Pays for the pin: the toggle `Top` costs exactly these 5, as the comparison of diamonds below
  // checks.
  server.Do([&] { Server::Wallet::Give(server, usersn, Qm::MONEYTYPE::MCASH, 5); });
  Lua("Qm.UIManager.OpenWindow('GoToWishWindow', { { [250011] = { [99] = '' } } })");
  Tap("GoToWishWindow/Board/Send");
  Tap("WishTipBox/Mask/Background/OK");
  Open("WishPoolWindow");
  Tap(box + "Toggles/MyWish");
  WaitFor(list + "1/SprIsInpool");
  // Makes the wish a day older, 24 * 60 * 60 = 86,400 seconds, so that it may be repeated. The
  // change is made right in the store, so no request of the client leads to it.
  server.Do([&] { server.store.Get<Kept::WishPool>(1).wishes.at(0)->lastsec -= 24 * 60 * 60; });
  for (bool away : {true, false}) World::Pause(away);  // simulates a phone that sleeps overnight
  Tap(list + "1/BtnAgain");
  const auto diamonds = Me().Diamond;
  Tap("GoToWishWindow/Board/Top");
  Shot("again");
  Tap("GoToWishWindow/Board/Send");
  // The repeated wish is a new record: 1 was the player's, 2 to 6 are taken, so it gets 7. The old
  // one must then offer no further repetition.
  WaitFor(list + "7/IconBg/upSpr");
  EXPECT_EQ(Me().Diamond, diamonds - 5);
  EXPECT_FALSE(Sees(list + "1/BtnAgain"));
  Tap(box + "Toggles/AllWish");
  Seconds(0.5);
  Shot("pinned");
  Tap(box + "Toggles/MyWish");
  Tap(box + "ButtonMgr");
  Shot("managing");
  Tap(list + "7/ButtonDel");
  // Only wish 7 was deleted, so an empty tab also proves that the repetition left no wish 1
  // behind.
  WaitFor(box + "Empty");

  Tap(box + "Toggles/AllWish");
  Tap(list + "6/BtnLook");
  // Leads to the profile of the one who wished, where the same wish 6 can be paid as well.
  Tap("WishListWindow/Mask/Look");
  Tap("PersonalWindow/Mask/Tabs/Tab10");
  Tap(tab + "HasGift/Scroll View/Grid/6/BtnLook");
  Seconds(0.5);
  Shot("theirs");
  Tap("WishListWindow/Mask/Pay");
  WaitFor(tab + "HasGift/Scroll View/Grid/6/BtnFinish");
  // The player's own profile has this button, as the first test taps it; another's must not.
  EXPECT_FALSE(Sees(tab + "HasGift/btn_gift_log"));
}

TEST_F(Shopping, PayingAWishWithoutGoldOffersAnExchange) {
  server.Do([&] { Server::Players::Base(server, usersn).gcash = 0; });
  // Setting the purse in the store does not tell the client, so it has to ask for its own data
  // before it can know that it has no gold.
  GameNetHandler::Instance().GetSelfUserInfoReq();
  Until("an empty purse", [&] { return Me().Gold == 0; });
  Open("WishPoolWindow");
  Tap("WishPoolWindow/Container/Mask/Wish/Box/WishPool/DragablePanel/Grid/5/BtnLook");
  Tap("WishListWindow/Mask/Pay");
  Tap("MoneyExchangeWindow/ButtonExchange");
  Until("gold", [&] { return Me().Gold > 0; });
  // The wish's window has stayed open beneath the exchange, so the payment is simply tried again.
  Tap("WishListWindow/Mask/Pay");
  Until("the payment", [&] { return !Sees("WishListWindow"); });
}

TEST_F(Shopping, OpenWishListsUpdateWhenOthersChangeWishes) {
  const std::string box = "WishPoolWindow/Container/Mask/Wish/Box/",
                    list = box + "WishPool/DragablePanel/Grid/", tab = "PersonalWindow/Mask/Page/Wishes/";
  Guest ada(server, "Ada");
  // One batch serves for the wishes of both guests and for the gift to the player, so what is
  // given matches what was wished.
  auto roses = std::make_shared<Qm::ShopBatch>();
  roses->shopid = {250011};
  roses->buycnt = {1};
  Lua("Qm.UIManager.OpenWindow('GoToWishWindow', { { [250011] = { [1] = '' } } })");
  Tap("GoToWishWindow/Board/Send");
  Tap("WishTipBox/Mask/Background/Cancel");
  Open("WishPoolWindow");
  WaitFor(list + "6/BtnLook");
  ada.Ask<Qm::CS_PacketItemWishRes, Qm::CS_PacketItemWishReq>(
      [&](auto& request) { request.shopbatch = roses; });
  // Nothing is tapped between Ada's request and this wait: the open list must take in wish 7 by
  // itself.
  WaitFor(list + "7/BtnLook");
  Shot("followed");

  // The newest wish stands at the top. Two drags of 150 each move the list away from there, as the
  // position is to be kept only for someone who has scrolled on to read.
  const Vector2 top = PointOf(WaitFor(list + "7/BtnLook"));
  Drag(top - Vector2(0, 150), top);
  Drag(top - Vector2(0, 150), top);
  // Lets the list come to rest, as the position of wish 3 is compared exactly later on.
  Seconds(2);
  const Vector2 read = PointOf(WaitFor(list + "3/BtnLook"));
  Guest ben(server, "Ben");
  ben.Ask<Qm::CS_PacketItemWishRes, Qm::CS_PacketItemWishReq>(
      [&](auto& request) { request.shopbatch = roses; });
  // A plain wait, since success shows no change to wait for: wish 3 must stay where it is while
  // Ben's wish is added above.
  Seconds(4);
  EXPECT_EQ(PointOf(WaitFor(list + "3/BtnLook")), read) << "the new one has come above it";
  Shot("read_on");

  Open("PersonalWindow");
  Tap("PersonalWindow/Mask/Tabs/Tab10");
  WaitFor(tab + "HasGift/Scroll View/Grid/1/SprIsInpool");
  ada.Ask<Qm::CS_PacketItemShopSendRes, Qm::CS_PacketItemShopSendReq>([&](auto& request) {
    request.targetsn = usersn;
    request.shopbatch = roses;
    request.wishid = 1;
  });
  WaitFor(tab + "HasGift/Scroll View/Grid/1/BtnFinish");
}

TEST_F(Shopping, AWishGrantedByAnotherPlayerClosesItsWindow) {
  const std::string list = "WishPoolWindow/Container/Mask/Wish/Box/WishPool/DragablePanel/Grid/";
  Guest ada(server, "Ada"), ben(server, "Ben");
  // Ben pays for Ada's wish from his own purse, so he needs gold first.
  server.Do([&] { Server::Wallet::Give(server, ben.usersn, Qm::MONEYTYPE::GCASH, 5000); });
  auto roses = std::make_shared<Qm::ShopBatch>();
  roses->shopid = {250011};
  roses->buycnt = {1};
  Open("WishPoolWindow");
  WaitFor(list + "5/BtnLook");
  ada.Send<Qm::CS_PacketItemWishReq>([&](auto& request) { request.shopbatch = roses; });
  Tap(list + "6/BtnLook");
  WaitFor("WishListWindow/Mask/Pay");
  // The window must be open before Ben pays, or the test would not show that an open window closes
  // by itself.
  Seconds(1);
  ben.Send<Qm::CS_PacketItemShopSendReq>([&](auto& request) {
    request.targetsn = ada.usersn;
    request.shopbatch = roses;
    request.wishid = 6;
  });
  Until("its end", [&] { return !Sees("WishListWindow"); });
  EXPECT_EQ(Text("TopUI/Tips/Tip(Clone)"), "Your friend has this already.");
}

TEST_F(Shopping, AWithdrawnWishClosesItsWindow) {
  const std::string list = "WishPoolWindow/Container/Mask/Wish/Box/WishPool/DragablePanel/Grid/";
  Guest ada(server, "Ada");
  Open("WishPoolWindow");
  WaitFor(list + "5/BtnLook");
  ada.Send<Qm::CS_PacketItemWishReq>([&](auto& request) {
    request.shopbatch = std::make_shared<Qm::ShopBatch>();
    request.shopbatch->shopid = {250011};
    request.shopbatch->buycnt = {1};
  });
  Tap(list + "6/BtnLook");
  WaitFor("WishListWindow/Mask/Pay");
  Seconds(1);
  // Ada takes back her own wish, 6, while the player looks at it. Unlike a granted wish, this must
  // give the tip that it is gone.
  ada.Send<Qm::CS_PacketItemWishDelReq>([](auto& request) { request.id = 6; });
  Until("its end", [&] { return !Sees("WishListWindow"); });
  EXPECT_EQ(Text("TopUI/Tips/Tip(Clone)"), "This wish is gone.");
}

TEST_F(Shopping, AWishPaidOverASilentConnectionIsReportedOnce) {
  const std::string list = "WishPoolWindow/Container/Mask/Wish/Box/WishPool/DragablePanel/Grid/";
  Open("WishPoolWindow");
  WaitFor(list + "5/BtnLook");
  Seconds(1);
  // From here on the server still receives requests, but its answers do not reach the client.
  server.Do([&] { server.between = [](auto&, auto&) {}; });
  Tap(list + "5/BtnLook");
  Tap("WishListWindow/Mask/Pay");
  Seconds(5);
  Shot("paying");
  EXPECT_TRUE(Sees("WishListWindow/Late"));
  EXPECT_FALSE(Sees("/TopUI/Late/Busy") || Sees("WishListWindow/Busy/Late"));
  server.Do([&] { server.between = nullptr; });
  // The answers must flow again before the lines are cut, or the new connection would be as silent
  // as the old one.
  server.CutLines();
  Until("its end", [&] { return !Sees("WishListWindow"); });
  EXPECT_EQ(Text("TopUI/Tips/Tip(Clone)"), "You made a wish come true!");
  // The first request did arrive, so after reconnecting the client must learn of its success
  // instead of sending it again.
  EXPECT_EQ(server.Received<Qm::CS_PacketItemShopSendReq>().size(), 1);
}

// The condition adds the visible tip and then yields false through the comma operator, so the wait
// goes on until no tip is left. Call it while a tip is showing: with none on the screen it returns
// an empty set at once. A tip that stays for many frames is kept once, as the result is a set.
static std::set<std::string> CollectTips(Playing& game) {  // collects the tips until none is shown
  const std::string tip = "TopUI/Tips/Tip(Clone)";
  std::set<std::string> said;
  game.Until("silence", [&] { return !game.Sees(tip) || (said.insert(game.Text(tip)), false); });
  return said;
}

// Money received during the payment neither counts as a payment nor hides one.
TEST_F(Shopping, AWishIsPaidOnceDespiteADisconnect) {
  const std::string pay = "WishListWindow/Mask/Pay";
  Open("WishPoolWindow");
  Tap("WishPoolWindow/Container/Mask/Wish/Box/WishPool/DragablePanel/Grid/5/BtnLook");
  Seconds(1);
  const int gold = Me().Gold;
  // Pays over a silent line, and adds 5,000 gold before the client reconnects, so that the purse
  // alone cannot tell whether the payment went through.
  auto losesLine = [&] {
    server.Do([&] { server.between = [](auto&, auto&) {}; });
    Tap(pay);
    WaitFor("WishListWindow/Busy/Late", 3);
    server.Do([&] {
      server.between = nullptr;
      Server::Wallet::Give(server, usersn, Qm::MONEYTYPE::GCASH, 5'000);
    });
    server.CutLines();
  };
  server.Replace<Qm::CS_PacketItemShopSendReq>([](auto&, auto&) {});  // loses the request
  losesLine();
  Until("a second chance", [&] { return Reaches(pay); });
  EXPECT_EQ(Text("TopUI/Tips/Tip(Clone)"), "That did not work. Please try again.");
  // With the real handler back, the second attempt is carried out on the server and only its
  // answer is missing.
  server.Restore<Qm::CS_PacketItemShopSendReq>();
  losesLine();  // loses only the answer
  Until("its end", [&] { return !Sees("WishListWindow"); });
  EXPECT_EQ(CollectTips(*this), std::set<std::string>{"You made a wish come true!"});
  // Both calls of `losesLine` add 5,000. Without a payment the purse would hold gold + 10,000, so
  // anything less shows that the wish was charged.
  EXPECT_LT(Me().Gold, gold + 10'000);
}

TEST_F(Shopping, AWishDeletedAfterItsPaymentCountsAsGranted) {
  Open("WishPoolWindow");
  Tap("WishPoolWindow/Container/Mask/Wish/Box/WishPool/DragablePanel/Grid/5/BtnLook");
  Seconds(1);
  server.Do([&] { server.between = [](auto&, auto&) {}; });
  Tap("WishListWindow/Mask/Pay");
  WaitFor("WishListWindow/Busy/Late", 3);
  server.Do([&] {
    // The payment has been carried out by now and only its answer was held back. With the wish
    // gone from the pool, the client cannot look up its state there, and must still report
    // success.
    server.store.Get<Kept::WishPool>(1).wishes.clear();
    server.between = nullptr;
  });
  server.CutLines();
  Until("its end", [&] { return !Sees("WishListWindow"); });
  EXPECT_EQ(CollectTips(*this), std::set<std::string>{"You made a wish come true!"});
}

TEST_F(Shopping, AWishDeletedBeforeItsPaymentIsReportedAsGone) {
  // Wish 4 is refused in a plain answer. For wish 5 the request itself is lost, so the client
  // learns only after reconnecting that the wish no longer exists. Both ways must end in the same
  // tip.
  for (const char* wish : {"4", "5"}) {
    Open("WishPoolWindow");
    Tap(Format("WishPoolWindow/Container/Mask/Wish/Box/WishPool/DragablePanel/Grid/{0}/BtnLook", wish));
    Seconds(1);
    const auto pay = [&] { Tap("WishListWindow/Mask/Pay"); };
    server.Do([&] {
      std::erase_if(server.store.Get<Kept::WishPool>(1).wishes,
                    [&](auto& one) { return std::to_string(one->id) == wish; });
    });
    // `wish` is a `const char*`, so without the `std::string` this would compare addresses instead
    // of text.
    wish == std::string("4") ? pay() : LoseRequest<Qm::CS_PacketItemShopSendReq>(*this, pay);
    Until("its end", [&] { return !Sees("WishListWindow"); });
    EXPECT_EQ(CollectTips(*this), std::set<std::string>{"This wish is gone."});
  }
}

TEST_F(Shopping, AWishIsMadeOnceOverASilentConnection) {
  const std::string send = "GoToWishWindow/Board/Send";
  auto asked = [&] { return server.Received<Qm::CS_PacketItemWishReq>().size(); };
  Lua("Qm.UIManager.OpenWindow('GoToWishWindow', { { [250011] = { [1] = '' } } })");
  LoseRequest<Qm::CS_PacketItemWishReq>(*this, [&] { Tap(send); });
  WaitForTip(*this, "That did not work. Please try again.");
  LoseAnswer<Qm::CS_PacketItemWishReq>(*this, [&] {
    Tap(send);
    for (bool away : {true, false}) World::Pause(away);
    // Taps the place of the button while the answer is still missing, as an impatient player would
    // after returning to the game. This must not send another request.
    Tap(PointOf(WaitFor(send)));
    Seconds(1);
  });
  WaitFor("WishTipBox");
  Until("its end", [&] { return !Sees(send); });
  // One request was lost and one lost its answer. The third tap adds none, or this would be 3.
  EXPECT_EQ(asked(), 2);
}

TEST_F(Shopping, AWishCanBeSpokenIntoTheMicrophone) {
  constexpr int kRate = 44100;
  // One second of sound: 44,100 samples on one channel at 44,100 per second, all of the value 0.1,
  // so that the recorder has something other than silence to record.
  auto hum = AudioClip::Create("hum", kRate, 1, kRate);
  hum->Write(0, std::vector(kRate, 0.1f));
  Microphone::StandIn(hum);
  auto open = [&] { Lua("Qm.UIManager.OpenWindow('GoToWishWindow', { { [250011] = { [1] = '' } } })"); };
  open();
  // Found once and used again after the window is reopened, as the button then stands in the same
  // place.
  const Vector2 button = PointOf(WaitFor("GoToWishWindow/Board/Speak"));
  // The recording lasts as long as the finger stays down, and its end must put the recorded voice
  // in place of the words.
  auto speak = [&] {
    Touch(TouchPhase::Began, button);
    Seconds(2);
    Touch(TouchPhase::Ended, button);
    WaitFor("GoToWishWindow/Board/Spoken/Voice");
  };
  Seconds(1);
  speak();
  Until("the recorder's end", [&] { return !Sees("ChatRecordWindow"); });
  Shot("spoken");
  Tap("GoToWishWindow/Board/Spoken/Forget");
  // Forgetting the recording must bring back the field for words, from where the player can speak
  // anew.
  WaitFor("GoToWishWindow/Board/Words");
  speak();
  Tap("GoToWishWindow/Board/Send");
  Tap("WishTipBox/Mask/Background/Cancel");
  Tap("WishPoolWindow/Container/Mask/Wish/Box/Toggles/MyWish");
  WaitFor("WishPoolWindow/Container/Mask/Wish/Box/WishPool/DragablePanel/Grid/1/singlesound");
  Seconds(0.5);
  Shot("spoken_wish");

  open();  // this time, the window closes while Juno speaks
  Seconds(1);
  Touch(TouchPhase::Began, button);
  WaitFor("ChatRecordWindow");
  Seconds(2);
  Qm::UIManager::CloseWindow("GoToWishWindow");
  Until("the recorder's end", [&] { return !Sees("ChatRecordWindow"); });
  // The finger is lifted only after the window and its button have gone, which must do no harm.
  Touch(TouchPhase::Ended, button);
  Seconds(1);
  // Takes the hum away again, as it would otherwise remain the microphone after this test.
  Microphone::StandIn(nullptr);
}
