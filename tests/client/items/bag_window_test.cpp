/*
 * Plays the bag from its window in a running client: wearing, saving, selling, using and combining
 * items, buying room and losing rented clothes. Tests give items directly on the server, wait
 * until the client knows them and then tap. They compare what the window shows with the client's
 * own data. Many of them are about timing, such as a second tap, a list that moves under the
 * finger or an answer that is late or lost, so the order of their steps matters.
 */
#include "client/model/items/bag_data_manager.hpp"
#include "client/model/shop/shop_data_manager.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/world/avatar/role.hpp"
#include "engine/widgets/toggle.hpp"
#include "tests/client/dead_line.hpp"
#include "tests/client/held_server_messages.hpp"
#include "tests/client/rooms/in_room.hpp"
#include "tools/journey/double_tap.hpp"

TEST_F(Playing, ARideIsTakenOutOfTheBag) {
  Tap("CommunityWindow/BottomRight/BagWindow");
  Tap("BagWindow/Right/Page/Rides");
  Tap("BagWindow/Right/Page/Things/View/Grid/Choice1");
  Until("the ride", [] { return RoleManager::Instance().Self()->MountID() != 0; });
  Shot("ride");

  // The script counts calls of Answer on the window class, so it counts for each window that
  // listens. The bag is closed and opened again before the request, and a closed window that still
  // listened would make the count 2.
  Lua("answers = 0 function BagWindow:Answer() answers = answers + 1 end");
  Tap("BagWindow/TopLeft/Back");
  Tap("CommunityWindow/BottomRight/BagWindow");
  Lua("AskServer('CS_PacketItemEquipReq', { itemcode = 1 })");
  Until("the answer", [] { return Lua("return answers").To<int>() > 0; });
  EXPECT_EQ(Lua("return answers").To<int>(), 1) << "the first window listens no more";
}

TEST_F(Playing, AScriptExtendsAWindowThatAnotherScriptHasMade) {
  // Each replacement calls the function it replaces and then notes its name after one wait.
  // OnClose is included although the window has none, and two rounds show that each step runs once
  // for every opening.
  Lua(R"(told = ''
      for _, step in ipairs { 'OnInit', 'OnOpen', 'OnClose' } do  -- it has no OnClose of its own
        BagWindow[step] = function(self, ...)
          body(BagWindow, step)(self, ...)
          Game.Instance:StartRoutine(function() wait() told = told .. step .. ' ' end)
        end
      end)");
  for (int i = 0; i < 2; ++i) {
    Tap("CommunityWindow/BottomRight/BagWindow");
    Tap("BagWindow/TopLeft/Back");
  }
  Until("the last step",
        [] { return Lua("return told").Text() == "OnInit OnOpen OnClose OnInit OnOpen OnClose "; });
}

TEST_F(Playing, ADoubleTapDoesNotTakeClothesOffAgain) {
  auto wears = [] { return RoleManager::Instance().SelfData()->Avatar[0] != 0; };
  Tap("CommunityWindow/BottomRight/BagWindow");
  Tap("BagWindow/Right/Page/Things/View/Grid/Choice1");
  Until("the dress", wears);
  // The button keeps its place but changes its meaning once the dress is on: the second tap of a
  // pair would take it off again. TapBlindly touches the point whatever lies there, as a quick
  // finger does.
  const Vector2 act = PointOf(World::Find("BagWindow/Right/Act"));
  TapBlindly(*this, act);  // taps again where "Wear" was
  Seconds(1);
  EXPECT_TRUE(wears());
  Shot("worn");
  // The first round takes the dress off, the second puts it on. Each is followed by a second tap,
  // which must change nothing.
  for (const bool isWorn : {false, true}) {  // a double tap changes the dress once
    Tap("BagWindow/Right/Act");
    Until("the change", [&] { return wears() == isWorn; });
    TapBlindly(*this, act);
    Seconds(1);
    EXPECT_EQ(wears(), isWorn);
  }
}

