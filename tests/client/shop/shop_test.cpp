/*
 * Plays through the shop's windows by taps against a test server and checks what becomes of the
 * player's look, cart, bag and money. The client's state is read straight from its singletons,
 * while the server's state is changed inside server.Do. Many cases disturb the connection: an
 * empty server.between swallows the server's answers, an empty handler set by Replace loses a
 * request, and CutLines makes the client connect again. The client must then find out by itself
 * whether it has paid, and may neither pay twice nor report the wrong outcome. For that,
 * server.between has to be cleared before CutLines, or the new connection would be silent as well.
 */
#include "client/protocol/messages/shop.hpp"
#include "client/model/pets/pet_manager.hpp"
#include "client/protocol/messages/chat_skins.hpp"
#include "client/protocol/messages/lottery.hpp"
#include "client/protocol/messages/mail.hpp"
#include "client/protocol/messages/offers.hpp"
#include "client/shop/shelves/shop_sale_item_info.hpp"
#include "client/shop/special/constellation_shop_item_info.hpp"
#include "client/shop/special/mystery_shop_window.hpp"
#include "client/ui/overlay/trotting_horse_lamp.hpp"
#include "client/world/avatar/role.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/widgets/drop_down.hpp"
#include "tests/client/clocks.hpp"
#include "tests/client/dead_line.hpp"
#include "tests/client/held_server_messages.hpp"
#include "tests/client/shop/shopping.hpp"
#include "tests/frame_watcher.hpp"

using namespace Qm;

TEST_F(Shopping, TheTryOnFigureNeverShowsTwoHairstyles) {
  std::ptrdiff_t most = 0;
  // Keeps the highest count seen while the watcher lives. A second hair might exist only for a
  // moment during the change and be gone again by the end.
  const FrameWatcher look([&] {
    const auto hairs =
        std::ranges::count(RoleManager::Instance().Extra()->Body()->Children(), "Hair", &Node::name);
    most = std::max(most, hairs);
  });
  Tap("ShopWindow/Left/Male");
  Seconds(0.5);
  // Exactly 1 rather than at most 1: if no node named Hair were ever found, the maximum would stay
  // 0 and the check would fail too.
  EXPECT_EQ(most, 1);
}

// The look is recorded first and compared last, so undo, cart, leaving the shop and closing its
// window must all leave the player's own avatar as it was.
TEST_F(Shopping, TryingOnClothesDoesNotChangeThePlayersLook) {
  const auto before = Me().Avatar;
  Tap(kShop + "Shelves/Tabs/Words/item_03");
  TryOn(0);
  // Picks the figure of the gender that the player does not have, so the next piece goes onto a
  // body unlike her own.
  Tap(Me().Gender == Gender::Boy ? "ShopWindow/Left/Female" : "ShopWindow/Left/Male");
  TryOn(1);
  Shot("other_gender");
  Tap(kShop + "Undo");
  EXPECT_TRUE(RoleManager::Instance().Cart->SaveItems.empty());
  Tap(kShop + "Look");
  WaitFor(kLook + "Empty");
  Shot("look_empty");
  // This tap lands on the look's own board, which must stay open. The second of waiting gives a
  // wrong close the time to show.
  Tap(PointOf(WaitFor(kLook + "Empty")));
  Seconds(1);
  EXPECT_TRUE(Sees(kLook + "Empty"));
  Tap(PointOf(WaitFor(kShop + "Undo")));  // a tap beside the look's board closes it
  Until("the shop alone", [&] { return !Sees("CartSaveWindow"); });
  TryOn(2);
  AddToCart(0);
  // Leaving with something in the cart raises a question first. Yes then leads to the community
  // and empties the cart.
  Tap("ShopWindow/TopLeft/Back");
  WaitFor(kYes);
  EXPECT_TRUE(Sees("ShopWindow/Figure/Still")) << "the figure stays behind the question";
  Shot("question_before_the_figure");
  Tap(kYes);
  WaitFor("CommunityWindow");
  EXPECT_TRUE(RoleManager::Instance().Cart->CartItems.empty());

  Open("ShopWindow", {2, 70});
  // Selects throne 23101 and then ride 23001 by script. Both want the same place on the figure, so
  // SaveItems must end as {23001} and not hold the two together.
  for (int seat : {23101, 23001})
    Lua(Format("Qm.UIManager.GetWindow('ShopWindow'):OnSelectItem(ItemDataManager.Instance:GetItem({0}))",
               seat));
  EXPECT_EQ(RoleManager::Instance().Cart->SaveItems, std::vector{23001})
      << "the ride takes the throne's place";
  Seconds(1);
  Shot("ride");
  UIManager::CloseAllWindow();
  // Closing the windows ends the try-on: neither clothes nor the ride may be left on the player's
  // figure outside the shop.
  EXPECT_EQ(Me().Avatar, before);
  EXPECT_EQ(RoleManager::Instance().Self()->MountID(), 0);
}

// Two purchases differ in one point: the first item was tried on before it was paid for and is put
// on at once, the second was not and leaves the look alone.
TEST_F(Shopping, ClothesBoughtWhileTriedOnStayOn) {
  auto wears = [](int code) { return std::ranges::count(Me().Avatar, code) > 0; };
  Tap(kShop + "Cart");
  WaitFor(kCart + "Empty");
  Shot("cart_empty");
  Tap(kCart + "Close");
  // TryOn returns the code of the item at that place on the shelf, by which it is found again
  // among the worn codes.
  const int first = TryOn(0);
  Shot("tried_on");
  Tap(kShop + "Cart");  // with an empty cart, this button shows the tried-on look
  Tap(kLook + "Close");
  AddToCart(0);
  Tap(kShop + "Cart");
  Tap(kCart + "Pay");
  Until("it is worn", [&] { return wears(first); });
  EXPECT_TRUE(RoleManager::Instance().Cart->SaveItems.empty());

  Seconds(1);
  const int second = AddToCart(1);
  Tap(kShop + "Cart");
  Tap(kCart + "Pay");
  Until("the other", [&] { return Owns(second); });
  // Ownership may arrive before any change of clothes, so the look is checked a second later, when
  // a wrong change would have shown.
  Seconds(1);
  EXPECT_TRUE(wears(first)) << "what nobody tried on goes into the bag";

  Open("BagWindow");
  Shot("bag");
  // Two things were bought, yet one mark is expected, since the first was put on straight away.
  // Buttons without a New node are passed over.
  int marks = 0;
  for (auto* thing : WaitFor("BagWindow/Right/Page/Things/View/Grid")->AllInChildren<Button>())
    if (const Node* mark = thing->node->Find("New"); mark && mark->IsActive()) ++marks;
  EXPECT_EQ(marks, 1) << "only what she has not worn yet is new";
}

