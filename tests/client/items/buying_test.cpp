/*
 * Plays through buying from the client's side: the shop's data and sort order first, then the
 * windows that sell, charge, show rewards or use props. Lua(...) runs script in the same client
 * whose C++ singletons are read afterwards, so several tests plant a global counter or callback
 * there and read it later. Taps drive the windows, Until waits for a result to show up in the
 * client, and server.Do changes the server's side, such as money, bags or the hook on outgoing
 * messages. Expected sums build on the money Juno starts with.
 */
#include "client/core/prefab_manager.hpp"
#include "client/items/item_pet_info.hpp"
#include "client/model/items/bag_data_manager.hpp"
#include "client/model/shop/shop_data_manager.hpp"
#include "client/protocol/messages/shop.hpp"
#include "tests/client/couples/in_love.hpp"
#include "tests/client/rooms/in_room.hpp"

namespace {

// Reads the client's bag, not the server's store, so waiting on this count also waits for the
// server's news to arrive.
int CountOwned(int code) { return BagDataManager::Instance().GetItemNum(code); }

// The script returns the codes of faulty goods joined by spaces, so a failure names the culprits
// and an empty string means success. Goods marked unlisted or with their own shop need no page.
// The pictures table remembers files already found, since several items may share an Avatar.
TEST_F(Playing, EveryItemForSaleHasATextAPictureAndAShopPage) {
  EXPECT_EQ(Lua(R"(
    local faults, paged, pictures = {}, {}, {}
    for class = 0, ShopClassification.SC_Num - 1 do
      for _, entry in ipairs(ShopDataManager.Instance:GetClassifications(1, Gender.Boy, class, true, 0, 2, 0, '')) do
        paged[entry.ID] = true
      end
    end
    for code, terms in pairs(Goods.terms) do
      local item = ItemDataManager.Instance:GetItem(code)
      pictures[item.Avatar] = pictures[item.Avatar] or Common.ResourceLoader.Exists('UI/LD/ShopPreview/' .. item.Avatar .. '.png')
      if item.Name == '' or item.Tip == '' or item.Quality < 1 or item.Quality > 4 or not pictures[item.Avatar] or
          not (paged[code] or terms.unlisted or terms.shop) then faults[#faults + 1] = code end
    end
    return table.concat(faults, ' '))")
                .To<std::string>(),
            "");
}

// Reading -1 as "goes first", a larger Order wins whatever the tag: (1, New) against (2, Common)
// gives 1. Tags count only between equal orders, and NewUser ties with Common there.
TEST_F(Playing, ShopEntriesAreOrderedByWeightAndThenByTag) {
  auto entry = [](int order, SaleStatus tag) {
    auto made = std::make_shared<ShopItem>();
    made->Order = order;
    made->Status = tag;
    return made;
  };
  using enum SaleStatus;
  auto& shop = ShopDataManager::Instance();
  EXPECT_EQ(shop.Comepare(entry(1, New), entry(1, Hot)), -1);
  EXPECT_EQ(shop.Comepare(entry(1, New), entry(2, Common)), 1);
  EXPECT_EQ(shop.Comepare(entry(1, NewUser), entry(1, Common)), 0);
  EXPECT_EQ(shop.ComepareNosale(entry(5, New), entry(7, Common)), 1);
  // Looking up an unknown ID gives an object with ID 0 rather than null, so the result can be
  // dereferenced.
  EXPECT_EQ(shop.GetItem(12345)->ID, 0);
  EXPECT_TRUE(shop.GetItemShops(12345).empty());
}

// Compares each pair in both directions and each offer with itself, 49 comparisons in all. The
// expected value is the sign of left minus right, for example -1 for positions 0 and 3.
TEST_F(Playing, RunningSaleOffersPrecedeSoldOutAndFutureOnes) {
  using enum Qm::ZHEKOU_SHOPTYPE;
  const int now = static_cast<int>(Client::Instance().ServerTime());
  // Start and end are seconds relative to now, and the limit is always 5, so a 5 in sold or mine
  // means that count is used up. No boundary lies within the next ten seconds, so a slow run does
  // not change an offer's state.
  auto offer = [&](Qm::ZHEKOU_SHOPTYPE type, int start, int end, int sold, int mine) {
    auto made = std::make_shared<Qm::ZhekouShopItem>();
    made->type = type, made->startsec = now + start, made->endsec = now + end;
    made->limitcnt = 5, made->nowcnt = sold, made->mycnt = mine;
    return made;
  };
  // Which count matters depends on the type: the first offer still ranks as running with all 5
  // sold, while the same count puts the ZHEKOU_QIANGGOU one behind. The fourth falls back because
  // the player has bought 5. Then come the ended offer and the two future ones, the earlier start
  // first.
  const std::array inOrder{offer(ZHEKOU_XIANGOU, -9, 50, 5, 0),  offer(ZHEKOU_TUANGOU, -9, 60, 5, 5),
                           offer(ZHEKOU_QIANGGOU, -9, 20, 5, 0), offer(ZHEKOU_XIANGOU, -9, 30, 0, 5),
                           offer(ZHEKOU_QIANGGOU, -9, -1, 0, 0), offer(ZHEKOU_QIANGGOU, 10, 99, 0, 0),
                           offer(ZHEKOU_QIANGGOU, 20, 30, 0, 0)};
  for (int left = 0; left < std::ssize(inOrder); ++left)
    for (int right = 0; right < std::ssize(inOrder); ++right)
      EXPECT_EQ(ShopDataManager::Instance().ComepareZheKou(inOrder[left], inOrder[right]),
                (left > right) - (left < right));
}

TEST_F(Playing, APetCellMarksTheEquippedPet) {
  ItemPetInfo cell(
      PrefabManager::Load("UI/items/PetCell", Qm::UIManager::GetWindow("CommunityWindow")->Root.get()));
  auto pet = std::make_shared<Qm::PetInfo>();
  pet->itemcode = 24012;
  cell.SetData(pet);
  Shot("pet_cell");
  EXPECT_FALSE(cell.GetChild("equiped")->IsActive());
  RoleManager::Instance().SelfData()->PetInfo = pet;
  // The cell needs its data again, because the player's pet changed after the first SetData.
  cell.SetData(pet);
  EXPECT_TRUE(cell.GetChild("equiped")->IsActive());
}

TEST_F(Playing, TheBuyBoxChecksWhetherThePlayerCanPay) {
  constexpr int kRocket = 25012;  // costs 50 diamonds; Juno has 100
  const std::string box = "ItemBuyWindow/Mask/Board/Information/";
  Qm::UIManager::OpenWindow("ItemBuyWindow", {ShopDataManager::Instance().GetItemByItemId(kRocket)});
  // The number starts at 1 and does not go below it, so down, up, up ends at 3. Three rockets cost
  // 150 against 100 diamonds, so the purchase is refused and the box stays open with its price.
  for (const char* button : {"Number/btn_down", "Number/btn_up", "Number/btn_up", "btn_buy"})
    Tap(box + button);
  Shot("buy_box");
  EXPECT_EQ(Text(box + "Price/lab_price"), "150");
  // Back to two rockets, which cost exactly the 100 diamonds the player has.
  Tap(box + "Number/btn_down");
  Tap(box + "btn_buy");
  Until("two rockets", [] { return CountOwned(kRocket) == 2; });
  EXPECT_EQ(RoleManager::Instance().SelfData()->Diamond, 0);

  constexpr int kTeddy = 25010;  // costs 800 gold; Juno has 2000
  Qm::UIManager::OpenWindow("ItemBuyWindow", {ShopDataManager::Instance().GetItemByItemId(kTeddy)});
  for (const char* button : {"Number/btn_up", "Number/btn_up", "btn_buy"}) Tap(box + button);
  WaitFor("MoneyExchangeWindow/Today");  // opens because three teddies cost too much
  Tap("MoneyExchangeWindow/ButtonCancel");
  // The box kept its number while the exchange window was open, so one step down gives two teddies
  // for 1600 gold.
  Tap(box + "Number/btn_down");
  Tap(box + "btn_buy");
  Until("two teddies", [] { return CountOwned(kTeddy) == 2; });
}

// The box's callback must answer to its own purchase only. Item 25002 is bought behind its back
// through shop entry 250021, and the half second afterwards gives a wrong callback time to show.
TEST_F(Playing, ABuyBoxIgnoresOtherPurchases) {
  Lua("done = 0 Qm.UIManager.OpenWindow('ItemTip2', { ItemDataManager.Instance:GetItem(25001), "
      "function() done = done + 1 end, 165 })");
  ShopDataManager::Buy(250021, 1);
  Until("another purchase", [] { return CountOwned(25002) == 1; });
  Seconds(0.5);
  EXPECT_EQ(Lua("return done").To<int>(), 0);
  // Two clicks in a row must still buy one item and call back once.
  Lua("for _ = 1, 2 do Qm.UIManager.GetWindow('ItemTip2'):OnClickOk() end");
  Until("its end", [&] { return !Sees("ItemTip2"); });
  EXPECT_EQ(std::pair(Lua("return done").To<int>(), CountOwned(25001)), std::pair(1, 1));
}

TEST_F(Playing, BoxesAboutCostsAndRewardsCallBackOnce) {
  // Pastes the parameters into the script as Lua source, so they may name globals such as count.
  auto open = [&](const std::string& window, const std::string& parameters) {
    Lua("Qm.UIManager.OpenWindow('" + window + "', { " + parameters + " })");
    Seconds(0.5);
    Shot(window);
  };
  Lua("calls = 0 function count() calls = calls + 1 end");
  // In this raw string the doubled backslash is a Lua escape, so the window receives a backslash
  // and an n, not a line break.
  open("MessageHintWindow", R"('Pay for this gift?\\nIt goes to Ada.', count, 50, 1200)");
  Tap("MessageHintWindow/Mask/Background/OK");
  open("MoneyExchangeWindow", "count");
  Tap("MoneyExchangeWindow/Option1");
  Tap("MoneyExchangeWindow/ButtonExchange");
  // The first option adds 5000 to the starting 2000 gold.
  Until("the gold", [] { return RoleManager::Instance().SelfData()->Gold == 7000; });
  open("ShowRewardWindow", "{ [25001] = 5 }, count");
  Tap("ShowRewardWindow/Mask/Sign/Right/Board");
  Seconds(0.5);
  // Rewards may come as a table from code to count, as above, or as two parallel lists. Rows are
  // numbered from 0, so Reward2 is the third item, whose count of -1 reads "Forever".
  open("ShowRewardWindow", "{ 25001, 20001, 21026 }, { 5, 7, -1 }, count");
  EXPECT_EQ(Text("ShowRewardWindow/Mask/Sign/Right/Board/DragablePanel/Grid/Reward2/background/numLab"),
            "Forever");
  Tap("ShowRewardWindow/Mask/Sign/Right/Board");
  // One call for each of the four windows opened.
  EXPECT_EQ(Lua("return calls").To<int>(), 4);
}

TEST_F(Playing, MissingItemsCanBeBoughtDespiteLostAnswers) {
  constexpr int kGuildCharter = 100033;
  Lua("told = 0 function TopUI:ShowTip(text) if text == Text(Texts.kInYourBag) then told = told + 1 end end");
  // Together with the starting money this pays for exactly two charters, as the zero balance below
  // confirms.
  server.Do([&] { Server::Wallet::Give(server, usersn, Qm::MONEYTYPE::MCASH, 100); });
  for (int charters : {1, 2}) {
    const bool isLost = charters == 1;  // the first purchase's answer is lost
    // A hook that does nothing swallows the server's messages: the purchase happens, but the
    // client hears nothing of it.
    if (isLost) server.Do([&] { server.between = [](auto&, auto&) {}; });
    Lua("Qm.UIManager.OpenWindow('ItemPurchaseMessageBox', { Text(1071, 'Guild Charter'), 100033 })");
    WaitFor("ItemPurchaseMessageBox/Board/OK");
    Seconds(0.5);
    Shot("missing");
    Tap("ItemPurchaseMessageBox/Board/OK");
    Seconds(0.5);
    // The hook goes before the connection is cut, so that what the server sends after the
    // reconnection gets through.
    server.Do([&] { server.between = nullptr; });
    if (isLost) server.CutLines();
    Until("the charter", [&] { return CountOwned(kGuildCharter) == charters; });
    Seconds(0.5);
  }
  EXPECT_EQ(Lua("return told").To<int>(), 2);
  EXPECT_EQ(RoleManager::Instance().SelfData()->Diamond, 0);

  server.Do([&] {
    Server::Wallet::Give(server, usersn, Qm::MONEYTYPE::GCASH, 5'000);
    server.between = [](auto& session, auto& body) {
      // The body is captured by value because it is sent long after this call has returned.
      session.After(4, [body](auto& later) { later.SendBody(body); });
    };
  });
  // Outlasts the four-second delay, so messages held back before this point have arrived when the
  // buying starts.
  Seconds(5);
  // The second purchase is made while the first one's answer is still held back, and both must be
  // completed.
  for (int thing : {100051, 100000}) {  // buys two items at once
    Lua(Format("Qm.UIManager.OpenWindow('ItemPurchaseMessageBox', { '', {0} })", thing));
    Tap("ItemPurchaseMessageBox/Board/OK");
  }
  Until("both", [] { return CountOwned(100051) == 1 && CountOwned(100000) == 1; });
}

// An operator has removed all prices, and Juno restarts the client.
TEST_F(InLove, ItemsNotForSaleHaveNoPriceAndNoBuyButton) {
  // Takes the prices away at both places, then clears the shop data so that entries built earlier
  // are not used.
  Lua("function Prices.Of() end for _, terms in pairs(Goods.terms) do terms.gold, terms.diamonds = nil, nil "
      "end "
      "ShopDataManager.Instance:Clear()");
  BecomeCouple(1000);
  const struct {
    std::string window;
    Args pars;
    std::string part;
    std::vector<std::string> unseen;
  } kCases[] = {
      {"UsePropWindow", {}, "Mask/Board/item_list/Grid/item_0", {"BuyPrice", "Buttons/btn_buy"}},
      {"PersonalBoardSelect",
       {},
       "Mask/Container/Sprite/item_list/Grid/180001",
       {"Sprite/GoldCost", "Sprite/DiamondCost"}},
      {"HornWindow", {}, "Container/SpriteItem1", {"ButtonBuy"}},
      {"CoupleChangeRingWindow", {}, "Mask/BottomRight/Scroll View/Container/RingElement(Clone)", {"NoHas"}},
      {"CoupleProposeWaitingWindow", {28004}, "Mask/Board/Item", {"spr_gold", "spr_diamond"}}};
  for (auto& [window, pars, part, unseen] : kCases) {
    Open(window, pars);
    const std::string shown = window + "/" + part;
    // Waiting for the row first gives the checks below their meaning: in a window not yet filled,
    // the price and button would be unseen anyway.
    WaitFor(shown);
    Shot(window);
    for (auto& each : unseen) EXPECT_FALSE(Sees(shown + "/" + each)) << window << " " << each;
    Qm::UIManager::CloseWindow(window, true);
  }
  const std::string buy = "ItemPurchaseMessageBox/Board/OK";
  // The box still opens to say what is missing, but its button is disabled.
  Open("ItemPurchaseMessageBox", {"You have no Name Card.", 100030});
  Shot("missing_unsold");
  EXPECT_EQ(Text(buy + "/Face/Label"), "Not for sale");
  EXPECT_FALSE(WaitFor(buy)->Get<Button>()->IsEnabled());
}

TEST_F(InRoom, PropsAreBoughtSwitchedOnAndCountedDown) {
  const std::string list = "UsePropWindow/Mask/Board/item_list/Grid/item_";
  Create({.password = "sesame"});
  server.Do([&] {
    for (int card : {100063, 100064}) Server::Bag::Give(server, usersn, card, 1);
  });
  Tap("DanceWaitingWindow/Container/TopLeft/ButtonItems");
  Tap(list + "0/Buttons/btn_buy");
  Tap("BuyPropWindow/Mask/Board/PropTog_1");
  Shot("buy_prop");
  Tap("BuyPropWindow/Mask/Board/btn_ok");
  Tap(list + "0/Buttons/btn_use");
  Until("it is on", [&] { return Sees(list + "0/Using"); });
  EXPECT_EQ(CountOwned(100000), 5);
  // Fakes a late refusal for the prop that is already on.
  ReceivePush<Qm::CS_PacketItemEquipRes>([](auto& answer) {
    answer.res = Qm::ret_error_code::ERROR_ITEM_EQUIP_NOITEM;
    answer.itemcode = 100000;
  });
  EXPECT_TRUE(Sees(list + "0/Using")) << "a refusal changes nothing";

  Tap(list + "4/Buttons/btn_use");
  // The time runs down from one hour, so this text appears two seconds after switching on.
  Until("the spotlight", [&] { return Text(list + "4/lab_desc").ends_with("00:59:58"); });
  Shot("props");
  // Only one of these two can be on: the second asks for confirmation and then replaces the first.
  Tap(list + "3/Buttons/btn_use");
  Tap("MessageBoxWindow/Mask/Background/OK");
  Until("the golden one", [&] { return Sees(list + "3/Using") && !Sees(list + "4/Using"); });
  server.Do([&] { Server::Wallet::Give(server, usersn, Qm::MONEYTYPE::GCASH, 2'500'000); });
  Until("a purse that can be read", [&] { return Text("UsePropWindow/Mask/Board/Gold/Label") == "2500K"; });
}

}  // namespace