TEST_F(Playing, ATapPutsOnNoDressThatJustMovedThere) {
  constexpr int kTeal = 20000, kBlue = 20005, kWine = 20007, kSand = 20009;  // dresses of different colours
  auto give = [&](int code) {
    server.Do([&] { Server::Bag::Give(server, usersn, code, Server::Bag::kForEver); });
    Until("the dress", [&] { return BagDataManager::Instance().CheckHasItem(code); });
  };
  // The clothes are copied when this is created, before any dress arrives, so both checks compare
  // with the same start.
  auto expectNothingNew = [this, before = RoleManager::Instance().SelfData()->Avatar] {
    Seconds(1);
    EXPECT_EQ(RoleManager::Instance().SelfData()->Avatar, before);
  };
  // The wine and sand dresses come first. Blue, 20005, sorts before both of them and moves them
  // one place on, and teal, 20000, does the same to all three.
  give(kWine), give(kSand);
  Tap("CommunityWindow/BottomRight/BagWindow");
  Seconds(1);
  const Vector2 place = PointOf(WaitFor("BagWindow/Right/Page/Things/View/Grid/Choice3"));
  // The finger goes down on one dress and comes up on another, because blue arrives in between.
  // Neither may be put on.
  Touch(TouchPhase::Began, place);
  give(kBlue);  // the list is sorted by code, so later dresses move
  Touch(TouchPhase::Ended, place);
  expectNothingNew();
  give(kTeal);
  // The second case: the list has moved before the finger goes down, but only two frames ago, too
  // short for the player to notice.
  Frames(2);
  TapBlindly(*this, place);
  expectNothingNew();
}

TEST_F(Playing, ChestsInTheBagOpenAndFragmentsAreCombined) {
  const std::string page = "BagWindow/Right/Page/", cell = page + "Things/View/Grid/Choice";
  // The cells follow the order of the codes: skin 22004 is in the first, 25007 in the second,
  // fragment 27001 in the third and chest 27103 in the fourth. The taps below rely on this, so a
  // new item with a low code would shift them.
  server.Do([&] {
    for (auto [code, count] : {std::pair(22004, 1),
                               {25007, 2},
                               {27001, 12},
                               {27103, 2},
                               {100000, 3},
                               {100001, 5},
                               {100003, 1},
                               {100046, 46},
                               {100064, 1}})
      Server::Bag::Give(server, usersn, code, count);
  });
  Tap("CommunityWindow/BottomRight/BagWindow");
  Until("the news", [&] { return Sees(page + "Others/Dot"); });
  Shot("bag_clothes");
  Tap(page + "Others");
  Shot("bag_things");
  Tap(cell + "3");
  Shot("fragment");
  Tap("FragmentItemTipWindow/Mask/Board/btn_make");
  Tap("FragmentSynthesisWindow/Mask/Board/RewardItem/Background/frame");
  Tap("ItemTipCenter/Tip/Sprite/BtnOk");
  Shot("whole");
  EXPECT_EQ(
      Lua("return Qm.UIManager.GetWindow('FragmentSynthesisWindow').frame:SpriteName()").To<std::string>(),
      "pic_itemse_blue")
      << "a press leaves the frame as it is";
  Tap("FragmentSynthesisWindow/Mask/Board/btn_ok");
  // Making one whole item takes ten of the twelve fragments and leaves 2.
  EXPECT_EQ(Text(cell + "3/Count"), "2");

  Tap(cell + "4");
  Shot("item_tip");
  Tap("ItemTipCenter/Tip/Sprite/BtnUse");
  Until("what was inside", [&] { return Reaches("CommonRewardWindow/Board/Ok"); });
  Shot("chest");
  Tap("CommonRewardWindow/Board/Ok");
  Tap(cell + "1");
  Tap("ItemTipCenter/Tip/Sprite/BtnUse");
  Until("the new skin", [] { return RoleManager::Instance().SelfData()->DefaultColor() == 22004; });
  Tap(page + "Kind6");
  Shot("bag_empty");
  EXPECT_TRUE(Sees(page + "Empty"));
}