TEST_F(Shopping, TheShopCanSearchRequestGiftsAndSellSeveralAtOnce) {
  Tap(kShop + "Shelves/Search");
  Type("ShopSearchWindow/Board/Name", "bob");
  Tap("ShopSearchWindow/Board/Order/2");
  Shot("search");
  Tap("ShopSearchWindow/Board/Find");
  Seconds(0.5);
  // An empty result has to stop here, or the loop below would pass without checking a single name.
  // The search must also ignore case: "bob" was typed and the names end in "Bob".
  ASSERT_FALSE(Shelves()._SearchList.empty());
  for (auto& entry : Shelves()._SearchList) EXPECT_TRUE(entry->Name.ends_with("Bob"));

  Guest ada(server, "Ada");
  // Ada refuses requests at first, so the first tap on Ok must leave the item in the cart. Once
  // she accepts them, the same form with the same friend sends the request.
  ada.Send<CS_PacketAcceptBillReq>([](auto& request) { request.acceptbill = false; });
  FollowPlayer(ada.usersn);
  constexpr int kRibbon = 100017;
  auto& lamp = *TrottingHorseLamp::Ins();
  // The banner names the ribbon as its itemcode, so Ada is given one before she sends it.
  server.Do([&] { Server::Bag::Give(server, ada.usersn, kRibbon, 1); });
  ada.Send<CS_PacketChatHengfuReq>([](auto& banner) { banner.itemcode = kRibbon, banner.content = "Hello"; });
  Until("a banner", [&] { return lamp.Visible(); });
  // Closed once by hand here. The later check, after an answer was lost, makes sure that the
  // banner has not come back.
  Tap(PointOf(lamp.closebtn.get()));
  EXPECT_FALSE(lamp.Visible());
  AddToCart(0);
  Tap(kShop + "Cart");
  Tap(kCart + "Ask");
  ChooseFriend("AskForGift", ada.usersn);
  Tap("AskForGift/Mask/BtnOk");
  Seconds(0.5);
  EXPECT_EQ(RoleManager::Instance().Cart->CartItems.size(), 1u);
  ada.Send<CS_PacketAcceptBillReq>([](auto& request) { request.acceptbill = true; });
  // Only the answer is lost, so the server has already handled the request. Ada must end up with a
  // letter that holds one item, and the player still gets her closing message.
  LoseAnswer<CS_PacketItemShopTakeReq>(*this, [&] { Tap("AskForGift/Mask/BtnOk"); });
  Tap("MessageBoxWindow/Mask/Background/OKOne");
  EXPECT_EQ((ada.Ask<CS_PacketNoteListRes, CS_PacketNoteListReq>()->notelist.at(0)->pid.size()), 1u);
  EXPECT_FALSE(lamp.Visible()) << "she has closed it";

  for (auto* tab : {"Couples", "Extras", "Things"}) {
    Tap(kShop + "Shelves/Tabs/" + tab);
    Seconds(0.5);
    Shot(tab);
  }
  server.Do([&] { Server::Wallet::Give(server, usersn, MONEYTYPE::MCASH, 1000); });
  // The item is added twice and raised once with More: 1 + 1 + 1 = 3, all on one cart line that is
  // named after the item's code.
  const int thing = AddToCart(0);
  AddToCart(0);
  Tap(kShop + "Cart");
  Tap(Format("{0}Lines/View/Grid/{1}/Pieces/More", kCart, thing));
  Tap(kCart + "Pay");
  Until("three of them", [&] { return BagDataManager::Instance().GetItemNum(thing) == 3; });
}

// Ok is tapped with Ada chosen and the request gets lost; Bo is then picked in the same form.
// Whatever is sent again must carry the friend chosen at the time of the tap, not the one chosen
// since.
TEST_F(Shopping, ALostGiftRequestStillReachesOnlyTheChosenFriend) {
  Guest ada(server, "Ada"), bo(server, "Bo");
  for (int other : {ada.usersn, bo.usersn}) FollowPlayer(other);
  AddToCart(0);
  Tap(kShop + "Cart");
  Tap(kCart + "Ask");
  ChooseFriend("AskForGift", ada.usersn);
  LoseRequest<CS_PacketItemShopTakeReq>(*this, [&] {
    Tap("AskForGift/Mask/BtnOk");
    ChooseFriend("AskForGift", bo.usersn);
  });
  Tap("MessageBoxWindow/Mask/Background/OKOne");
  // Asks the server as the guest, so the count does not depend on what the player's own client
  // believes.
  auto letters = [](Guest& guest) {
    return guest.Ask<CS_PacketNoteListRes, CS_PacketNoteListReq>()->notelist.size();
  };
  EXPECT_EQ(letters(ada), 1u);
  EXPECT_EQ(letters(bo), 0u);
}

TEST_F(Shopping, ACouponReducesTheDiamondPrice) {
  constexpr int kCoupon = 100009, kParade = 20084;
  server.Do([&] {
    // Gives both coupons, 100009 and 100010, because the choice is later switched from one to the
    // other.
    for (int coupon : {kCoupon, kCoupon + 1}) Server::Bag::Give(server, usersn, coupon, 1);
    Server::Wallet::Give(server, usersn, MONEYTYPE::MCASH, 100);
  });
  Until("the coupon", [] { return Owns(kCoupon); });
  const int diamonds = Me().Diamond;
  const int picked = AddToCart(1);
  // The charm is read from the shelf's cell before the cart opens, to be compared with the label
  // on the item's cart line.
  const std::string charm =
      Shelves().loopSrollView->itemsList[1]->itemObj->Need<ShopItemInfo>()->MeiliLab->Text();
  RoleManager::Instance().Cart->AddCartItem(kParade);
  Tap(kShop + "Cart");
  EXPECT_EQ(Text(Format("{0}Lines/View/Grid/{1}/meiliSpr/Label", kCart, picked)), charm);
  for (int step = 0; step < 2; ++step) Tap(Format("{0}Lines/View/Grid/{1}/Days/More", kCart, kParade));
  Tap(kCart + "Coupons/Use");
  Shot("coupon");
  Tap(kCart + "Close");
  Lua("Qm.UIManager.GetWindow('ShopWindow'):OnRefresh()");
  Shot("two_currencies");
  Tap(kShop + "Cart");
  for (int step = 0; step < 2; ++step) Tap(Format("{0}Lines/View/Grid/{1}/Days/More", kCart, kParade));
  Tap(kCart + "Coupons/Use");
  Tap(kCart + "Coupons/Choice");
  WaitFor(kCart + "Coupons/Choice/List");
  // Taps a point of the screen rather than the button, because the open list of coupons takes the
  // tap. It may close the list but must not pay.
  Tap(PointOf(WaitFor(kCart + "Pay")));
  Seconds(1);
  EXPECT_FALSE(Owns(kParade)) << "that tap only closed the coupons";
  // SetValue chooses an entry without any tap. Coupon 100 shows a tip with its condition, a cart
  // of 200 or more, and Coupon 50 is then the one used for paying.
  WaitFor(kCart + "Coupons/Choice")->Get<DropDown>()->SetValue("Coupon 100");
  EXPECT_EQ(Text("TopUI/Tips/Tip(Clone)"), "Takes 100 diamonds off a cart of 200 or more.");
  WaitFor(kCart + "Coupons/Choice")->Get<DropDown>()->SetValue("Coupon 50");
  Tap(kCart + "Pay");
  Until("the purchase", [] { return Owns(kParade); });
  // With the coupon applied, the whole cart may take just 50 diamonds from the wallet.
  EXPECT_EQ(Me().Diamond, diamonds - 50);
}

TEST_F(Shopping, TheBoutiqueMarksClothesThatAreTriedOn) {
  GoToShop("Boutique");
  const auto& cells = Shelves().fineShopItemsRoot->NeedInChildren<UIScrollViewLoop>()->itemsList;
  EXPECT_LT(cells.size(), 20u) << "the others come into being when they are looked for";
  const auto& offered = Shelves()._ShopFineItemInfos;
  EXPECT_EQ(offered.size(), cells.size()) << "scripts find them there";
  // A wide and then a narrow screen change how many cells fit. After each change the list that
  // scripts use must match the grid's children in number, and must hold no empty handle left over
  // from a removed cell.
  for (const int width : {1800, 960}) {
    Screen::SetSize(width, 640);
    Seconds(0.5);
    EXPECT_EQ(offered.size(), Shelves().fineGrid->node->Children().size());
    EXPECT_TRUE(std::ranges::all_of(offered, [](auto& cell) { return bool{cell}; }));
  }
  // Looks the cell up by its place on each call, so a list rebuilt in between cannot leave the
  // test with an old pointer.
  const auto cell = [&](std::size_t place) { return cells.at(place)->itemObj.get(); };
  auto marks = [&](std::size_t place) { return cell(place)->Find("Select")->IsActive(); };
  auto tap = [&](std::size_t place) {
    Tap(PointOf(cell(place)->Find("Preview")));
    Seconds(0.4);
  };
  tap(0);
  EXPECT_TRUE(marks(0));
  // Requests the player's record again. What is tried on is the shop's own state, so a fresh
  // record must not clear the mark.
  GameNetHandler::Instance().GetSelfUserInfoReq();
  Seconds(0.5);
  EXPECT_TRUE(marks(0)) << "her record has come anew";
  Tap(PointOf(cell(1)->Find("Buy")));
  Seconds(0.6);
  EXPECT_TRUE(marks(0)) << "another thing went into the cart";
  Shot("boutique_marks");
  tap(0);
  EXPECT_FALSE(marks(0)) << "taken off again";
}

