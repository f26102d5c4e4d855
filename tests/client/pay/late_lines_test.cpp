// Tests purchases with seconds of latency or lost messages.
#include "client/items/presents/interact_window.hpp"
#include "client/model/guilds/guild_manager.hpp"
#include "client/model/items/bag_data_manager.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/pets/pet_manager.hpp"
#include "client/model/shop/shop_data_manager.hpp"
#include "client/protocol/messages/blessings.hpp"
#include "client/protocol/messages/chat_skins.hpp"
#include "client/protocol/messages/claw_machine.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "client/protocol/messages/matches.hpp"
#include "client/protocol/messages/pets.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "server/couples/couples.hpp"
#include "server/guilds/guilds.hpp"
#include "tests/client/dead_line.hpp"
#include "tests/client/rooms/in_room.hpp"

using namespace Qm;

namespace {

const std::string kYes = "MessageBoxWindow/Mask/Background/OK";

struct HighLatency : InRoom {
  // Waits until the client itself knows of the money, because server.Do changes only the server's
  // side.
  HighLatency() {
    server.Do([&] {
      for (auto money : {MONEYTYPE::GCASH, MONEYTYPE::MCASH})
        Server::Wallet::Give(server, usersn, money, 10'000);
    });
    Until("her money", [] { return RoleManager::Instance().SelfData()->Diamond >= 10'000; });
  }
  // Answers take 15 seconds, longer than all the tapping in ExpectOneRequest. Requests are not
  // delayed, so the server counts each one as it comes.
  void DelayAnswers() {
    server.Do([&] {
      server.between = [](Server::Session& session, const std::string& body) {
        session.After(15, [body](Server::Session& later) { later.SendBody(body); });
      };
    });
  }
  // Taps all reachable buttons repeatedly, and expects one request.
  template <class Request>
  void ExpectOneRequest(const std::vector<std::string>& buttons) {
    SCOPED_TRACE(buttons.front());
    WaitFor(buttons.front());
    Seconds(1);
    DelayAnswers();
    for (int i = 0; i < 5; ++i) {
      // Each round taps whatever can be reached at that moment, so it continues from wherever the
      // previous round left the windows.
      for (auto& button : buttons) {
        if (Reaches(button)) Tap(button);
        Seconds(0.5);
      }
      // Makes every round last 2.7 seconds, apart from the taps themselves: four buttons take 2.0
      // and leave 0.7. Five rounds take 13.5 seconds, so they end before the first answer at 15.
      // More than five buttons would make this pause negative.
      Seconds(2.7 - 0.5 * static_cast<double>(buttons.size()));
    }
    Seconds(20);
    // Counts all requests of this type since the test began, so this check must come before
    // ExpectPaymentReport for the same type.
    EXPECT_EQ(server.Received<Request>().size(), 1);
    server.Do([&] { server.between = nullptr; });
    Seconds(1);
  }
  // Expects a tip that the payment worked although its answer is lost.
  template <class Request>
  void ExpectPaymentReport(const std::vector<std::string>& buttons,
                           const std::string& words = "That went through after all.") {
    SCOPED_TRACE(buttons.front());
    // The taps happen inside LoseAnswer, so the purchase goes through on the server while the
    // client has to find out about it in another way.
    LoseAnswer<Request>(*this, [&] {
      for (auto& button : buttons) {
        if (Reaches(button)) Tap(button);
        Seconds(0.5);
      }
    });
    WaitForTip(*this, words);
    Seconds(1);
  }
};

}  // namespace

TEST_F(HighLatency, PurchasesInTownAreChargedOnce) {
  constexpr int kPup = 24011, kMilk = 920201;
  server.Do([&] {
    auto& guild = *Server::Guilds::Find(server, Server::Guilds::Found(server, usersn, "Roof Cats", "Meow"));
    guild.points = 1000;
    guild.level = 4;
    Server::Guilds::Tell(server, usersn, GUILD_UPDATE_TYPE::GUILD_UPDATE_ACP);
    Server::Bag::Give(server, usersn, kPup, 1);
    // The test taps food_0, whichever food that is, so she gets some of every kind, and enough for
    // several meals.
    for (auto& food : ItemDataManager::Instance().GetPetFoodItems())
      Server::Bag::Give(server, usersn, food->ID, 9);
  });
  Until("the guild and the pup",
        [] { return GuildManager::Instance().SelfGuildId && !PetManager::Instance().pets.empty(); });
  Open("WaWaJiWindow");
  const std::vector<std::string> token{"/TopUI/Riches/Riches/Token", kYes};
  ExpectOneRequest<CS_PacketClawToyTokenBuyReq>(token);
  ExpectPaymentReport<CS_PacketClawToyTokenBuyReq>(token);
  UIManager::ReturnOpenWindow();
  Open("GuildWindow");
  Tap("GuildWindow/Mask/Bottom/MyGuildActive/Right/buttons/btn_setting");
  const std::vector<std::string> room{"GuildSetWindow/Mask/Board/Modify/Information/btn_expand_guild", kYes};
  ExpectOneRequest<CS_PacketGuildEnlargeReq>(room);
  // The guild has now been enlarged twice, once by each check, and this purchase reports the new
  // size instead of the usual words.
  ExpectPaymentReport<CS_PacketGuildEnlargeReq>(room, "Your guild has room for 40 members now.");
  Tap("GuildSetWindow/Mask/Board/Left/Background/btn_close");
  UIManager::ReturnOpenWindow();
  Open("PetWindow");
  const std::vector<std::string> meal{"PetWindow/Mask/Board/Right/Feed/food_view/food_0/Background/frame",
                                      "ItemTip/Board/Use"};
  ExpectOneRequest<CS_PacketPetFeedReq>(meal);
  ExpectPaymentReport<CS_PacketPetFeedReq>(meal);
  Open("ItemBuyWindow", {ShopDataManager::Instance().GetItemByItemId(kMilk)});
  ExpectOneRequest<CS_PacketItemShopBuyReq>({"ItemBuyWindow/Mask/Board/Information/btn_buy"});
  // The window must close by itself once the late answer has come.
  EXPECT_FALSE(Sees("ItemBuyWindow"));
}

TEST_F(HighLatency, PurchasesInRoomsAreChargedOnce) {
  Guest ada{server, "Ada"};
  Create({.kind = ROOMKIND::ROOMKIND_SNS, .password = "sesame"});
  Join(ada, "sesame");
  const std::vector<std::string> match{"SocialRoomWindow/Container/BottomRight/Fireworks",
                                       "PopupMenuWindow/Container/BL/BG/Grid/btn_00"};
  ExpectOneRequest<CS_PacketFireReq>(match);
  ExpectPaymentReport<CS_PacketFireReq>(match);
  // The taps lead from the room through the list and the form to the guest who receives the
  // present. Only the last one can complete the request, so ada has to be in the room.
  const std::vector<std::string> present{"SocialRoomWindow/Container/BottomRight/Grid/Gift",
                                         "PresentWindow/Mask/Board/item_list/item_0",
                                         "PresentSendWindow/Mask/Board/Information/btn_send",
                                         "PresentChoosePlayerWindow/Mask/Board/player_list/Grid/player_0"};
  ExpectOneRequest<CS_PacketItemSendPresentReq>(present);
  for (int i = 0; i < 2; ++i)  // the button works again right after the reconnect
    ExpectPaymentReport<CS_PacketItemSendPresentReq>(present, "Your present is on its way.");
}

TEST_F(HighLatency, AHugIsChargedOnce) {
  Guest ada{server, "Ada"};
  Create({.password = "sesame"});
  Join(ada, "sesame");
  const std::vector<std::string> hug{"DanceWaitingWindow/Container/BottomRight/Grid/Interact",
                                     "InteractWindow/Mask/Board/item_list/item_3",
                                     "InteractSendWindow/Mask/Board/Information/btn_send",
                                     "PresentChoosePlayerWindow/Mask/Board/player_list/Grid/player_0"};
  ExpectOneRequest<CS_PacketRoomActionReq>(hug);
  ExpectPaymentReport<CS_PacketRoomActionReq>(hug);
}

// Each thing is owned once and used twice, the second time while the client's bag still shows it.
// The server must refuse the second use rather than sell a replacement.
TEST_F(HighLatency, UsingTheLastItemTwiceBuysNoReplacement) {
  // The delay has to be a compile-time constant because the lambda for server.between uses it
  // without capturing anything.
  constexpr int kMatch = 100071, kRibbon = 100017, kSecondsLate = 5;
  const std::string buttons = "SocialRoomWindow/Container/BottomRight/", board = "InteractWindow/Mask/Board/",
                    name = "ModifyNameWindow/Mask/Board/";
  Guest ada{server, "Ada"};
  server.Do([&] {
    Server::Guilds::Found(server, usersn, "Roof Cats", "Meow");
    Server::Guilds::Tell(server, usersn, GUILD_UPDATE_TYPE::GUILD_UPDATE_ACP);
  });
  Create({.kind = ROOMKIND::ROOMKIND_SNS, .password = "sesame"});
  Join(ada, "sesame");
  Tap(buttons + "Grid/Interact");
  WaitFor(board + "item_list/item_3");
  // Index 3 is the same entry as the button item_3 in hug, so the bag is given exactly the item
  // that gets used.
  const int embrace = UIManager::GetWindow<InteractWindow>()->shopItems.at(3)->ID;
  // The recipient is chosen once here, which is why hug can go straight from the item to the send
  // button.
  Tap(board + "Information/btn_choose");
  Tap("PresentChoosePlayerWindow/Mask/Board/player_list/Grid/player_0");
  Tap(board + "Background/btn_close");

  const auto light = [&] {
    Tap(buttons + "Fireworks");
    Tap("PopupMenuWindow/Container/BL/BG/Grid/btn_00");
  };
  const auto hug = [&] {
    Tap(buttons + "Grid/Interact");
    Tap(board + "item_list/item_3");
    Tap("InteractSendWindow/Mask/Board/Information/btn_send");
  };
  const auto rename = [&] {
    Lua("GuildName.Use()");
    Type(name + "input_name", "!");
    Tap(name + "Buttons/OK");
    Tap(kYes);
  };
  const auto fly = [&] {
    UIManager::OpenWindow("BannerWindow");
    Type("BannerWindow/Mask/Input", "Good night!");
    Tap("BannerWindow/Mask/Button/BtnSend");
  };
  // Adds up all four request types. Each round uses only one thing, so the difference over a round
  // is the number of times it was sent.
  const auto sent = [&] {
    return server.Received<CS_PacketFireReq>().size() + server.Received<CS_PacketRoomActionReq>().size() +
           server.Received<CS_PacketGuildModifyNameReq>().size() +
           server.Received<CS_PacketChatHengfuReq>().size();
  };
  // Reads the server's own figures, so a charge that the client has not heard of yet would show as
  // well.
  const auto money = [&] {
    std::pair<std::int64_t, std::int64_t> has;
    server.Do([&] {
      const auto& base = Server::Players::Base(server, usersn);
      has = {base.gcash, base.mcash};
    });
    return has;
  };
  const std::pair<int, std::function<void()>> all[] = {
      {kMatch, light}, {embrace, hug}, {kRibbon, fly}, {GuildManager::CHANGE_NAME_CARD_ID, rename}};
  for (auto& [thing, use] : all) {
    SCOPED_TRACE(thing);
    const auto has = [&, thing = thing] { return BagDataManager::Instance().GetItemNum(thing); };
    // The item must arrive before the delay is set below; otherwise the wait for it would be
    // slowed as well.
    server.Do([&, thing = thing] { Server::Bag::Give(server, usersn, thing, 1); });
    Until("her own", [&] { return has() == 1; });
    const auto before = money();
    const auto sentBefore = sent();
    server.Do([&] {
      server.between = [](auto& session, auto& body) {
        session.After(kSecondsLate, [body](auto& later) { later.SendBody(body); });
      };
    });
    use();
    // Waits 5 + 0.5 = 5.5 seconds, just past the delay of the first answer, so that the second use
    // is sent instead of being held back as a repeat.
    Seconds(kSecondsLate + 0.5);
    use();  // uses the item before Juno's bag is updated
    // 15 seconds are enough for the second answer and the updates after it, so the money and the
    // bag are compared in their final state.
    Seconds(3 * kSecondsLate);
    server.Do([&] { server.between = nullptr; });
    // Both uses must reach the server, which shows that the client did not simply swallow the
    // second. Unchanged money and an empty bag then prove that only the owned item was spent.
    EXPECT_EQ(sent(), sentBefore + 2);
    EXPECT_EQ(money(), before);
    EXPECT_EQ(has(), 0);
    // A refused second use can leave its form open, which would cover the buttons of the next
    // round. Both are closed whichever thing was used.
    for (auto* refused : {"InteractSendWindow", "BannerWindow"}) UIManager::CloseWindow(refused, true);
  }
}

TEST_F(HighLatency, ARedPacketIsChargedOnce) {
  const std::string kGuests = "WeddingWaitingWindow/Container/TopRight/PlayersContainer/";
  Guest ada{server, "Ada"}, ben{server, "Ben"};
  server.Do([&] {
    auto& couple =
        Server::Couples::Get(server, Server::Couples::Join(server, usersn, ada.usersn, "Next Dance"));
    // Puts the couple straight into its wedding, so the test need not play the steps that lead
    // there.
    couple.status = COUPLE_STATUS::COUPLE_STATUS_WEDDING;
  });
  Client::Send<CS_PacketRoomCreateReq>([](auto& request) {
    request.roomkind = ROOMKIND::ROOMKIND_WEDDING;
    request.passwd = "sesame";
  });
  // The window alone is not enough: her own role in the room must exist too before the test goes
  // on.
  Until("the garden", [&] { return Sees("WeddingWaitingWindow") && room().GetMyRole(); });
  Join(ben, "sesame");
  Tap("WeddingWaitingWindow/Container/TopRight/ButtonHongbao");
  ExpectOneRequest<CS_PacketHongbaoSendReq>(
      {"HongBaoListWindow/mask/ButtonOK", "HongBaoSendWindow/mask/ButtonOK"});
  UIManager::CloseWindow("HongBaoListWindow", true);
  Tap(kGuests + "TogglePangGuan");
  const std::vector<std::string> packet{kGuests + "BG/Scroll View/Grid/player_1_04/ButtonRedPackets",
                                        "SendRedPackets/Mask/ButtonOK"};
  ExpectOneRequest<CS_PacketCoupleHongBaoReq>(packet);
  ExpectPaymentReport<CS_PacketCoupleHongBaoReq>(packet);

  server.Do([&] { Server::Wallet::Give(server, ben.usersn, MONEYTYPE::MCASH, 500); });
  ben.Send<CS_PacketHongbaoSendReq>([](auto& request) { request.mcash = 50, request.cnt = 5; });
  Tap("WeddingWaitingWindow/Container/TopRight/ButtonHongbao");
  Seconds(1);
  // Set only after the list has been opened and filled, so that just the answers to the taps below
  // are late.
  DelayAnswers();
  for (Button* button : UIManager::GetWindow("HongBaoListWindow")->Root->AllInChildren<Button>())
    if (button->node->name == "ButtonGet" && button->IsActive()) Tap(PointOf(button->node));
  // Two packets are waiting, hers and Ben's. Both requests must be sent within 3 seconds, long
  // before the first answer at 15, so a pending request for one packet must not block another.
  Until("hers and Ben's", [&] { return server.Received<CS_PacketHongbaoGetReq>().size() == 2; }, 3);
}

TEST_F(HighLatency, ALostLetterCanBeResentAndAFoundedGuildClosesItsForm) {
  Guest ada{server, "Ada"};
  const std::string letter = "ConfessReCheckWindow/Mask/Background/OKOne",
                    form = "CreateGuildWindow/Mask/Board/";
  Open("ConfessReCheckWindow", {ada.usersn});
  LoseRequest<CS_PacketCoupleConfessionReq>(*this, [&] { Tap(letter); });
  // Works only if the button is free again after the lost request. That Ada then hears of a letter
  // shows that the second tap really sent one.
  Tap(letter);
  Until("her letter", [&] { return !ada.Heard<CS_PacketCoupleConfessionRes>().empty(); });
  Until("its end", [&] { return !Sees(letter); });

  Open("GuildWindow");
  Tap("GuildWindow/Mask/Bottom/AllGuildActive/Bottom/btn_create_guild");
  Type(form + "Information/input_guild_name", "Roof Cats");
  LoseAnswer<CS_PacketGuildCreateReq>(*this, [&] { Tap(form + "Bottom/btn_ensure"); });
  // The answer that would normally close the form never comes. The form has to close once the
  // client learns after reconnecting that she has a guild.
  Until("her guild", [&] { return !Sees(form) && GuildManager::Instance().SelfGuildId; });
}

TEST_F(HighLatency, ALateAnswerLeavesTheNextLoveLetterOpen) {
  Guest ada{server, "Ada"}, ben{server, "Ben"};
  const std::string letter = "ConfessReCheckWindow/Mask/Background/";
  Open("ConfessReCheckWindow", {ada.usersn});
  // The letter to Ada is pending when its form is closed and the same window is opened for Ben.
  // Its outcome must still be reported, but must not close the form that now belongs to another
  // letter.
  LoseAnswer<CS_PacketCoupleConfessionReq>(*this, [&] {
    Tap(letter + "OKOne");
    Tap(letter + "ButtonClose");
    Open("ConfessReCheckWindow", {ben.usersn});
  });
  WaitForTip(*this, "Your letter is on its way.");
  EXPECT_TRUE(Sees(letter));
}

TEST_F(HighLatency, SalesAndRenamingsAreReportedAfterReconnecting) {
  constexpr int kHoodie = 20400, kNameCard = 100030;
  const std::string things = "BagWindow/Right/Page/", name = "ModifyNameWindow/Mask/Board/";
  server.Do([&] {
    Server::Bag::Give(server, usersn, kHoodie, Server::Bag::kForEver);
    Server::Bag::Give(server, usersn, kNameCard, 1);
  });
  // Gives both items time to reach the client before the bag is opened.
  Seconds(1);
  Open("BagWindow");
  Tap(things + "Kind3");
  Tap(things + "Things/View/Grid/Choice1");
  ExpectPaymentReport<CS_PacketItemSellReq>({"BagWindow/Right/Sell", kYes});

  auto rename = [&](const std::string& to) {
    Lua("NameCard.Use()");
    Type(name + "input_name", to);
    Tap(name + "Buttons/OK");
  };
  LoseRequest<CS_PacketChangeNickReq>(*this, [&] { rename(" June"); });
  WaitForTip(*this, "That did not work. Please try again.");
  // The form keeps its text after the failure, so typing only an s turns "Juno June" into "Juno
  // Junes". The greeting checks that nothing was lost or typed twice.
  rename("s");
  const std::string tip = "TopUI/Tips/Tip(Clone)";
  // The tip about the failure may still be showing, so this waits for one that begins with the
  // greeting before comparing the whole text.
  Until("a greeting", [&] { return Sees(tip) && Text(tip).starts_with("Hello"); });
  EXPECT_EQ(Text(tip), "Hello, Juno Junes!");
}

TEST_F(HighLatency, ChangingClothesMeanwhileOpensOnlyOneChest) {
  const std::string page = "BagWindow/Right/Page/", first = page + "Things/View/Grid/Choice1";
  server.Do([&] { Server::Bag::Give(server, usersn, 27101, 4); });
  Open("BagWindow");
  DelayAnswers();
  // Each round uses a chest and then changes clothes, which takes 5 * 0.5 + 2 = 4.5 seconds. Both
  // rounds end after about 9, before the first answer at 15, so the second chest is tried while
  // the first is pending.
  for (int i = 0; i < 2; ++i) {
    for (auto& button :
         {page + "Others", first, std::string("ItemTipCenter/Tip/Sprite/BtnUse"), page + "Clothes", first}) {
      Tap(button);
      Seconds(0.5);
    }
    Seconds(2);
  }
  // She owns four chests, so a single request cannot be due to a lack of them. Clothes are not
  // held up by the pending chest, as their requests must have arrived.
  EXPECT_EQ(server.Received<CS_PacketItemUseReq>().size(), 1);
  EXPECT_FALSE(server.Received<CS_PacketItemEquipReq>().empty());

  // The delay is lifted before the lines are cut, so that the exchange after reconnecting is
  // prompt and the tip can appear in time.
  server.Do([&] { server.between = nullptr; });
  server.CutLines();
  WaitForTip(*this, "Whatever you have won is in your bag.");
}

TEST_F(HighLatency, TheOutcomeOfAPresentIsReportedAfterReconnecting) {
  const std::string send = "PresentSendWindow/Mask/Board/Information/btn_send";
  Guest ada{server, "Ada"};
  UIManager::OpenWindow("PresentWindow", {ada.usersn, std::string("Ada")});
  Seconds(0.5);
  Tap("PresentWindow/Mask/Board/item_list/item_0");
  LoseRequest<CS_PacketItemSendPresentReq>(*this, [&] { Tap(send); });
  WaitForTip(*this, "That did not work. Please try again.");
  // Taps the same form again, so the failure before must have left it open and its button usable.
  // This time the present is sent and only the answer is lost, so the form must close.
  LoseAnswer<CS_PacketItemSendPresentReq>(*this, [&] { Tap(send); });
  WaitForTip(*this, "Your present is on its way.");
  Until("the form's end", [&] { return !Sees(send); });
}

TEST_F(HighLatency, SigningOutForgetsAPendingPurchase) {
  auto buy = [&] {
    for (auto& button : {std::string("/TopUI/Riches/Riches/Token"), kYes}) Tap(button);
  };
  Open("WaWaJiWindow");
  LoseAnswer<CS_PacketClawToyTokenBuyReq>(*this, buy);
  // Signs out while the purchase is still unresolved, so its outcome has not been reported when
  // the session ends.
  SignOutWhileOffline(*this);
  Tap("LoginWindow/Welcome/Continue");
  WaitFor("CommunityWindow", 30);
  Seconds(1);
  Open("WaWaJiWindow");
  buy();
  // If the pending purchase were remembered after signing in again, the new taps would be taken
  // for a repeat and the count would stay at 1.
  Until("the second", [&] { return server.Received<CS_PacketClawToyTokenBuyReq>().size() == 2; }, 3);
}