TEST_F(Playing, ALookCanBeSavedTakenOffAndWornAgain) {
  const std::string look = "LooksWindow/Board/Look2/";
  // The data is shared with the client, so me->Avatar changes as clothes do, while asSheBegan and
  // before are copies to compare with.
  auto me = RoleManager::Instance().SelfData();
  const auto asSheBegan = me->Avatar;
  Tap("CommunityWindow/BottomRight/BagWindow");
  for (auto* kind : {"Kind3", "Kind4", "Kind5"}) {
    const auto last = me->Avatar;
    Tap(std::string("BagWindow/Right/Page/") + kind);
    Tap("BagWindow/Right/Page/Things/View/Grid/Choice1");
    // The next piece is chosen only after the last one is on, so before holds all three.
    Until("it on her", [&] { return me->Avatar != last; });
  }
  const auto before = me->Avatar;
  Tap("BagWindow/Right/Looks");
  Tap(look + "Free/Keep");
  Seconds(0.5);
  Shot("looks");
  Tap("LooksWindow/Board/Close");
  Seconds(0.5);
  Tap("BagWindow/Left/Turn");
  // The same button works both ways: it takes everything off, puts the same clothes on again and
  // takes them off once more.
  Tap("BagWindow/Right/Undress");
  Until("nothing worn", [&] { return me->Avatar == asSheBegan; });
  Seconds(0.5);
  Shot("undressed");
  Tap("BagWindow/Right/Undress");
  Until("all of it", [&] { return me->Avatar == before; });
  Seconds(0.5);
  Tap("BagWindow/Right/Undress");
  Until("nothing again", [&] { return me->Avatar == asSheBegan; });
  Tap("BagWindow/Right/Looks");
  // With nothing put on, there is no look to keep, so this gives only a tip. The look saved
  // earlier must still bring back all the clothes.
  Tap("LooksWindow/Board/Look3/Free/Keep");
  EXPECT_EQ(Text("TopUI/Tips/Tip(Clone)"), "Put on something from your bag first.");
  Tap(look + "Kept/Wear");
  Until("the look", [&] { return me->Avatar == before; });
}

TEST_F(Playing, AFullBagCanBeEnlargedForGold) {
  const int limit = BagDataManager::Instance().BagLimit;
  server.Do([&] {
    // Goes up through the codes until the bag holds as many items as it can. Codes that the
    // catalogue does not know or that she already has are skipped, so each gift takes a new place.
    for (int code = 20100; std::ssize(Server::Bag::Items(server, usersn)) < limit; ++code)
      if (server.catalogue.Item(code) && !Server::Bag::Find(server, usersn, code))
        Server::Bag::Give(server, usersn, code, 1);
  });
  Until("a full bag", [&] { return BagDataManager::Instance().Size() == limit; });
  ShopDataManager::Buy(250011, 1);  // refused: the bag has no free slot
  WaitFor("MessageBoxWindow/Mask/Background/OK");
  Seconds(0.5);
  Shot("no_room");
  Tap("MessageBoxWindow/Mask/Background/OK");
  Until("a pocket", [&] { return BagDataManager::Instance().BagLimit == limit + 20; });
  // The first 20 places cost all her gold, which is why the next purchase has to lead to the
  // exchange.
  EXPECT_EQ(RoleManager::Instance().SelfData()->Gold, 0);
  Tap("CommunityWindow/BottomRight/BagWindow");
  // The refused item did not get in, so the bag still holds as many things as before, but with 20
  // places more: with a limit of 50, the label would read "50 / 70".
  EXPECT_EQ(Text("BagWindow/Left/Room/Label"), Format("{0} / {1}", limit, limit + 20));
  Tap("BagWindow/Left/Room");
  Tap("MessageBoxWindow/Mask/Background/OK");  // Juno agrees to buy room, but has no gold
  Tap("MoneyExchangeWindow/Option1");
  Seconds(0.5);
  Shot("exchange");
  Tap("MoneyExchangeWindow/ButtonExchange");
  Tap("MessageBoxWindow/Mask/Background/OK");  // the question about more room returns, now that Juno has gold
  Until("another pocket", [&] { return BagDataManager::Instance().BagLimit == limit + 40; });
  // The values are changed on the server alone, so they must be sent before the client can offer
  // to exchange them.
  server.Do([&] {
    Server::Players::Base(server, usersn).gcash = 1000;
    Server::Players::SendPlayerValues(server, usersn);
  });
  Tap("BagWindow/Left/Room");
  Tap("MessageBoxWindow/Mask/Background/OK");
  Tap("MoneyExchangeWindow/Today");
  Tap("MessageBoxWindow/Mask/Background/OK");
  Until("a third pocket", [&] { return BagDataManager::Instance().BagLimit == limit + 60; });
}