// OnRefresh runs straight after the window opens, when the offers and their price may not have
// come yet. Two seconds leave time for a charge that must not happen.
TEST_F(Shopping, NewShopOffersAreNotDrawnBeforeTheirPriceIsKnown) {
  const int gold = Me().Gold;
  UIManager::OpenWindow("MysteryShopWindow");
  Lua("Qm.UIManager.GetWindow('MysteryShopWindow'):OnRefresh()");  // as after quick taps on a slow network
  Seconds(2);
  EXPECT_EQ(Me().Gold, gold);
}

// Visits the special shops one after the other and buys in most of them, while the party's shop
// only has its draw cancelled. The goods cost gold, shards, points and other money, so all purses
// are filled first.
TEST_F(Shopping, EverySpecialShopSellsAnItem) {
  server.Do([&] {
    for (int shard : {100046, 100047, 100048}) Server::Bag::Give(server, usersn, shard, 30);
    Server::Players::Base(server, usersn).lottery = 12;
    Server::Wallet::Give(server, usersn, MONEYTYPE::MCASH, 500);
    Server::Wallet::Give(server, usersn, MONEYTYPE::DCASH, 500);
  });
  auto buys = [&](std::initializer_list<std::string> taps) {
    // The size is read before the first tap. Read any later, it might already include a quick
    // purchase, and the wait would not end.
    const int before = BagDataManager::Instance().Size();
    for (auto& path : taps) Tap(path);
    Until("one thing more", [&] { return BagDataManager::Instance().Size() > before; });
  };
  GoToShop("Boutique");
  GoToShop("Sale");
  const std::string flash = kShop + "Sale/View/Grid/Offer1/";
  Tap(flash + "Buttons/Buy");
  // The question is compared with the name and price that the offer itself shows, so no price has
  // to be fixed here.
  EXPECT_EQ(Text("MessageBoxWindow/Mask/Background/Board/Label"),
            Format("Buy {0} for {1} gold?", Text(flash + "LabName"), Text(flash + "Prices/Now/Label")));
  buys({kYes});

  // Counts the visible offers that show the given coin. Hidden cells are left out, and thanks to
  // && their coin is not even looked up.
  auto takes = [this](const std::string& shop, const char* coin) {
    int offers = 0;
    for (auto* offer : WaitFor(shop + "/Mask/BottomRight/Background/Board/DragablePanel/Grid")->Children())
      offers += offer->IsActive() && offer->Need(coin)->IsActive();
    return offers;
  };
  GoToShop("MysteryShopWindow");
  const std::string page = "MysteryShopWindow/Mask/BottomRight/Background/";
  // Gives the client a wrong price of 150. The question must still name 200, the price that the
  // server will charge.
  Lua("GlobalConfig.values.REFRESH_COST = 150");
  Tap(page + "BtnRefresh");
  EXPECT_EQ(Text("MessageBoxWindow/Mask/Background/Board/Label"), "Draw new offers for 200 gold?")
      << "as the server has it";
  Tap(kYes);
  // The label counts the draws that are left: one of 5 is used up, so it reads 4.
  Until("a new draw", [&] { return Text(page + "labRefreshCount") == "4"; });
  // Gold and diamonds together must account for all 8 offers. This also keeps the check for party
  // coins from passing on an empty grid.
  EXPECT_EQ(takes("MysteryShopWindow", "CoinIcon") + takes("MysteryShopWindow", "DiamondIcon"), 8);
  EXPECT_EQ(takes("MysteryShopWindow", "PartyCoinIcon"), 0) << "their number is not shown there";
  // The cells' names are known only at run time, so the path is built from the grid's second
  // child.
  const std::string offer =
      page + "Board/DragablePanel/Grid/" + WaitFor(page + "Board/DragablePanel/Grid")->Child(1)->name;
  Tap(offer + "/Button");
  Seconds(0.4);
  Shot("asked_before_it_is_paid");
  // The offer may be marked as sold only after Yes. A mark at this point would mean that the
  // purchase had run ahead of the question.
  EXPECT_FALSE(Sees(offer + "/sellOver"));
  Tap(kYes);
  WaitFor(offer + "/sellOver");
  Tap("MysteryShopWindow/Mask/TopLeft/Return");

  GoToShop("PartyDanceShopWindow");
  Until("the party's offers", [&] { return takes("PartyDanceShopWindow", "PartyCoinIcon") == 8; });
  Tap("PartyDanceShopWindow/Mask/Riches/Riches/PartyCoin/Button");
  Seconds(0.4);
  Shot("tips");
  Tap("ConstellationTipWindow/Mask/Background/OKOne");
  Tap("PartyDanceShopWindow/Mask/BottomRight/Background/BtnRefresh");
  WaitFor(kYes);
  Tap("MessageBoxWindow/Mask/Background/Cancel");
  Tap("PartyDanceShopWindow/Mask/TopLeft/Return");

  GoToShop("ConstellationShopWindow");
  const std::string sign = "ConstellationShopWindow/Right/Page/Grid/Offer1";
  // Recorded before the tap on the sign, because that tap tries the item on. After the purchase
  // the player's own look must differ from this one.
  const auto worn = Me().Avatar;
  Tap(sign);
  buys({sign + "/Buy", kYes});
  WaitFor(sign + "/Owned");
  Until("what she had tried on is worn", [&] { return Me().Avatar != worn; });
  Shot("zodiac_bought");
  Tap("ConstellationShopWindow/Right/Redraw");
  Tap(kYes);
  // A draw raises the price of the following one, so the new cost shows that the draw was made.
  Until("a dearer draw", [&] { return Text("ConstellationShopWindow/Right/Redraw/Cost") == "4"; });
  Tap("ConstellationShopWindow/TopLeft/Back");

  GoToShop("LotteryShopWindow");
  // The player was given 12 points at the start; 7 left over means that this item costs 5.
  Tap("LotteryShopWindow/Page/Grid/101/Buy");
  Tap(kYes);
  Until("fewer points", [&] { return Text("LotteryShopWindow/Page/Points") == "7"; });
}

namespace {

// A wait of 2 * kLooksEvery, 40 seconds, contains at least one such check, wherever in the
// interval it begins.
constexpr double kLooksEvery = 20;  // seconds between date checks

// Moves the clocks on by a whole day, 86,400,000 milliseconds, so the date changes whatever the
// hour at which the test runs.
void PassMidnight(Player& game) {
  constexpr std::int64_t kDay = 24 * 60 * 60 * 1000;
  SetClocks(game, Time::Utc() + kDay);
}

}  // namespace

TEST_F(Shopping, AnOpenShopRestoresItsDrawsAtMidnight) {
  GoToShop("MysteryShopWindow");
  const std::string page = "MysteryShopWindow/Mask/BottomRight/Background/";
  // Uses up one draw so that there is something to restore: the count falls from 5 to 4 and must
  // return to 5 while the window stays open.
  Tap(page + "BtnRefresh");
  Tap(kYes);
  Until("a new draw", [&] { return Text(page + "labRefreshCount") == "4"; });
  // Lets a full interval pass before the jump, so the open shop has looked at the old date at
  // least once and can notice the change.
  Seconds(kLooksEvery);
  PassMidnight(*this);
  Until("tomorrow's draws", [&] { return Text(page + "labRefreshCount") == "5"; }, 2 * kLooksEvery);
}

// The question is opened on one day and answered on the next, when the price it names no longer
// holds. Neither gold nor diamonds may be taken.
TEST_F(Shopping, ADrawConfirmedAfterMidnightCostsNothing) {
  server.Do([&] { Server::Wallet::Give(server, usersn, MONEYTYPE::MCASH, 500); });
  for (const std::string button :
       {"MysteryShopWindow/Mask/BottomRight/Background/BtnRefresh", "ConstellationShopWindow/Right/Redraw"}) {
    // The button's path begins with its window, so the part before the first slash, such as
    // "MysteryShopWindow", tells which shop to open.
    GoToShop(button.substr(0, button.find('/')));
    const auto before = std::pair(Me().Gold, Me().Diamond);
    Tap(button);
    WaitFor(kYes);
    PassMidnight(*this);
    Tap(kYes);
    Seconds(2 * kLooksEvery);
    EXPECT_EQ(std::pair(Me().Gold, Me().Diamond), before) << button;
    Lua("Qm.UIManager.ReturnOpenWindow()");
  }
}

// The form is opened before midnight and sent after it, when the offer has run out. It must close
// rather than wait for a gift that can no longer be bought.
TEST_F(Shopping, GivingAnExpiredSaleOfferClosesTheGiftForm) {
  Guest ada(server, "Ada");
  FollowPlayer(ada.usersn);
  GoToShop("Sale");
  Seconds(kLooksEvery);
  Tap(kShop + "Sale/View/Grid/Offer1/Buttons/Gift");
  ChooseFriend("GiftGiving", ada.usersn);
  PassMidnight(*this);
  Seconds(2 * kLooksEvery);
  Tap("GiftGiving/Mask/BtnOk");
  Until("an end", [&] { return !Sees("GiftGiving"); });
}

// The finger goes down on one offer and comes up after another has moved into its place. Press and
// release together must not count as a tap on the newcomer.
TEST_F(Shopping, ATapOnAnEndingOfferDoesNotBuyTheNextOne) {
  Guest ada(server, "Ada");
  // Ada fetches the full list of offers, so that the server can later send it again without the
  // one that the player sees first.
  const auto offers = ada.Ask<CS_PacketShopZhekouInfoRes, CS_PacketShopZhekouInfoReq>()->shopinfo;
  GoToShop("Sale");
  const std::string first = kShop + "Sale/View/Grid/Offer1";
  auto shown = [&] { return WaitFor(first)->Get<ShopSaleItemInfo>()->_ShopData->id; };
  const int ending = shown();
  const Vector2 buy = PointOf(WaitFor(first + "/Buttons/Buy"));
  // Only the beginning of the touch is sent, so the finger stays down while the shorter list
  // arrives.
  Touch(TouchPhase::Began, buy);
  server.Do([&] {
    server.FindPlayer(usersn)->Send<CS_PacketShopZhekouInfoRes>([&](auto& push) {
      for (auto& offer : offers)
        if (offer->id != ending) push.shopinfo.push_back(offer);
    });
  });
  Until("the next offer", [&] { return shown() != ending; });
  // Lifts the finger at the very point where it went down, which would be a complete tap had the
  // offer stayed the same.
  Touch(TouchPhase::Ended, buy);
  Seconds(0.5);
  EXPECT_FALSE(Sees(kYes));
}

TEST_F(Shopping, ItemTipsOpenAndAFlashOfferCanBeGiven) {
  Tap(kShop + "Shelves/Tabs/Things");
  TryOn(0);
  WaitFor("ItemTip");
  Seconds(0.3);
  Shot("tip");
  Tap("ItemTip/Board/Ok");

  Guest ada(server, "Ada");
  FollowPlayer(ada.usersn);
  GoToShop("Sale");
  Tap(kShop + "Sale/View/Grid/Offer1/Buttons/Gift");
  ChooseFriend("GiftGiving", ada.usersn);
  Tap("GiftGiving/Mask/BtnOk");
  // Once the stock reads 4, the server has dealt with the gift, and Ada's letters can be counted.
  Until("less in stock", [&] { return Text(kShop + "Sale/View/Grid/Offer1/Open/Stock/Number") == "4"; });
  EXPECT_EQ((ada.Ask<CS_PacketNoteListRes, CS_PacketNoteListReq>()->notelist.size()), 1u);
}