TEST_F(Playing, BagSpaceIsPaidOnceDespiteLatencyAndADisconnect) {
  const std::string room = "BagWindow/Left/Room", yes = "MessageBoxWindow/Mask/Background/OK";
  server.Do([&] { Server::Wallet::Give(server, usersn, Qm::MONEYTYPE::GCASH, 50'000); });
  Tap("CommunityWindow/BottomRight/BagWindow");
  auto buy = [&] {
    Tap(room);
    Tap(yes);
  };
  // Two different losses: here the server does not get the request, so the player is told to try
  // again. In the second case, the server has the request and only its answer is lost, so trying
  // again could pay twice.
  LoseRequest<Qm::CS_PacketItemBuyBagReq>(*this, buy);
  WaitForTip(*this, "That did not work. Please try again.");
  LoseAnswer<Qm::CS_PacketItemBuyBagReq>(*this, [&] {
    buy();
    Lua("BagRoom.Ask()");  // asks again: on a slow connection, the button is still there
    Tap(yes);
    WaitForTip(*this, "One moment");
  });
  WaitForTip(*this, "Your bag holds 20 more kinds of items now.");
  // Juno says yes three times, but the server gets two requests: the yes during the wait is
  // answered with "One moment" instead.
  EXPECT_EQ(server.Received<Qm::CS_PacketItemBuyBagReq>().size(), 2);
}

TEST_F(Playing, ANameCardChangesThePlayersName) {
  Tap("CommunityWindow/BottomRight/BagWindow");
  Lua("Qm.UIManager.OpenWindow('PersonalWindow', { RoleManager.Instance:SelfData() })");
  Tap("PersonalWindow/Mask/Page/Details/Rename");
  // Without a card, the button offers to sell her one. Once the card is in the bag, the same
  // button leads to the window for the new name.
  Tap("ItemPurchaseMessageBox/Board/OK");
  Until("the card", [] { return BagDataManager::Instance().CheckHasItem(100030); });
  Seconds(1);
  Tap("PersonalWindow/Mask/Page/Details/Rename");
  // The field already holds her present name, so typing " May" makes it "Juno May".
  Type("ModifyNameWindow/Mask/Board/input_name", " May");
  Shot("rename");
  Tap("ModifyNameWindow/Mask/Board/Buttons/OK");
  Until("the name", [] { return RoleManager::Instance().SelfData()->Name == "Juno May"; });
  Seconds(1);
  Shot("renamed");
  EXPECT_EQ(Text("SocialSystemMenu/Card/Plate/Line/Name"), "Juno May");
}

TEST_F(Playing, SoldClothesComeOffAndBringThePromisedPrice) {
  auto me = RoleManager::Instance().SelfData();
  const int gold = me->Gold;
  Tap("CommunityWindow/BottomRight/BagWindow");
  Tap("BagWindow/Right/Page/Things/View/Grid/Choice1");
  Until("the dress", [&] { return me->Avatar[0] != 0; });
  Tap("BagWindow/Right/Sell");
  Shot("sell");
  EXPECT_EQ(Text("MessageBoxWindow/Mask/Background/Board/Label"), "Sell your Green Sundress for 80 gold?");
  Tap("MessageBoxWindow/Mask/Background/OK");
  // Waits for both effects of the sale: the dress leaves her figure, and exactly the 80 gold named
  // in the question is added to what she had before.
  Until("the sale", [&] { return me->Avatar[0] == 0 && me->Gold == gold + 80; });
}

TEST_F(Playing, ASaleSellsNoMoreItemsThanItsQuestionNamed) {
  constexpr int kRose = 25001, kPresentWithRoses = 28321;
  server.Do([&] {
    Server::Bag::Give(server, usersn, kRose, 1);
    Server::Bag::Give(server, usersn, kPresentWithRoses, 1);
  });
  const std::string page = "BagWindow/Right/Page/", thing = page + "Things/View/Grid/Choice";
  Tap("CommunityWindow/BottomRight/BagWindow");
  Tap(page + "Others");
  WaitFor(thing + "2");
  {
    // Until the end of this block, the server handles what she does, but its news waits. It opens
    // the present, while the client still knows of one rose, and so the question is about one.
    const HeldServerMessages roses(*this);
    Tap(thing + "2");
    Tap("ItemTipCenter/Tip/Sprite/BtnUse");
    Tap(thing + "1");
    Tap("ItemTipCenter/Tip/Sprite/BtnOk");
    Tap("BagWindow/Right/Sell");
    WaitFor("MessageBoxWindow/Mask/Background/OK");
  }
  // The news has arrived by now, and she has four roses: her own and three from the present. The
  // yes is still for one, so 3 are left; selling all would leave none.
  Tap("MessageBoxWindow/Mask/Background/OK");
  Seconds(2);
  EXPECT_EQ(BagDataManager::Instance().GetItemNum(kRose), 3);
}

TEST_F(Playing, ReturningToAnotherBagTabKeepsTheDotsOfNewItems) {
  constexpr double kSlowPhone = 0.3;  // seconds per frame
  const std::string page = "BagWindow/Right/Page/";
  Open("BagWindow");
  Tap(page + "Others");
  Open("ShopWindow");
  // The dress arrives while the shop covers the bag, which was left on another tab.
  server.Do([&] { Server::Bag::Give(server, usersn, 20001, 1); });
  Seconds(1);
  Qm::UIManager::ReturnOpenWindow();
  // Five frames of 0.3 seconds, as on a slow phone, spread the return over few steps. The bag must
  // come back on the tab she left, and Clothes must keep its dot, as she has not looked there.
  Frames(5, kSlowPhone);
  EXPECT_TRUE(WaitFor(page + "Others")->Need<Toggle>()->Value());
  EXPECT_TRUE(Sees(page + "Clothes/Dot"));
}

TEST_F(Playing, ARentedDressComesOffWhenItExpires) {
  constexpr int kDress = 20001;
  auto wears = [] { return RoleManager::Instance().SelfData()->Avatar[0] == kDress; };
  server.Do([&] {
    Server::Bag::Give(server, usersn, kDress, 1);
    Server::Bag::Find(server, usersn, kDress)->expireddate = Server::Now() + 8;
  });
  Tap("CommunityWindow/BottomRight/BagWindow");
  Until("the dress", [&] { return Sees("BagWindow/Right/Page/Clothes/Dot"); });
  Tap("BagWindow/Right/Page/Things/View/Grid/Choice1");
  Until("it is worn", wears);
  Shot("lent");
  // Less than a minute is left, but the label rounds up, so eight seconds read as one minute
  // rather than none.
  EXPECT_EQ(Text("BagWindow/Figure/Lasts"), "1 min left");
  Until("it has gone", [&] { return !wears(); });
}

TEST_F(Playing, EachListOfTheBagHoldsItsOwnKind) {
  // Puts one item of each kind into the bag and asks each list for its items by a name built from
  // its key, so Hair calls GetHairItems. A list must hold just its own item, or its key is put
  // before the counts in the result. The counts follow without spaces: using one of two gifts
  // leaves the leading 1, and the unused fragments give the 2 at the end.
  EXPECT_EQ(Lua(R"(
    local bag, code, infos, faults = BagDataManager.Instance, Wardrobe.CodeOf, {}, {}
    local lists = { Hair = code 'bob', Coat = code 'tank', Pant = code 'jeans', Shoes = code 'boots', Face = code 'visor',
      Body = code 'cap', Ring = code 'ring', Wing = code 'cape', SkinColor = 22002, Gift = 25001, RoomPresent = 25001,
      Wawa = 26001, Package = 27101, Interative = 23503, Mount = 23001, Baozuo = 23101, AllFragment = 27001, Cutoff = 100009 }
    for _, item in pairs(lists) do infos[#infos + 1] = Qm.PacketItemInfo { itemcode = item, itemcnt = 2, expireddate = 9 } end
    bag:ResetBag(infos)
    for kind, item in pairs(lists) do
      local found = bag['Get' .. kind .. 'Items'](bag)
      if #found ~= 1 or found[1].ID ~= item then faults[#faults + 1] = kind end
    end
    bag:UseItem(25001, 1)
    bag:UseItem(27101, 2)
    return table.concat(faults, ' ') .. bag:CountItem(25001) .. bag:CountItem(27101) .. bag:GetItemNum(23001) ..
      #bag:GetAllDressItems() .. bag:GetFragmentItemNum(27001))")
                .To<std::string>(),
            "10042");
}

TEST_F(InRoom, ClothesAreChangedInARoom) {
  Create({.password = "sesame"});
  Tap("DanceWaitingWindow/Container/BottomRight/Grid/Item");
  Tap("BagWindow/Right/Page/Things/View/Grid/Choice1");
  Seconds(1);
  Tap("BagWindow/TopLeft/Back");
  WaitForRoom();
  Seconds(1);
  Shot("room_dress");
  // Asks the figure in the room, not the saved clothes, since the change must show on the role
  // that was already standing there.
  EXPECT_EQ(Lua("return Room.CurrentRoom():GetMyRole().shown[RolePart.One] ~= nil").To<bool>(), true);
}