TEST_F(Shopping, AfterReconnectingASaleOfferReportsItsPayment) {
  Guest ada(server, "Ada");
  FollowPlayer(ada.usersn);
  server.Do([&] { Server::Wallet::Give(server, usersn, MONEYTYPE::MCASH, 5'000); });
  GoToShop("Sale");
  const std::string offer = kShop + "Sale/View/Grid/Offer1/Buttons/";
  // Taps the button while answers are swallowed, waits until the busy sign shows that the answer
  // is late, and then cuts the line. The reconnected client must settle the payment by itself; the
  // tip it shows is returned for comparison.
  auto losesLine = [&](const std::string& button) {
    server.Do([&] { server.between = [](auto&, auto&) {}; });
    Tap(button);
    WaitFor("ShopWindow/Busy/Late", 3);
    Shot("paying");
    server.Do([&] { server.between = nullptr; });
    server.CutLines();
    Until("a second chance", [&] { return Reaches(offer + "Gift"); });
    return Text("TopUI/Tips/Tip(Clone)");
  };
  auto gives = [&] {
    Tap(offer + "Gift");
    ChooseFriend("GiftGiving", ada.usersn);
    return losesLine("GiftGiving/Mask/BtnOk");
  };
  auto buys = [&] {
    Tap(offer + "Buy");
    return losesLine(kYes);
  };
  server.Replace<CS_PacketShopZhekouBuyReq>([](auto&, auto&) {});  // loses the request
  // Giving and buying are each tried twice. Without the handler nothing is sold, and the tip has
  // to say so; after Restore the sale takes place although its answer is lost, and the tip has to
  // confirm it.
  EXPECT_EQ(gives(), "That did not work. Please try again.");
  EXPECT_EQ(buys(), "That did not work. Please try again.");
  server.Restore<CS_PacketShopZhekouBuyReq>();  // from now on, only the answer is lost
  EXPECT_EQ(gives(), "Your present is on its way.");
  EXPECT_EQ(buys(), "Bought! You will find it in your bag.");
}

TEST_F(Shopping, AMultiItemOfferRespectsItsPurchaseLimit) {
  // Builds the cell by script inside the open shop. Its callback sets the Lua global named
  // finished, which is read back after the purchase.
  Lua(R"(local shop = Qm.UIManager.GetWindow 'ShopWindow'
         local node = PrefabManager.Load('UI/LD/MultiShopItemInfo', shop:GetChild 'Right/Fly')
         node:SetLocalPosition(Vector3(0, 250, 0))
         local cell = node:GetComponent 'MultiShopItemInfo'
         cell:SetData(ShopDataManager.Instance:GetItemByItemId(100046), 2, 3)
         cell.onBuyFinish:Add(function() finished = true end))");
  Tap(kShop + "Fly/MultiShopItemInfo/Buy");
  Tap(kYes);
  Until("two shards", [] { return BagDataManager::Instance().GetItemNum(100046) == 2; });
  EXPECT_TRUE(Lua("return finished").To<bool>());
  Tap(kShop + "Fly/MultiShopItemInfo/Buy");
  Seconds(0.5);
  // The two shards already bought use up what the limit allows, so a second tap must not even lead
  // to the question.
  EXPECT_FALSE(Sees(kYes));
}

TEST_F(Shopping, AFullCartAcceptsNoMoreItems) {
  auto& cart = *RoleManager::Instance().Cart;
  // Fills the cart to 48 through its own method, taking codes 20400 to 20409, skipping 20410 to
  // 20419 and so on, and passing over what the player owns. Room for two is left, so the last of
  // the three OnBuy calls must be refused at 50.
  for (int code = 20400; cart.CartItems.size() < 48; ++code)
    if (code % 20 < 10 && !Owns(code)) cart.AddCartItem(code);
  for (std::size_t place = 0; place < 3; ++place)
    Shelves().loopSrollView->itemsList[place]->itemObj->Get<ShopItemInfo>()->OnBuy();
  Seconds(0.5);
  EXPECT_EQ(Lua("return RoleManager.Instance.Cart:GetCartItemBagCount()").To<int>(), 50);
  // After half a second Fly must be empty: neither the accepted items nor the refused one may
  // leave a node behind.
  EXPECT_EQ(WaitFor(kShop + "Fly")->ChildCount(), 0);
  Tap(kShop + "Cart");
  Seconds(0.5);
  Shot("full_cart");
  const std::string days = Format("{0}Lines/View/Grid/{1}/Days/", kCart, cart.CartItems.front());
  const Vector2 more = PointOf(WaitFor(days + "More"));
  const std::string before = Text(days + "Label");
  // The press begins on the More button itself, which must give it up to the list as soon as the
  // finger moves away.
  Drag(more, more + Vector2(0, 100), 2);
  EXPECT_EQ(Text(days + "Label"), before) << "the list moves under the finger, and nothing counts on";
  Tap(kCart + "Pay");
  // At least 50 rather than exactly 50, as the bag may have held things before.
  Until("fifty things", [] { return BagDataManager::Instance().Size() >= 50; });
}

TEST_F(Shopping, ADisconnectNeitherBlocksTheCartNorChargesTwice) {
  Guest ada(server, "Ada");
  FollowPlayer(ada.usersn);
  auto& cart = RoleManager::Instance().Cart->CartItems;
  // loseLine captures this by reference and pays out the value it has at the time of the call, so
  // a change further down takes effect.
  int income = 5'000;
  auto loseLine = [&](const std::string& button) {
    server.Do([&] { server.between = [](auto&, auto&) {}; });
    Tap(button);
    Seconds(0.3);
    // While the payment is open its button must be out of reach, or a second tap could pay again.
    EXPECT_FALSE(Reaches(button));
    server.Do([&] {  // Juno receives money meanwhile
      server.between = nullptr;
      Server::Wallet::Give(server, usersn, MONEYTYPE::GCASH, income);
    });
    server.CutLines();
  };
  // Expects a label that starts with plain digits: std::stoi throws on other text and stops at the
  // first character that is not a digit.
  auto priceOf = [&](int id) { return std::stoi(Text(Format("{0}Lines/View/Grid/{1}/Price", kCart, id))); };
  const int gold = Me().Gold, hair = AddToCart(0);
  Tap(kShop + "Cart");
  const int price = priceOf(hair);
  server.Replace<CS_PacketItemShopBuyReq>([](auto&, auto&) {});  // loses the request
  loseLine(kCart + "Pay");
  Until("a second chance", [&] { return Reaches(kCart + "Pay"); });
  server.Restore<CS_PacketItemShopBuyReq>();
  loseLine(kCart + "Pay");  // loses only the answer
  Until("the purchase", [&] { return cart.empty() && Owns(hair); });
  // loseLine ran twice with an income of 5,000, which makes 10,000. The price may be missing only
  // once, although Pay was tapped twice.
  EXPECT_EQ(Me().Gold, gold - price + 10'000);

  Seconds(1);
  const int gift = AddToCart(1);
  Tap(kShop + "Cart");
  // A client that went by the balance alone would conclude that nothing was paid. It must report
  // the gift as sent all the same.
  income = priceOf(gift);  // Juno receives the gift's price: her balance is unchanged
  Tap(kCart + "Give");
  Tap(kYes);
  ChooseFriend("GiftGiving", ada.usersn);
  loseLine("GiftGiving/Mask/BtnOk");
  WaitForTip(*this, "Your present is on its way.");
}

// The server gets the request, but its answers are lost.
TEST_F(Shopping, RepeatedTapsPayOnceOverASilentConnection) {
  auto isSilent = [&](bool on) {
    server.Do([&] {
      server.between = nullptr;
      if (on) server.between = [](auto&, auto&) {};
    });
  };
  server.Do([&] { Server::Wallet::Give(server, usersn, MONEYTYPE::MCASH, 5'000); });
  Until("her diamonds", [] { return Me().Diamond > 5'000; });
  Tap("/TopUI/Riches/Riches/Gold");
  const std::string exchange = "MoneyExchangeWindow/ButtonExchange";
  WaitFor(exchange);
  Seconds(0.5);
  // The point is kept because the button cannot be reached while the payment is open. A tap on a
  // point is still delivered, just like a player's impatient second tap.
  const Vector2 button = PointOf(WaitFor(exchange));
  isSilent(true);
  for (int i = 0; i < 2; ++i) {
    Tap(button);
    Seconds(12);
  }
  EXPECT_EQ(server.Received<CS_PacketItemShopBuyReq>().size(), 1);
  isSilent(false);
  server.CutLines();
  Until("her gold", [&] { return !Sees(exchange); });
  // After the reconnection the client must recognise that its purchase was made, and not send the
  // request once more.
  EXPECT_EQ(server.Received<CS_PacketItemShopBuyReq>().size(), 1);
  GoToShop("MysteryShopWindow");
  const std::string anew = "MysteryShopWindow/Mask/BottomRight/Background/BtnRefresh";
  WaitFor(anew);
  Seconds(2);
  isSilent(true);
  // The second round taps whatever is within reach, 12 seconds after the first. If the window
  // freed its buttons too early, this would send a second request.
  for (int i = 0; i < 2; ++i) {
    for (auto& button : {anew, kYes})
      if (Reaches(button)) Tap(button);
    Seconds(12);
  }
  EXPECT_EQ(server.Received<CS_PacketMysteryShopRefreshReq>().size(), 1);

  isSilent(false);
  server.CutLines();
  const auto shop = UIManager::GetWindow<MysteryShopWindow>();
  // A copy of the ids shown before the client has learnt of the draw. The wait ends when the
  // window's own list differs from it.
  const auto offers = shop->ShopIds;
  Until("the new offers", [&] { return shop->ShopIds != offers; });
  // The cells are named after the shop ids, so the path can be built only when the new draw is
  // known.
  const std::string buy =
      Format("MysteryShopWindow/Mask/BottomRight/Background/Board/DragablePanel/Grid/{0}/Button",
             shop->ShopIds.at(0));
  Until("the offer", [&] { return Reaches(buy); });
  const auto agree = [&] {
    for (auto& button : {buy, kYes}) Tap(button);
  };
  // The same purchase is made twice: a lost request must end in an invitation to try again, a lost
  // answer in the news that the item was bought.
  LoseRequest<CS_PacketMysteryShopBuyReq>(*this, agree);
  WaitForTip(*this, "That did not work. Please try again.");
  LoseAnswer<CS_PacketMysteryShopBuyReq>(*this, agree);
  WaitForTip(*this, "Bought! You will find it in your bag.");
}

TEST_F(Shopping, PointsArePaidOnceOverASilentConnection) {
  const std::string shelf = "LotteryShopWindow/Page/Grid/";
  server.Do([&] {
    // Writes the points into the server's record; SendPlayerValues then passes the new number on
    // to the client.
    Server::Players::Base(server, usersn).lottery = 500;
    Server::Players::SendPlayerValues(server, usersn);
  });
  GoToShop("LotteryShopWindow");
  WaitFor(shelf + "101/Buy");
  Seconds(1);
  auto buy = [&](const std::string& thing) {
    Tap(shelf + thing + "/Buy");
    Seconds(0.3);
    Tap(kYes);
    Seconds(0.3);
  };
  LoseRequest<CS_PacketLotteryShopReq>(*this, [&] { buy("101"); });
  WaitForTip(*this, "That did not work. Please try again.");
  LoseAnswer<CS_PacketLotteryShopReq>(*this, [&] {
    buy("101");
    // The purchase of 101 is still open, so the attempt on 102 must be put off with a tip and send
    // no request.
    buy("102");
    WaitForTip(*this, "One moment");
    // The extra 10 points upset any comparison of the balance with the price, so the client must
    // learn in another way that 101 was paid.
    server.Do([&] { Server::Players::Base(server, usersn).lottery += 10; });  // Juno earns points elsewhere
  });
  WaitForTip(*this, "Bought! You will find it in your bag.");
  // The lost request counts as received too: one for it, one for the purchase whose answer was
  // lost, and none for 102.
  EXPECT_EQ(server.Received<CS_PacketLotteryShopReq>().size(), 2);

  DelayAnswers();
  buy("101");
  // Leaving the shop and coming back must not make it forget the open purchase. The next attempt
  // is put off, and the total rises from 2 to 3, not to 4.
  Tap("LotteryShopWindow/TopLeft/Back");
  GoToShop("LotteryShopWindow");
  buy("101");
  WaitForTip(*this, "One moment");
  WaitForTip(*this, "Bought! You will find it in your bag.");
  EXPECT_EQ(server.Received<CS_PacketLotteryShopReq>().size(), 3);

  LoseRequest<CS_PacketLotteryShopReq>(*this, [&] {  // loses the request before Juno's bag is updated
    buy("101");
    server.Do([&] { server.between = nullptr; });
  });
  // The item from the earlier purchase of 101 may reach the bag at about this time. It must not
  // pass for proof that the last request went through.
  WaitForTip(*this, "That did not work. Please try again.");
}

TEST_F(Shopping, AZodiacDrawIsPaidOnceOverASilentConnection) {
  const std::string draw = "ConstellationShopWindow/Right/Redraw";
  server.Do([&] { Server::Wallet::Give(server, usersn, MONEYTYPE::MCASH, 500); });
  auto asked = [&] { return server.Received<CS_PacketExchangeShopResetReq>().size(); };
  GoToShop("ConstellationShopWindow");
  WaitFor(draw);
  Seconds(1);
  server.Do([&] { server.between = [](auto&, auto&) {}; });
  for (int i = 0; i < 2; ++i) {
    Tap(draw);
    Seconds(0.5);
    // Yes is tapped only if the question has appeared, so the loop works whether the client blocks
    // the second draw at the button or later.
    if (Sees(kYes)) Tap(kYes);
    Seconds(3);
  }
  EXPECT_EQ(asked(), 1);
  server.Do([&] { server.between = nullptr; });
  server.CutLines();
  // The condition itself keeps tapping until a second request goes out. The first draw, left
  // without an answer, must not block the button for good.
  Until("a second time", [&] {
    if (Reaches(draw)) Tap(draw);
    if (Sees(kYes)) Tap(kYes);
    Seconds(0.5);
    return asked() == 2;
  });
}

TEST_F(Shopping, TheZodiacShopAndBirthdaysAgreeOnTheSignOfEachDay) {
  GoToShop("ConstellationShopWindow");
  WaitFor("ConstellationShopWindow/Right/Page/Grid/Offer1");
  // os.time carries a day beyond the month's end over into the next month, so January 32 becomes
  // February 1 and the loop walks through the year. Noon keeps a shift of the clock by an hour
  // from changing the date. Days that differ are returned as text such as "21.3. ", so a failure
  // names them. The literals join without line breaks, which is why each piece ends in a blank.
  EXPECT_EQ(Lua("local differing = '' "
                "for day = 1, 365 do "
                "  local date = os.date('*t', os.time { year = os.date('*t').year, month = 1, day = day, "
                "hour = 12 }) "
                "  local ofBirth = Profile.StarSign(Profile.SignOf(date.day, date.month)) "
                "  if ConstellationManager.Instance:GetConstellation(date.yday) ~= ofBirth then "
                "    differing = differing .. date.day .. '.' .. date.month .. '. ' "
                "  end "
                "end "
                "return differing")
                .To<std::string>(),
            "");
}

TEST_F(Shopping, BuyingAZodiacOfferKeepsTheChoiceAfterANewDraw) {
  const std::string shop = "ConstellationShopWindow/Right/", offer = shop + "Page/Grid/Offer1/Buy";
  server.Do([&] {
    Server::Wallet::Give(server, usersn, MONEYTYPE::MCASH, 500);
    for (int shard : {100046, 100047, 100048}) Server::Bag::Give(server, usersn, shard, 99);
  });
  GoToShop("ConstellationShopWindow");
  WaitFor(offer);
  // Notes which offer stands in first place before the new draw, for comparison with what is
  // finally requested.
  const int chosen =
      WaitFor(shop + "Page/Grid/Offer1")->Get<ConstellationShopItemInfo>()->_ExhchangeData->shopid;
  {
    // Holds back the server's messages while it lives. The question is thus opened on the old
    // offer although the draw is already requested, and the new offers come in beneath it when the
    // block ends.
    const HeldServerMessages newDraw(*this);
    Tap(shop + "Redraw");
    Tap(kYes);
    Seconds(0.5);
    Tap(offer);
    WaitFor(kYes);
  }
  Seconds(1);
  // Yes must buy what the question was about, not the offer that has since moved into first place.
  Tap(kYes);
  Until("her choice", [&] { return !server.Received<CS_PacketItemExchangeReq>().empty(); });
  EXPECT_EQ(server.Received<CS_PacketItemExchangeReq>()[0]->exchangeshopid, chosen);
}

TEST_F(Shopping, GoldIsPaidOnceDespiteHighLatency) {
  const std::string exchange = "MoneyExchangeWindow/ButtonExchange";
  server.Do([&] { Server::Wallet::Give(server, usersn, MONEYTYPE::MCASH, 5'000); });
  Until("her diamonds", [] { return Me().Diamond > 5'000; });
  Tap("/TopUI/Riches/Riches/Gold");
  WaitFor(exchange);
  DelayAnswers();
  Seconds(12);  // times the next update to arrive while the purchase is pending
  // This single diamond brings a change of balance that has nothing to do with the purchase, and
  // the client must not take it for the answer.
  server.Do([&] { Server::Wallet::Give(server, usersn, MONEYTYPE::MCASH, 1); });
  Seconds(8);
  const Vector2 button = PointOf(WaitFor(exchange));
  // Four taps on the same point, 3.5 seconds apart, fall into the time in which the answer is
  // still on its way. Together they may send one request.
  for (int i = 0; i < 4; ++i) {
    Tap(button);
    Seconds(3.5);
  }
  Until("her gold", [&] { return !Sees(exchange); });
  EXPECT_EQ(server.Received<CS_PacketItemShopBuyReq>().size(), 1);
}

// An item record that arrived just before the gift must not confirm it.
TEST_F(Shopping, AGiftIsPaidOnceDespiteHighLatency) {
  Guest ada(server, "Ada");
  FollowPlayer(ada.usersn);
  AddToCart(1);
  Tap(kShop + "Cart");
  Tap(kCart + "Give");
  Tap(kYes);
  ChooseFriend("GiftGiving", ada.usersn);
  DelayAnswers();
  server.Do([&] { Server::Bag::Give(server, usersn, 100007, 1); });
  Seconds(20);
  const std::string give = "GiftGiving/Mask/BtnOk";
  // Taps again whenever the button is within reach. If the form freed it before the delayed answer
  // came, a second gift would be sent and the count below would be 2.
  Until(
      "the gift",
      [&] {
        if (Reaches(give)) Tap(give);
        return !Sees("GiftGiving");
      },
      60);
  EXPECT_EQ(server.Received<CS_PacketItemShopSendReq>().size(), 1);
}

TEST_F(Shopping, AfterReconnectingTheGoldDialogReportsItsPayment) {
  const std::string exchange = "MoneyExchangeWindow/ButtonExchange";
  server.Do([&] { Server::Wallet::Give(server, usersn, MONEYTYPE::MCASH, 5'000); });
  Until("her diamonds", [] { return Me().Diamond > 5'000; });
  const int gold = Me().Gold;
  Tap("/TopUI/Riches/Riches/Gold");
  WaitFor(exchange);
  // Keeps one payment without an answer until the dialog calls it late. What meanwhile does
  // happens in the same step that lets messages through again, so it is in place before the line
  // is cut.
  auto losesLine = [&](const std::function<void()>& meanwhile = [] {}) {
    server.Do([&] { server.between = [](auto&, auto&) {}; });
    Tap(exchange);
    WaitFor("MoneyExchangeWindow/Busy/Late", 3);
    // While a payment is open, Escape must neither close the dialog nor bring up the question
    // about quitting.
    Input::PostKey(Key::Escape);
    Seconds(0.3);
    EXPECT_TRUE(Sees(exchange) && !Sees("QuitAppWindow"));
    Shot("paying");
    server.Do([&] {
      server.between = nullptr;
      meanwhile();
    });
    server.CutLines();
  };
  server.Replace<CS_PacketItemShopBuyReq>([](auto&, auto&) {});  // loses the request
  losesLine();
  Until("a second chance", [&] { return Reaches(exchange); });
  EXPECT_EQ(Text("TopUI/Tips/Tip(Clone)"), "That did not work. Please try again.");
  EXPECT_EQ(Me().Gold, gold);
  const auto asked = server.Received<CS_PacketItemShopBuyReq>().back()->shopbatch;
  // The price is worked out from the recorded request, as the offer's cost times the number
  // bought, so it always matches what the dialog asked for.
  const int price = server.catalogue.Offer(asked->shopid[0])->cost * asked->buycnt[0];
  // The balance falls by exactly the price although nothing was bought. The client must still
  // report a failure.
  losesLine([&] {  // Juno spends the same amount elsewhere
    Server::Wallet::Pay(*server.FindPlayer(usersn), MONEYTYPE::MCASH, price,
                        ret_error_code::ERROR_OPERATE_FAILED);
  });
  Until("a second chance", [&] { return Reaches(exchange); });
  EXPECT_EQ(Text("TopUI/Tips/Tip(Clone)"), "That did not work. Please try again.");
  server.Restore<CS_PacketItemShopBuyReq>();
  // The reverse case: the purchase is paid and the same amount comes back, so the balance looks
  // untouched. The dialog must nevertheless close as paid.
  losesLine([&] { Server::Wallet::Give(server, usersn, MONEYTYPE::MCASH, price); });  // loses only the answer
  Until("her gold", [&] { return !Sees(exchange); });
  EXPECT_GT(Me().Gold, gold);
}

TEST_F(Shopping, HornsCanBeBoughtAfterReconnecting) {
  constexpr int kSmallHorn = 100051;
  const std::string buy = "HornWindow/Container/SpriteItem1/ButtonBuy";
  UIManager::OpenWindow("HornWindow", {kSmallHorn});
  server.Replace<CS_PacketItemShopBuyReq>([](auto&, auto&) {});  // loses the request
  Tap(buy);
  // The button is blocked right after the tap, before any answer or timeout.
  EXPECT_FALSE(Reaches(buy));
  server.CutLines();
  Until("a second chance", [&] { return Reaches(buy); });
  server.Restore<CS_PacketItemShopBuyReq>();
  Tap(buy);
  Until("five horns", [&] { return BagDataManager::Instance().GetItemNum(kSmallHorn) == 5; });
  Until("its end", [&] { return !Sees("HornWindow"); });

  // Buys once more over a slow line, so news of these horns may still be on its way when the next
  // request is lost. It must not be taken for that request's success.
  DelayAnswers();
  UIManager::OpenWindow("HornWindow", {kSmallHorn});
  Tap(buy);
  Until("its end", [&] { return !Sees("HornWindow"); });
  LoseRequest<CS_PacketItemShopBuyReq>(*this, [&] {  // loses the request before Juno's bag is updated
    UIManager::OpenWindow("HornWindow", {kSmallHorn});
    Tap(buy);
    server.Do([&] { server.between = nullptr; });
  });
  WaitForTip(*this, "That did not work. Please try again.");
  Until("another chance", [&] { return Reaches(buy); });
}

TEST_F(Shopping, MissingGoldCanBeExchangedWhileBuyingRides) {
  constexpr int kScooter = 23001, kDrum = 23002;
  server.Do([&] {
    // Without any gold, Pay leads to the exchange dialog instead of a purchase.
    Server::Players::Base(server, usersn).gcash = 0;
    Server::Players::SendPlayerValues(server, usersn);
  });
  Tap(kShop + "Shelves/Tabs/Things");
  Tap(kShop + "Shelves/Tabs/Words/item_01");
  Seconds(0.5);
  // C++ leaves open which of the two calls runs first, but each code still belongs to its own
  // place on the shelf.
  EXPECT_EQ(std::pair(AddToCart(6), AddToCart(7)), std::pair(kScooter, kDrum));
  Tap(kShop + "Cart");
  Tap(kCart + "Pay");
  Tap("MoneyExchangeWindow/Option1");
  Tap("MoneyExchangeWindow/ButtonExchange");
  Until("the gold", [] { return Me().Gold > 0; });
  // The cart must keep its rides through the exchange, as this second Pay buys what is still in
  // it.
  Tap(kCart + "Pay");
  Until("the drum", [] { return Owns(kDrum); });
}

// Here the line stays up but no answer comes. The client has to ask for the outcome itself: first
// nothing was sold, then the sale was made.
TEST_F(Shopping, AnUnansweredPurchaseEndsInTheServersState) {
  auto& cart = RoleManager::Instance().Cart->CartItems;
  const int gold = Me().Gold, hair = AddToCart(0);
  Tap(kShop + "Cart");
  const int price = std::stoi(Text(Format("{0}Lines/View/Grid/{1}/Price", kCart, hair)));
  server.Replace<CS_PacketItemShopBuyReq>([](auto&, auto&) {});  // loses the request
  Tap(kCart + "Pay");
  EXPECT_FALSE(Reaches(kCart + "Pay"));
  WaitFor("CartWindow/Busy/Late", 4);
  Shot("late");
  // A longer limit than usual, because the client first has to give up waiting for the answer.
  Until("a second chance", [&] { return Reaches(kCart + "Pay"); }, 20);
  EXPECT_EQ(std::pair(cart.size(), Me().Gold), std::pair(std::size_t{1}, gold));

  server.Replace<CS_PacketItemShopBuyReq>([=](Session& player, auto&) {  // sells the item, sends no answer
    // The sale leaves the item, the payment and the granted request on the server. The handler
    // runs later than this statement, so it holds hair and price by value.
    Server::Bag::Give(player.server, player.usersn, hair, 7);
    Server::Wallet::Pay(player, MONEYTYPE::GCASH, price, {});
    player.StoreGrantedRequest();
  });
  Tap(kCart + "Pay");
  Seconds(2);
  // The 5,000 gold hides the price in the balance, so the drop alone cannot tell the client that
  // it has paid.
  server.Do([&] { Server::Wallet::Give(server, usersn, MONEYTYPE::GCASH, 5'000); });
  Until("the purchase", [&] { return cart.empty() && Owns(hair); }, 20);
}

TEST_F(Shopping, TheCartAcceptsOnlyItsOwnAnswerEvenIfLate) {
  auto& cart = RoleManager::Instance().Cart->CartItems;
  auto pay = [&] {
    AddToCart(0);
    Tap(kShop + "Cart");
    Tap(kCart + "Pay");
  };
  // Hands an encoded answer straight to the client's dispatcher, so the test decides when it comes
  // and which goods it names.
  auto hear = [](std::shared_ptr<ShopBatch> goods) {
    auto answer = Message::New<CS_PacketItemShopBuyRes>();
    answer->shopbatch = goods;
    Client::Dispatcher().Dispatch(answer->kFamily, answer->kMessage, Bytes(answer->Encode()));
  };
  server.Replace<CS_PacketItemShopBuyReq>([](auto&, auto&) {});
  pay();
  Until("the request", [&] { return !server.Received<CS_PacketItemShopBuyReq>().empty(); });
  const auto asked = server.Received<CS_PacketItemShopBuyReq>().front()->shopbatch;
  // An answer about other goods, shopid 1, must leave the cart as it is. The answer that repeats
  // the requested batch counts even five seconds later.
  auto others = std::make_shared<ShopBatch>();
  others->shopid = {1};
  hear(others);
  EXPECT_EQ(cart.size(), 1u);
  Seconds(5);
  hear(asked);
  EXPECT_TRUE(cart.empty());

  Seconds(1);
  pay();
  // The empty handler is still in place, so no answer will come for this second purchase either.
  UIManager::CloseWindow("CartWindow", true);  // the window that awaits the answer is closed
  EXPECT_TRUE(cart.empty());
}

TEST_F(Shopping, AnItemOwnedForeverGoesIntoTheCartOnlyAsAGift) {
  const int hair = TryOn(0);
  server.Do([&] { Server::Bag::Give(server, usersn, hair, Server::Bag::kForEver); });
  Until("the hair", [&] { return Owns(hair); });
  AddToCart(0);
  Tap(kShop + "Cart");
  Tap(kCart + "Pay");
  // This is OKOne, the single button of a plain notice. There is nothing to agree to, since the
  // purchase is refused outright and no request may be sent.
  WaitFor(kYes + "One");
  EXPECT_EQ(Text("MessageBoxWindow/Mask/Background/Others/LabelTitle"), "Yours") << "what it is about";
  Tap(kYes + "One");
  EXPECT_TRUE(server.Received<CS_PacketItemShopBuyReq>().empty());
  // The refused item is still in the cart and can be given to a friend instead.
  Tap(kCart + "Give");
  Tap(kYes);
  WaitFor("GiftGiving");
}

TEST_F(Shopping, BuyingAnOwnedPetOrSkinAgainAsksForConfirmation) {
  constexpr int kPanda = 24041, kCrystal = 100201, kTone = 22002;
  server.Do([&] {
    // The skin is set as her default one and not put into her bag, yet the shop must treat it as
    // hers.
    Server::Players::Base(server, usersn).defaultskin = kTone;
    Server::Players::SendPlayerValues(server, usersn);
    Server::Bag::Give(server, usersn, kPanda, 1);
    Server::Wallet::Give(server, usersn, MONEYTYPE::MCASH, 200);
  });
  Until("the panda", [] { return PetManager::Instance().petExist(kPanda); });
  // Opens a shelf, finds the cell that shows the code, checks its ownership label and returns its
  // place for AddToCart or TryOn. The item has to be on that shelf, since the cell found is read
  // without a further check.
  auto findIts = [&](const char* shelf, int code, const char* mark = "Yours") {
    Tap(kShop + "Shelves/Tabs/Things");
    Tap(kShop + "Shelves/Tabs/Words/" + shelf);
    Seconds(0.5);
    auto& cells = Shelves().loopSrollView->itemsList;
    const auto cell = std::ranges::find_if(cells, [&](auto& each) {
      return each->itemObj->template Get<ShopItemInfo>()->_ItemData->ID == code;
    });
    EXPECT_EQ((*cell)->itemObj->template Get<ShopItemInfo>()->labObtain->Text(), mark);
    return static_cast<std::size_t>(cell - cells.begin());
  };

  AddToCart(findIts("item_01", kPanda));
  Tap(kShop + "Cart");
  Tap(kCart + "Pay");
  WaitFor(kYes);
  Shot("a_second_panda");
  Tap("MessageBoxWindow/Mask/Background/Cancel");
  EXPECT_TRUE(server.Received<CS_PacketItemShopBuyReq>().empty());
  Tap(kCart + "Pay");
  Tap(kYes);
  // A second panda does not become a second pet but is turned into 15 crystals.
  Until("crystals", [] { return BagDataManager::Instance().GetItemNum(kCrystal) == 15; });
  Tap("PetResolveWindow/Mask/Board/btn_ok");

  constexpr int kOther = 22004;
  // She does not own this skin, hence the empty mark. Two of it in one cart are already more than
  // she needs and raise the question.
  for (int taps = 0; taps < 2; ++taps) AddToCart(findIts("item_03", kOther, ""));
  Tap(kShop + "Cart");
  Tap(kCart + "Pay");
  EXPECT_EQ(Text("MessageBoxWindow/Mask/Background/Board/Label"), "Buy more than you need? Chestnut Skin");
  Tap("MessageBoxWindow/Mask/Background/Cancel");
  Tap(Format("{0}Lines/View/Grid/{1}/Remove", kCart, kOther));
  Tap(kCart + "Close");

  TryOn(findIts("item_03", kTone));
  Tap(kShop + "Look");
  Tap(kLook + "Pay");
  EXPECT_EQ(Me().Gold, 52'000u) << "the skin that she has costs nothing";
}

TEST_F(Shopping, SpecialShopsMarkOwnedItems) {
  // Looks only at visible offers whose amount reads Forever. The amount's node has a different
  // name in each shop and is therefore passed in.
  auto marks = [](const std::string& shelf, const char* amount) {
    std::map<std::string, bool> shown;  // cell name -> true if its item is marked as owned
    for (Node* cell : World::Find(shelf)->Children())
      if (cell->IsActive() && cell->Need(amount)->Need<Label>()->Text() == "Forever")
        shown[cell->name] = cell->Need("Owned")->IsActive();
    return shown;
  };
  const std::string points = "LotteryShopWindow/Page/Grid";
  GoToShop("LotteryShopWindow");
  // Nothing is marked before the gifts. The comparison also fixes which offers are lasting ones:
  // 104 to 107.
  EXPECT_EQ(marks(points, "Amount"),
            (std::map<std::string, bool>{{"104", false}, {"105", false}, {"106", false}, {"107", false}}));
  constexpr int kVarsity = 20564, kStageSuit = 20055, kSailorTop = 20626, kParade = 20084, kBackpack = 21063;
  server.Do([&] {
    for (int code : {kVarsity, kStageSuit, kSailorTop, kParade, kBackpack})
      Server::Bag::Give(server, usersn, code, Server::Bag::kForEver);
  });
  // Offer 105 is the varsity, so its mark shows that the gifts have arrived. If the cell is
  // missing for a moment, operator[] yields false and the wait simply goes on.
  Until("the varsity's mark", [&] { return marks(points, "Amount")["105"]; });
  Tap(points + "/105/Buy");
  Seconds(0.5);
  EXPECT_FALSE(Sees("MessageBoxWindow")) << "nobody is asked to pay for what is refused";
  Tap("LotteryShopWindow/TopLeft/Back");
  GoToShop("MysteryShopWindow");
  const auto mystery =
      marks("MysteryShopWindow/Mask/BottomRight/Background/Board/DragablePanel/Grid", "numLabel");
  // Without this check the loop below would pass even if no lasting offer were shown.
  EXPECT_FALSE(mystery.empty());
  for (auto& [offer, isMarked] : mystery) EXPECT_TRUE(isMarked) << offer;
  Tap("MysteryShopWindow/Mask/TopLeft/Return");

  GoToShop("Sale");
  const std::string offer = kShop + "Sale/View/Grid/Offer1";
  EXPECT_EQ(Text(offer + "/Limit"), "Forever");
  // The item is read from the cell, so the test does not depend on which one is on sale.
  const int onSale = WaitFor(offer)->Need<ShopSaleItemInfo>()->_ItemData->ID;
  server.Do([&] { Server::Bag::Give(server, usersn, onSale, Server::Bag::kForEver); });
  Until("it", [&] { return Owns(onSale); });
  GoToShop("Sale");
  Until("its mark", [&] { return Text(offer + "/Limit") == "Yours"; });
}
