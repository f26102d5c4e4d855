// Tests content releases while players are online.
#include "client/config/rows/draws.hpp"
#include "client/config/rows/events.hpp"
#include "client/config/rows/gift_codes.hpp"
#include "client/config/rows/guilds.hpp"
#include "client/config/rows/rankings.hpp"
#include "client/config/rows/shops.hpp"
#include "client/config/rows/songs.hpp"
#include "client/model/babies/baby_manager.hpp"
#include "client/model/chat/chat_manager.hpp"
#include "client/model/guilds/guild_manager.hpp"
#include "client/model/pets/pet_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/songs/music_manager.hpp"
#include "client/protocol/messages/babies.hpp"
#include "client/protocol/messages/blessings.hpp"
#include "client/protocol/messages/claw_machine.hpp"
#include "client/protocol/messages/couple_house.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "client/protocol/messages/login.hpp"
#include "client/protocol/messages/lottery.hpp"
#include "client/protocol/messages/mail.hpp"
#include "client/protocol/messages/offers.hpp"
#include "client/protocol/messages/pets.hpp"
#include "client/protocol/messages/prices.hpp"
#include "client/protocol/messages/rewards.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/shop/shelves/shop_sale_item_info.hpp"
#include "client/ui/window_rows.hpp"
#include "client/world/avatar/role.hpp"
#include "engine/data/json.hpp"
#include "engine/widgets/input_field.hpp"
#include "server/babies/babies.hpp"
#include "server/claw/claw_kept.hpp"
#include "server/guilds/guilds.hpp"
#include "server/pets/pets.hpp"
#include "server/pets/pets_kept.hpp"
#include "server/rooms/rooms.hpp"
#include "server/rooms/stars_kept.hpp"
#include "server/social/social_kept.hpp"
#include "server/tasks/tasks_kept.hpp"
#include "server/wishes/wishes_kept.hpp"
#include "tests/client/couples/in_love.hpp"
#include "tests/client/releasing.hpp"
#include "tests/client/shop/shopping.hpp"
#include "tests/server/handler_replacement.hpp"
#include "tools/journey/claw_player.hpp"
#include "tools/journey/journeys.hpp"

using namespace Qm;

namespace {

// Shop IDs in this file append a digit for the choice to the item's number, so the kite's first
// offer is 990001 * 10 + 1 = 9900011. Tests that sell the kite build its offers that way, and
// BuyItem relies on the same rule.
constexpr int kKite = 990001;  // an item that a release adds

// Pairs the shopping fixture with releases and with waits that look at different places:
// WaitForOffer reads the price table in the client's Lua, while KnowsLatestPrices asks the server
// whether it would charge this player. A test picks the wait by whose view of the release its next
// step depends on.
struct ReleaseJourney : Releasing<Shopping> {
  ret_error_code BuyItem(Guest& guest, int thing) {
    // Buys one unit through a raw request from the guest, so no cart or window takes part and the
    // result code is the server's own decision. The two lists of the batch belong together by
    // position, so they must have the same length. For item 27001 the request names offer 270011.
    return guest
        .Ask<CS_PacketItemShopBuyRes, CS_PacketItemShopBuyReq>([&](auto& request) {
          request.shopbatch = std::make_shared<ShopBatch>();
          request.shopbatch->shopid = {thing * 10 + 1};
          request.shopbatch->buycnt = {1};
        })
        ->res;
  }
  void WaitForOffer(int shopID) {
    // Polls the client rather than the server's catalogue, so a test goes on once the client
    // itself can find a price for the offer. The argument is a shop ID such as 9900011, not an
    // item number.
    Until("the new offer", [&] { return Lua(Format("return Prices.Of({0}) ~= nil", shopID)).To<bool>(); });
  }
  bool KnowsLatestPrices() {
    bool may = false;
    server.Do([&] {
      // This is more than a query, as nothing here puts the old number back afterwards. With the
      // highest possible reading, MayCharge cannot pass merely because the server has no newer
      // prices than the client has confirmed.
      server.catalogue.readings.latest = INT32_MAX;  // as if the server had just read new prices
      may = server.MayCharge(*server.FindPlayer(usersn));
    });
    return may;
  }
  void ReleaseNow(const std::function<void(Catalogue&)>& change) {  // returns once the client has the release
    Release(change);
    Seconds(1.1);  // the server checks for releases each second
    // The check has to come after the pause. Before the server has read the release, the client
    // could still count as up to date with the previous prices, and the wait would end at once.
    Until("the new prices", [&] { return KnowsLatestPrices(); });
  }
};

// Covers both sides of a price change: the player's open cart must close without a payment, and a
// guest whose game has not confirmed the new prices must be refused. After that the player buys at
// the new price, which shows that the refusal does not last.
TEST_F(ReleaseJourney, PurchasesAtOutdatedPricesAreRefused) {
  Tap(kShop + "Shelves/Tabs/Words/item_01");
  // AddToCart returns the number of the item it has put in the cart, which serves below both for
  // finding offers and for naming lines of the cart. Gold is read before the release, so the later
  // checks compare differences and do not depend on what the player starts with.
  const int thing = AddToCart(1), other = AddToCart(2), gold = Me().Gold;
  Tap(kShop + "Cart");
  // A line in the cart is named after its item's number, so the same path finds the line again
  // once the cart has been closed and reopened.
  const std::string price = Format("{0}Lines/View/Grid/{1}/Price", kCart, thing);
  const int before = std::stoi(Text(price));
  Guest ada(server, "Ada");
  // Ada gets plenty of gold before the release, so that her refusal below cannot come from an
  // empty purse.
  server.Do([&] { Server::Wallet::Give(server, ada.usersn, MONEYTYPE::GCASH, 50'000); });

  // One release carries three changes at once: the first item costs three times as much, the
  // second loses its offers, and a kite appears that has no offer at all. The kite matters at the
  // end of the test, when the server puts it in the player's bag.
  Release([&](Catalogue& all) {
    for (auto& offer : all.offers)
      if (offer->item == thing) offer->cost *= 3;
    std::erase_if(all.offers, [&](auto& offer) { return offer->item == other; });
    auto& kite = *all.items.emplace_back(std::make_shared<CatalogueItem>());
    kite.id = kKite, kite.name = "Kite", kite.type = 1;
  });
  // The closing cart also shows that the release has got through the server to the client. Ada's
  // request must wait for that, as a purchase made before the server has read the release would
  // still go through at the old price.
  Until("that the cart with the old price closes", [&] { return !Sees("CartWindow"); });
  Shot("new_prices");
  EXPECT_EQ(Me().Gold, gold);
  EXPECT_EQ(BuyItem(ada, thing), ret_error_code::ERROR_SHOP_BUY_UNKNOWN) << "her game shows the old prices";

  // The release has closed the shop along with the cart, so the player has to enter it again from
  // the community page. The cart's contents outlive this: the first item is still there, at the
  // new price.
  Until("the shop", [&] { return Reaches("CommunityWindow/BottomRight/ShopWindow"); });
  Tap("CommunityWindow/BottomRight/ShopWindow");
  Tap(kShop + "Cart");
  // If the line read 40 before, it must read 120 now, and the same 120 must leave the purse when
  // she pays.
  EXPECT_EQ(std::stoi(Text(price)), 3 * before);
  EXPECT_FALSE(Sees(Format("{0}Lines/View/Grid/{1}", kCart, other))) << "it is no longer for sale";
  Tap(kCart + "Pay");
  Until("the purchase", [&] { return Owns(thing); });
  EXPECT_EQ(Me().Gold, gold - 3 * before);

  const int things = BagDataManager::Instance().Size();
  // The server can give an item that the client's catalogue lacks. The number of entries in the
  // client's bag must then stay the same, and the two seconds leave time for an unwanted entry to
  // turn up.
  server.Do([&] { Server::Bag::Give(server, usersn, kKite, 1); });
  Seconds(2);
  EXPECT_EQ(BagDataManager::Instance().Size(), things) << "this game does not know it yet";
}

// Taps Pay in the short time between the client's fetch of a release and the closing of the cart.
// The first round changes the prices of other items, so the purchase must go through and empty the
// cart. The second changes her own items, so nothing may be paid and what is still for sale must
// stay in the cart.
TEST_F(ReleaseJourney, PayingAsTheCartClosesKeepsOnlyUnboughtItems) {
  auto& cart = RoleManager::Instance().Cart->CartItems;
  int place = 0;
  // Slows the line down, which widens the gap between the client's request for the new tables and
  // their arrival. The tap on Pay has to fall into that gap.
  line.value().delay = 0.5;
  for (bool isHers : {false, true}) {
    const int thing = AddToCart(++place), other = AddToCart(++place), gold = Me().Gold;
    Tap(kShop + "Cart");
    WaitFor(kCart + "Pay");
    // Requests from earlier releases are still in the record, so the test notes their count and
    // waits for it to grow. Waiting for a non-empty record would end at once in the second round.
    const auto asked = server.Received<CS_PacketBinFileReq>().size();
    Release([&](Catalogue& all) {
      // The comparison with isHers picks opposite sets of offers in the two rounds. With false, an
      // offer of neither item matches and gets dearer; with true, an offer of one of her two items
      // does. One unit more is enough, as any difference makes the price outdated.
      for (auto& offer : all.offers)
        if ((offer->item == thing || offer->item == other) == isHers) ++offer->cost;
      if (isHers) std::erase_if(all.offers, [&](auto& offer) { return offer->item == other; });
    });
    Until("that her game fetches it", [&] { return server.Received<CS_PacketBinFileReq>().size() > asked; });
    Tap(kCart + "Pay");
    Tap("CommunityWindow/BottomRight/ShopWindow");  // reopens the shop after it has closed
    // In the second round `other` has been withdrawn as well, so `thing` alone remains. In the
    // first round both were bought and the cart is empty. The gold must agree with this: it falls
    // in the first round and stays in the second.
    EXPECT_EQ(cart, isHers ? std::vector{thing} : std::vector<int>{});
    EXPECT_EQ(Me().Gold < gold, !isHers);
    Seconds(1);
  }
}

// Adds two offers while the player has something in her cart: one for a kite that the client does
// not know, one for an item that already exists but had no offer. Neither changes a price she may
// have seen, so she must be able to pay without entering the shop again.
TEST_F(ReleaseJourney, ANewItemDoesNotCloseTheShop) {
  constexpr int kFestival = 180000;  // a board for the personal page, not sold before
  Tap(kShop + "Shelves/Tabs/Words/item_01");
  const int thing = AddToCart(1);
  Release([&](Catalogue& all) {
    auto& kite = *all.items.emplace_back(std::make_shared<CatalogueItem>());
    kite.id = kKite, kite.name = "Kite", kite.type = 1;
    for (int sold : {kKite, kFestival}) {
      auto& offer = *all.offers.emplace_back(std::make_shared<CatalogueOffer>());
      offer.shopID = sold * 10 + 1, offer.item = sold, offer.cost = 50, offer.times = 1;
    }
  });
  WaitForOffer(kKite * 10 + 1);
  // Leaves time for the shop to close. If it did, the tap on the cart's button below would have
  // nothing to hit, and the test would fail there.
  Seconds(1);
  Tap(kShop + "Cart");
  Tap(kCart + "Pay");
  Until("the purchase", [&] { return Owns(thing); });
}

// Pays directly after each of four releases that leave the item in the cart alone: a tuning value,
// the price of a wish, the price of another item, and a new item with its offer. Each payment must
// be answered with success, not with a request to look at the prices again.
TEST_F(ReleaseJourney, APurchaseAfterAnUnrelatedReleaseIsNotRefused) {
  constexpr int kScooter = 23001;
  const std::string tip = "/TopUI/Tips/Tip(Clone)";
  // Returns a reference into the catalogue, so a release can raise the value in place. The name
  // has to exist there, as the result of the search is dereferenced directly.
  auto value = [](Catalogue& all, const char* name) -> CatalogueValue& {
    return **std::ranges::find(all.values, name, &CatalogueValue::name);
  };
  const std::function<void(Catalogue&)> kReleases[] = {
      [&](auto& all) { ++value(all, "TAIKO_HIT_RANK").value; },
      [&](auto& all) { ++value(all, "WISH_COST_COIN").value; },
      [&](auto& all) { ++(*std::ranges::find(all.offers, kScooter, &CatalogueOffer::item))->cost; },
      [&](auto& all) {
        auto& kite = *all.items.emplace_back(std::make_shared<CatalogueItem>());
        kite.id = kKite, kite.name = "Kite", kite.type = 1;
        auto& offer = *all.offers.emplace_back(std::make_shared<CatalogueOffer>());
        offer.shopID = kite.id * 10 + 1, offer.item = kite.id, offer.cost = 50, offer.times = 1;
      }};
  int place = 0;
  for (auto& release : kReleases) {
    const int thing = AddToCart(++place);
    Tap(kShop + "Cart");
    Seconds(1.3);  // lets the server read the previous release first
    // No wait stands between the release and the tap on Pay, as the purchase is meant to meet the
    // release while it is still on its way.
    Release(release);
    Tap(kCart + "Pay");
    Until("an answer", [&] { return Sees(tip); });
    EXPECT_TRUE(Text(tip).starts_with("Bought!")) << Text(tip);
    // The tip has to vanish before the next round. Otherwise the next wait for an answer would
    // find this one and check the wrong purchase.
    Until("the purchase", [&] { return Owns(thing) && !Sees(tip); });
  }
}

// A purchase can be outdated although its price is the same, because what the buyer gets for it
// has changed. One release raises four such values, and four requests that each depend on one of
// them must be refused. The rose at the end depends on none of them and must be sold.
TEST_F(ReleaseJourney, PurchasesWithOutdatedBenefitsAreRefused) {
  constexpr int kRose = 27001, kInDiamonds = 1;
  Guest ada(server, "Ada"), ben(server, "Ben"), cleo(server, "Cleo");
  int forDiamonds = 0, couple = 0;
  server.Do([&] {
    // The couple must be in its wedding for Ada to open a wedding room and for Cleo to send a
    // blessing. Both payers get money in both currencies, so that a refusal cannot come from a
    // lack of it.
    couple = Server::Couples::Join(server, ada.usersn, ben.usersn, "Us");
    Server::Couples::Get(server, couple).status = COUPLE_STATUS::COUPLE_STATUS_WEDDING;
    for (auto money : {MONEYTYPE::GCASH, MONEYTYPE::MCASH})
      for (int payer : {ada.usersn, cleo.usersn}) Server::Wallet::Give(server, payer, money, 50'000);
    Server::Players::Base(server, cleo.usersn).vip = 9;
    // Looks for a garment whose offer is paid in diamonds. Later matches overwrite earlier ones,
    // so the last one counts; any of them would do. If there were none, the item number would stay
    // 0.
    for (auto* garment : server.catalogue.Items(1))
      if (auto offer = server.catalogue.OfferOf(garment->id); offer && offer->costType == kInDiamonds)
        forDiamonds = garment->id;
  });
  Release([](Catalogue& all) {
    for (auto* name : {"WEALTHEXP_EXCHANGE1", "MARRIAGE_ROOM_NUM_N", "BAG_POCKET", "BLESS_GOT"})
      ++(*std::ranges::find(all.values, name, &CatalogueValue::name))->value;
  });
  // The guests send bare requests and have no windows to watch, so the test simply waits until the
  // server has had time to read the release.
  Seconds(1.1);
  const auto garden = ada.Ask<CS_PacketRoomCreateRes, CS_PacketRoomCreateReq>(
      [](auto& request) { request.roomkind = ROOMKIND::ROOMKIND_WEDDING; });
  EXPECT_EQ(garden->res, ret_error_code::ERROR_SHOP_BUY_UNKNOWN) << "its seats count, too";
  // A refused request must leave nothing behind, so Ada may not be in a room now. A room opened
  // before the price check would show up here.
  server.Do([&] { EXPECT_FALSE(Server::Rooms::Of(*server.FindPlayer(ada.usersn))); });
  const auto pocket = ada.Ask<CS_PacketItemBuyBagRes, CS_PacketItemBuyBagReq>();
  EXPECT_EQ(pocket->res, ret_error_code::ERROR_SHOP_BUY_UNKNOWN) << "and so does what it holds";
  EXPECT_EQ(BuyItem(ada, forDiamonds), ret_error_code::ERROR_SHOP_BUY_UNKNOWN)
      << "diamonds count for her wealth";
  const auto wish = cleo.Ask<CS_PacketBlessRes, CS_PacketBlessReq>(
      [&](auto& request) { request.coupleid = couple, request.content = "To you both"; });
  EXPECT_EQ(wish->res, ret_error_code::ERROR_SHOP_BUY_UNKNOWN) << "read behind the payment";
  // This is the counterpart to the refusals above: the same guest, with the same outdated prices,
  // still gets what the release has not touched.
  EXPECT_EQ(BuyItem(ada, kRose), ret_error_code{});
}

// Draws the line from the other side: data that a purchase merely passes on its way must not block
// it. Changed task values do not stop a rose, a dearer offer in the sale does not stop its
// neighbour, and changed chat rows do not stop a wedding room.
TEST_F(ReleaseJourney, ChangedTasksOrOtherOffersDoNotRefuseAPurchase) {
  constexpr int kRose = 27001;
  Guest ada(server, "Ada"), ben(server, "Ben");
  // The sale is fetched before the release, because the release picks the offer to change from
  // this list. Place 1 gets dearer below while place 0 keeps its price, and `buys` refers to the
  // same places.
  const auto sale = ada.Ask<CS_PacketShopZhekouInfoRes, CS_PacketShopZhekouInfoReq>()->shopinfo;
  server.Do([&] {
    const int couple = Server::Couples::Join(server, ada.usersn, ben.usersn, "Us");
    Server::Couples::Get(server, couple).status = COUPLE_STATUS::COUPLE_STATUS_WEDDING;
    for (auto money : {MONEYTYPE::GCASH, MONEYTYPE::MCASH})
      for (int payer : {ada.usersn, ben.usersn}) Server::Wallet::Give(server, payer, money, 50'000);
    Server::Players::Base(server, ben.usersn).vip = 9;
    // With the plan, buying a rose also counts for one of Ada's plan tasks, which brings the
    // changed task value near her purchase. Ben has no plan, so his request to buy one is valid
    // apart from the outdated values.
    server.store.Get<Kept::Growth>(ada.usersn).hasPlan = true;
  });
  Release([&](Catalogue& all) {
    ++(*std::ranges::find(all.values, "TASKS_plan_1_count", &CatalogueValue::name))->value;
    // The comparison is added as a number: an offer of the chosen item costs 1 more, and any other
    // offer costs 0 more, so it keeps its price.
    for (auto& offer : all.offers) offer->cost += offer->item == sale.at(1)->itemcode;
  });
  ReleaseEachRow<ChatSettingInfo>("chat", [](auto& row) { ++row.price; });
  Seconds(1.1);
  auto buys = [&](int place) {
    return ada
        .Ask<CS_PacketShopZhekouBuyRes, CS_PacketShopZhekouBuyReq>(
            [&](auto& request) { request.id = sale.at(place)->id; })
        ->res;
  };
  EXPECT_EQ(BuyItem(ada, kRose), ret_error_code{}) << "a task of her plan counts it";
  EXPECT_EQ(buys(0), ret_error_code{}) << "another offer of the sale has another price";
  EXPECT_EQ(buys(1), ret_error_code::ERROR_SHOP_BUY_UNKNOWN);
  const auto plan = ben.Ask<CS_PacketBuyGrowRes, CS_PacketBuyGrowReq>();
  EXPECT_EQ(plan->res, ret_error_code::ERROR_SHOP_BUY_UNKNOWN) << "what it brings is read behind the payment";
  const auto garden = ada.Ask<CS_PacketRoomCreateRes, CS_PacketRoomCreateReq>(
      [](auto& request) { request.roomkind = ROOMKIND::ROOMKIND_WEDDING; });
  EXPECT_EQ(garden->res, ret_error_code{}) << "who comes in is shown with her pen";
}

// Releases rewards for levels and then three tuning values. The shop must stay open and a guest
// must still be able to buy, as none of these is a price.
TEST_F(ReleaseJourney, ChangingOtherValuesThanPricesClosesNoShop) {
  // Sets a value in the catalogue, adding it if the name is new, and waits until the client
  // reports it. A missing name reads as 0 on the client, so the number passed must differ from
  // both 0 and the present value, or the wait would prove nothing. The last second gives the shop
  // time to close.
  auto set = [&](const char* name, int value) {
    Release([&](Catalogue& all) {
      auto found = std::ranges::find(all.values, name, &CatalogueValue::name);
      auto& entry =
          found != all.values.end() ? **found : *all.values.emplace_back(std::make_shared<CatalogueValue>());
      entry.name = name, entry.value = value;
    });
    Until(name, [&] { return Lua(Format("return GlobalConfig.values.{0} or 0", name)).To<int>() == value; });
    Seconds(1);
  };
  ReleaseEachRow<PlayerLevelInfo>("playerlevellist", [](auto& row) { ++row.gcash; });
  Guest ada(server, "Ada");
  for (auto* tuning : {"TAIKO_HIT_RANK", "SHARED_DANCES_MAX", "TASKS_daily_1_count"}) {
    set(tuning, 21);
    EXPECT_TRUE(Sees(kShop + "Cart")) << tuning;
    EXPECT_EQ(BuyItem(ada, 27001), ret_error_code{}) << tuning;
  }
}

// Runs through pairs of a page and a change, and checks whether the page closes. The two parts
// after the table look at pages that the player left more than a minute ago, whose prices no
// longer count as shown.
TEST_F(ReleaseJourney, OnlyWindowsThatMayShowAnOldPriceClose) {
  constexpr int kScooter = 23001, kRose = 25001;
  // Kept as text, so that an item's number and the name of a value fit the same field of the table
  // below. AddToCart also makes this item's price one that the shop page shows.
  const std::string shown = std::to_string(AddToCart(0));
  const struct {
    const char* page;
    std::string changed;
    bool closes;
  } kCases[] = {{"", shown, true},
                {"", std::to_string(kScooter), false},
                {"", "WISH_COST_COIN", false},
                {"", "BLESS_PRICE", true},  // every page closes, as server answers may show this price
                {"CreateGuildWindow", "CREATE_GUILD", true},
                {"CreateGuildWindow", "WISH_COST_COIN", false},
                {"HornWindow", "HORN_SALE_5", true},
                {"HornWindow", "REELS_GOLD", false},
                {"PresentWindow", std::to_string(kRose), true},
                {"PresentWindow", std::to_string(kScooter), false}};
  // Takes either an item's number or the name of a value. It compares the text with both lists,
  // and since no number equals a name, one of the two loops finds nothing. ReleaseNow returns when
  // the client has the new prices; the extra second leaves time for windows to close.
  auto change = [&](const std::string& what) {
    ReleaseNow([&](Catalogue& all) {
      for (auto& offer : all.offers)
        if (std::to_string(offer->item) == what) ++offer->cost;
      for (auto& value : all.values)
        if (value->name == what) ++value->value;
    });
    Seconds(1);
  };
  for (auto& [page, changed, closes] : kCases) {
    SCOPED_TRACE(Format("{0} {1}", page, changed));
    if (*page) UIManager::OpenWindow(page);
    Seconds(1);
    change(changed);
    EXPECT_EQ(Sees(*page ? page : kShop + "Cart"), !closes);
    // Brings each case back to the same start: a page that stayed open is closed by hand, and the
    // shop is opened again if it went away with the page.
    if (*page && !closes) UIManager::CloseWindow(page, true);
    if (!Sees(kShop + "Cart")) Open("ShopWindow");
  }
  Open("CommunityWindow");
  // The horn page was opened during the table above. Waiting 61 seconds puts that more than a
  // minute back, so a change of the horn's price must leave the shop open now.
  Seconds(61);
  Open("ShopWindow");
  change("HORN_SALE_5");
  EXPECT_TRUE(Sees(kShop + "Cart")) << "she has closed that page long ago";
  Open("CommunityWindow");
  Seconds(61);
  UIManager::OpenWindow("HornWindow");
  // The changed item still lies in the cart, but the player has not looked at the cart or the shop
  // for over a minute. What counts is the price she has seen, not the one in her cart, so the horn
  // page must stay.
  change(shown);
  EXPECT_TRUE(Sees("HornWindow")) << "it lies in the cart, which she has not opened since";
}

// The sale page shows the regular price next to the reduced one, so a change of the regular price
// makes the page outdated as well. The release touches the third choice of the item, which for
// item 27001 would be shop ID 270013.
TEST_F(ReleaseJourney, ChangingARegularPriceClosesTheSalePage) {
  const std::string offer = kShop + "Sale/View/Grid/Offer1";
  GoToShop("Sale");
  const int thing = WaitFor(offer)->Get<ShopSaleItemInfo>()->_ShopData->itemcode;
  ReleaseNow([&](Catalogue& all) {  // raises the permanent price; the shelves show the weekly price
    (*std::ranges::find(all.offers, thing * 10 + 3, &CatalogueOffer::shopID))->cost *= 2;
  });
  Seconds(1);
  EXPECT_FALSE(Sees(offer));
}

// Buying a pet that the player already owns raises a question about the crystals she would get
// instead. The release changes that number while the question is open, so her Yes must not lead to
// a payment.
TEST_F(ReleaseJourney, ADuplicatePetIsNotBoughtAfterItsCrystalsChange) {
  constexpr int kTurtle = 24001;
  // The first turtle comes straight from the server, and the client has to know about it before
  // the purchase. Otherwise the purchase would be an ordinary one, without the question.
  server.Do([&] { Server::Bag::Give(server, usersn, kTurtle, 1); });
  Until("the first", [] { return PetManager::Instance().petExist(kTurtle); });
  Lua(Format("RoleManager.Instance.Cart:AddCartItem({0})", kTurtle));
  Tap(kShop + "Cart");
  Tap(kCart + "Pay");
  WaitFor(kYes);  // a second turtle would turn into crystals
  const int gold = Me().Gold;
  ReleaseEachRow<PetDetail>("petinfo", [](auto& row) { row.num = 1; });
  Until("that the cart closes", [&] { return !Sees("CartWindow"); });
  // The cart has closed, but the answer is given all the same: an agreement to the old number of
  // crystals may not cost any gold.
  Tap(kYes);
  Seconds(1);
  EXPECT_EQ(Me().Gold, gold);
}

// Follows one client through two releases. The first arrives before the task page is opened, so
// the page must show the new goal from the start. The second arrives while the player is being
// asked about the plan, so both the question and the page must go, and the reopened page must show
// the new reward.
TEST_F(ReleaseJourney, OpenClientsShowChangedTaskGoalsAndRewards) {
  const std::string task = "TaskWindow/Page/List/View/Grid/Task1/";
  // Sets a value that exists already and waits until the client's own copy has it. Without the
  // wait, the page could be opened with the old goal and the check for "0/4" would depend on
  // timing.
  auto release = [&](const std::string& name, int value) {
    Release([&](Catalogue& all) {
      (*std::ranges::find(all.values, name, &CatalogueValue::name))->value = value;
    });
    Until(name, [&] { return Lua(Format("return GlobalConfig.values.{0}", name)).To<int>() == value; });
  };
  Open("CommunityWindow");
  release("TASKS_daily_1_goal", 4);
  Tap("CommunityWindow/BottomRight/TaskWindow");
  Until("the first task", [&] { return Text(task + "LabelPrg") == "0/4"; });
  Tap("TaskWindow/Tabs/Growth");
  Tap(task + "Offer/Buy");
  WaitFor(kYes);
  release("TASKS_plan_1_count", 1);
  Until("that she is not asked any more", [&] { return !Sees(kYes) && !Sees("TaskWindow/Page"); });
  Tap("CommunityWindow/BottomRight/TaskWindow");
  Tap("TaskWindow/Tabs/Growth");
  Until("what the plan brings now", [&] { return Text(task + "Thing") == "331"; });
}

// The same idea for couples: a release together with a wait for the client. The tests here look at
// windows outside the shop, such as those for babies, rooms, rings and parting.
struct ReleaseAtHome : Releasing<InLove> {
  void RaiseValues(const char* ending) {  // raises values whose names end with `ending`; waits for the client
    // The test cannot foresee which number PRICES will have after a release, so it notes the one
    // from before and waits for any other. The number has to be read before the release, or the
    // change could slip by.
    auto shown = [] { return Lua("return GlobalConfig.values.PRICES").To<int>(); };
    const int before = shown();
    Release([&](Catalogue& all) {
      for (auto& value : all.values)
        if (value->name.ends_with(ending)) ++value->value;
    });
    Until(ending, [&] { return shown() != before; });
    Seconds(1);
  }
};

// Opens the two baby windows in turn and raises a cost that each of them shows. Both must close,
// although the couple could still pay the new cost.
TEST_F(ReleaseAtHome, BabyWindowsCloseWhenTheirCostsChange) {
  constexpr int kMoonCharm = 920101, kCharms = 6;
  const std::string tasks = "BabyTaskWindow/Mask/BoardRight/bg/task_list/Grid/TaskInfo(Clone)/btn_Start",
                    growth = "BabyGrowthWindow/Mask/BoardRight/layerGrowth/btn_Evolution";
  BecomeCouple(5000);
  Marry();
  Client::Send<CS_PacketBabyAdoptReq>();
  Until("a baby", [] { return !BabyManager::Instance().MyBabyInfo().empty(); });
  server.Do([&] {
    const int couple = Server::Couples::Of(server, usersn);
    Server::Babies::Of(server, couple).front()->level = 5;
    auto& nursery = server.store.Get<Kept::Nursery>(couple);
    // Things and counts belong together by position: entry 0 says that there are 6 moon charms.
    // TellOfChange must come after these edits, as the client learns of them through it.
    nursery.things = {kMoonCharm}, nursery.counts = {kCharms};
    Server::Babies::TellOfChange(server, couple);
  });
  for (auto& [button, needs] : {std::pair(tasks, "BABY_TASK_"), {growth, "BABY_STAGE_1_CHARM_1"}}) {
    // The window's name is the part of the button's path before the first slash, for example
    // BabyTaskWindow. This keeps one entry per case instead of two that could drift apart.
    const std::string window = button.substr(0, button.find('/'));
    Open(window, {BabyManager::Instance().MyBabyInfo().front()->id});
    WaitFor(button);
    Release([&](Catalogue& all) {
      // Values of 6 or more are left alone, so a raised cost is never above the 6 charms in the
      // nursery: 5 becomes 6, and 6 stays. The window then closes because of the change, not
      // because the couple runs short.
      for (auto& value : all.values)
        if (value->name.starts_with(needs) && value->value < kCharms) ++value->value;
    });
    Until("that " + window + " closes", [&] { return !Sees(button); });
  }
}

// Asking for the baby's data is no sign that the player has seen a price, as it happens without a
// baby window being opened. The minute before the shop opens makes sure that nothing shown earlier
// counts any more.
TEST_F(ReleaseAtHome, ABabysDotDoesNotCountAsAShownPrice) {
  BecomeCouple(5000);
  Marry();
  Client::Send<CS_PacketBabyAdoptReq>();
  Until("a baby", [] { return !BabyManager::Instance().MyBabyInfo().empty(); });
  Seconds(61);
  Open("ShopWindow");
  // Fetches the data while the shop is in view. The raised feeding values belong to that data, so
  // if the mere answer counted as shown, the shop would close.
  BabyManager::GetBabyInfo();
  Seconds(1);
  RaiseValues("_FEED");
  EXPECT_TRUE(Sees(kShop + "Cart"));
}

// Two cases in one room. A board that was closed again must not cause a message about a closed
// shop, and a horn page closed more than a minute ago must not close the page for presents.
TEST_F(ReleaseAtHome, AHiddenWindowDoesNotCountAsShowingAPrice) {
  BecomeCouple(0);
  Client::Send<CS_PacketRoomCreateReq>([](auto& request) {
    request.roomname = "Ours", request.passwd = "sesame", request.roomkind = ROOMKIND::ROOMKIND_SNS;
  });
  // The window alone is not enough. The own role must be in the room too, since GetMyRole returns
  // nothing until then and the buttons belong to a player who has come in.
  Until("the room", [&] { return Sees("SocialRoomWindow") && Room::CurrentRoom()->GetMyRole(); });
  const std::string buttons = "SocialRoomWindow/Container/BottomRight/Grid/";
  Tap(buttons + "Interact");
  Tap("InteractWindow/Mask/Board/Background/btn_close");
  Until("that the board hides", [&] { return !Sees("InteractWindow"); });
  RaiseValues("BLESS_PRICE");
  EXPECT_FALSE(Sees("/TopUI/Tips/Tip(Clone)")) << "no shop has closed";
  UIManager::OpenWindow("HornWindow");
  Seconds(1);
  UIManager::CloseWindow("HornWindow", true);
  Seconds(61);
  Tap(buttons + "Gift");
  RaiseValues("HORN_SALE_5");
  EXPECT_TRUE(Sees("PresentWindow"));
}

// An item can have several offers, and the ring window must charge the one it shows. The test adds
// a second offer at three times the price and expects the payment to match the number on the
// label.
TEST_F(ReleaseAtHome, ADearerOfferOfARingDoesNotChangeTheShownPrice) {
  constexpr int kRing = 28001, kFifthChoice = 5;
  const std::string ring =
      "CoupleChangeRingWindow/Mask/BottomRight/Scroll View/Container/RingElement(Clone)/";
  auto gold = [] { return RoleManager::Instance().SelfData()->Gold; };
  BecomeCouple(1000);
  Open("CoupleChangeRingWindow");
  const int price = std::stoi(Text(ring + "NoHas/LabelPrice")), before = gold();
  Release([&](Catalogue& all) {
    // Copies the whole offer, so that apart from its shop ID and cost it is just like the present
    // one. The new ID is 28001 * 10 + 5 = 280015.
    auto dearer =
        std::make_shared<CatalogueOffer>(**std::ranges::find(all.offers, kRing, &CatalogueOffer::item));
    dearer->shopID = kRing * 10 + kFifthChoice, dearer->cost = 3 * price;
    // The dear offer goes to the front on purpose: a search that takes the first offer of the ring
    // would now find this one and charge three times the price.
    all.offers.insert(all.offers.begin(), dearer);
  });
  Tap(ring + "NoHas/ButtonBuy");
  Tap(kYes);
  WaitFor(ring + "Has/ButtonMarriage");
  EXPECT_EQ(gold(), before - price);
}

// Moves two items to a price in gold and checks both the words and the payment. The banner page
// and the parting page each have to name gold and take 500 of it.
TEST_F(ReleaseAtHome, PricesChangedToGoldAreShownInGold) {
  constexpr int kRibbon = 100017, kPartingCard = 100007, kPrice = 500;
  auto gold = [] { return RoleManager::Instance().SelfData()->Gold; };
  BecomeCouple(0);
  Release([&](Catalogue& all) {
    for (auto& offer : all.offers)
      if (offer->item == kRibbon || offer->item == kPartingCard) offer->cost = kPrice, offer->costType = 0;
  });
  // Both items change in the same release, so the ribbon's new price on the client stands for the
  // card's as well.
  Until("the new price", [&] {
    return Lua(Format("return ShopDataManager.Instance:GetItemByItemId({0}).Cost", kRibbon)).To<int>() ==
           kPrice;
  });
  const int before = gold();
  Open("BannerWindow");
  Type("BannerWindow/Mask/Input", "Good night!");
  Tap("BannerWindow/Mask/Button/BtnSend");
  EXPECT_EQ(Text("MessageBoxWindow/Mask/Background/Board/Label"),
            "You have no Ribbon Banner. Send one for 500 gold?");
  Tap(kYes);
  Until("the payment", [&] { return gold() == before - kPrice; });
  Open("SeparateWindow");
  Shot("part_for_gold");
  Tap("SeparateWindow/ButtonForce");
  EXPECT_EQ(Text("SeparateLetter/LabelTip"), "Parting Cards: 0. Without one it costs 500 gold.");
  Tap("SeparateLetter/ButtonOK");
  // Both payments are measured from the same starting amount: 500 less after the banner, and 1000
  // less after parting.
  Until("the payment for parting", [&] { return gold() == before - 2 * kPrice; });
}

// The shop sells items only in tens, for gold. The player pays for whole packs, and keeps unused items.
struct SoldInTens : ReleaseAtHome {
  // The price is for a whole pack, not for a piece: 10 pieces cost 300 gold together, and 11
  // pieces need two packs and cost 600.
  static constexpr int kPrice = 300, kPieces = 10;
  const std::string question = "MessageBoxWindow/Mask/Background/Board/Label";
  // The amount the player should have after the payments so far. SellInTens sets it and
  // ExpectPayment lowers it, so SellInTens must come first and each payment of a test must go
  // through ExpectPayment, in the order in which it is made.
  int gold = 0;

  void SellInTens(const std::vector<int>& things) {
    Release([&](Catalogue& all) {
      // Each offer of a listed item gets the same price and size, so it does not matter which of
      // its choices a window picks.
      for (auto& offer : all.offers)
        if (std::ranges::count(things, offer->item))
          offer->cost = kPrice, offer->costType = 0, offer->times = kPieces;
    });
    for (int thing : things)
      Until("the new price", [&] {
        return Lua(Format("return ShopDataManager.Instance:GetItemByItemId({0}).Cost", thing)).To<int>() ==
               kPrice;
      });
    // The waits above cover the client. This pause is for the server, which has to have read the
    // release before the first purchase. The gold is read last, as the starting point for
    // ExpectPayment.
    Seconds(1.1);
    gold = RoleManager::Instance().SelfData()->Gold;
  }
  // Expects exact amounts of gold and of pieces left. For 5 packs the gold must fall by 1500.
  // `left` is the whole number in the bag after use: one pack with one piece used leaves 9.
  void ExpectPayment(int thing, int left, int packs = 1) {
    SCOPED_TRACE(thing);
    gold -= packs * kPrice;
    Until("the payment", [&] { return RoleManager::Instance().SelfData()->Gold == gold; });
    Until("the rest", [&] { return BagDataManager::Instance().GetItemNum(thing) == left; });
  }
};

// Three windows buy an item at the moment it is needed. Each must say beforehand that ten are
// bought and nine kept, and afterwards exactly 300 gold must be gone and nine pieces must be in
// the bag.
TEST_F(SoldInTens, BuyingOnUseKeepsTheRestOfThePack) {
  constexpr int kRibbon = 100017, kPartingCard = 100007, kCharter = GuildManager::CHANGE_NAME_CARD_ID;
  BecomeCouple(0);
  server.Do([&] {
    // The guild is founded directly on the server, which costs the player nothing. Tell then
    // passes the news to the client, where the wait for a guild ID sees it.
    Server::Guilds::Found(server, usersn, "Roof Cats", "Meow");
    Server::Guilds::Tell(server, usersn, GUILD_UPDATE_TYPE::GUILD_UPDATE_ACP);
  });
  Until("the guild", [] { return GuildManager::Instance().SelfGuildId != 0; });
  SellInTens({kRibbon, kPartingCard, kCharter});

  Open("BannerWindow");
  Type("BannerWindow/Mask/Input", "Good night!");
  Tap("BannerWindow/Mask/Button/BtnSend");
  Seconds(0.5);
  Shot("banner_pack");
  EXPECT_EQ(Text(question),
            "You have no Ribbon Banner. Send one for 300 gold?\n"
            "You buy Ribbon Banner ×10 and keep 9.");
  Tap(kYes);
  ExpectPayment(kRibbon, 9);

  Lua("GuildName.Ask()");
  Type("ModifyNameWindow/Mask/Board/input_name", " I");
  Tap("ModifyNameWindow/Mask/Board/Buttons/OK");
  Seconds(0.5);
  Shot("charter_pack");
  EXPECT_TRUE(Text(question).ends_with("\nYou buy Guild Charter ×10 and keep 9."));
  Tap(kYes);
  ExpectPayment(kCharter, 9);

  Open("SeparateWindow");
  Tap("SeparateWindow/ButtonForce");
  Seconds(0.5);
  Shot("parting_pack");
  EXPECT_TRUE(Text("SeparateLetter/LabelTip").ends_with("Parting Card ×10 and keep 9."));
  Tap("SeparateLetter/ButtonOK");
  ExpectPayment(kPartingCard, 9);
}

// Windows that sell one kind of item must show pieces, not packs. Nothing is used up here, so the
// bag must hold whole packs afterwards.
TEST_F(SoldInTens, SingleItemShopsShowThePackSize) {
  constexpr int kSmallHorn = 100051, kRose = 25001, kNameCard = 100030, kDouble = 100000;
  BecomeCouple(0);
  SellInTens({kSmallHorn, kRose, kNameCard, kDouble});
  // The table has to be built after SellInTens, because one entry looks up the shop's data for the
  // rose and should get the new price and size. The horn is the case with several packs: 5 packs
  // of 10 make the ×50 on its label, and cost 1500 gold.
  const struct {
    std::string window;
    Args pars;
    std::string label, text, buy;
    int thing, packs;
  } kCases[] = {
      {"HornWindow",
       {kSmallHorn},
       "Container/SpriteItem1/LabelNum",
       "×50",
       "Container/SpriteItem1/ButtonBuy",
       kSmallHorn,
       5},
      {"ItemBuyWindow",
       {ShopDataManager::Instance().GetItemByItemId(kRose)},
       "Mask/Board/Information/Number/lab_num",
       "10",
       "Mask/Board/Information/btn_buy",
       kRose,
       1},
      {"ItemPurchaseMessageBox",
       {"You have none.", kNameCard},
       "Board/Item/Count",
       "10",
       "Board/OK",
       kNameCard,
       1},
      {"BuyPropWindow", {kDouble}, "Mask/Board/PropTog_0/lab_count", "×10", "Mask/Board/btn_ok", kDouble, 1}};
  for (auto& [window, pars, label, text, buy, thing, packs] : kCases) {
    Open(window, pars);
    WaitFor(window + "/" + label);
    Seconds(0.5);
    Shot(window);
    EXPECT_EQ(Text(window + "/" + label), text) << window;
    Tap(window + "/" + buy);
    ExpectPayment(thing, packs * kPieces, packs);
  }
}

// Buys fireworks, presents and a gesture from inside a room, with a guest there to receive them.
// Each purchase must name the size of the pack, charge whole packs, and leave what was not used.
TEST_F(SoldInTens, BuyingAnItemInARoomKeepsTheRestOfItsPack) {
  constexpr int kRose = 25001, kMatch = 100071, kPeck = 23504;
  const std::string menu = "SocialRoomWindow/Container/BottomRight/",
                    match = "PopupMenuWindow/Container/BL/BG/Grid/btn_00",
                    present = "PresentSendWindow/Mask/Board/Information/",
                    hug = "InteractSendWindow/Mask/Board/Information/",
                    ada = "PresentChoosePlayerWindow/Mask/Board/player_list/Grid/player_0";
  Guest guest(server, "Ada");
  BecomeCouple(0);
  SellInTens({kRose, kMatch, kPeck});
  Client::Send<CS_PacketRoomCreateReq>([](auto& request) {
    request.roomname = "Ours", request.passwd = "sesame", request.roomkind = ROOMKIND::ROOMKIND_SNS;
  });
  Until("the room", [&] { return Sees("SocialRoomWindow") && Room::CurrentRoom()->GetMyRole(); });
  // Ada needs the room's number from the client's own room, so this has to follow the wait for the
  // room. The client must then see her role, since the steps below pick her from a list of
  // players.
  guest.Ask<CS_PacketRoomEnterRes, CS_PacketRoomEtnerReq>([](auto& request) {
    request.roomno = Room::CurrentRoom()->RoomInfo->roomno, request.passwd = "sesame";
  });
  guest.Send<CS_PacketRoomSlotlistReq>();
  Until("Ada", [&] { return Room::CurrentRoom()->GetRole(guest.usersn) != nullptr; });

  Tap(menu + "Fireworks");
  Seconds(0.5);
  Shot("match_pack");
  Tap(match);
  EXPECT_EQ(Text(question), "You have no Match. Buy 10 for 300 gold, and light one?");
  Tap(kYes);
  ExpectPayment(kMatch, 9);
  Until("what they bring", [] { return BagDataManager::Instance().GetItemNum(kRose) == 1; });
  // The fireworks have brought a rose. It is taken away again, and the client has to notice,
  // because a rose already in the bag could lower the number to buy and upset the figures for the
  // present.
  server.Do([&] { Server::Bag::Take(*server.FindPlayer(usersn), kRose, 1, {}); });
  Until("no rose", [] { return BagDataManager::Instance().GetItemNum(kRose) == 0; });

  Tap(menu + "Grid/Gift");
  // Raises the same kind of message that a choice on the page would raise, so the test need not
  // search the page for the item.
  Lua(
      Format("Raise(MsgHandle.MH_Present, MsgAction.MA_PresentItem, 1, "
             "ShopDataManager.Instance:GetItemByItemId({0}))",
             kRose));
  WaitFor(present + "btn_send");
  Seconds(0.5);
  Shot("present_pack");
  EXPECT_EQ(Text(present + "Price/lab_price"), "300");
  // The number starts at 1, and ten taps make it 11. One pack is no longer enough: two packs give
  // 20 roses for 600 gold, and after 11 are given away 9 remain.
  for (int more = 0; more < kPieces; ++more) Tap(present + "Number/btn_up");
  EXPECT_EQ(Text(present + "Price/lab_price"), "600");
  EXPECT_NE(Text(present + "lab_tips").find("Rose ×20 and keep 9."), std::string::npos);
  Tap(present + "btn_send");
  Tap(ada);
  ExpectPayment(kRose, 9, 2);
  // The guest's own message has to agree with the sender's bill: she receives the 11 roses that
  // were chosen, not the 20 that were bought.
  EXPECT_EQ(guest.Heard<CS_PacketItemSendPresentRes>().at(0)->itemcnt, 11);
  Until("the end of it", [&] { return !Sees("PresentSendWindow"); });
  Tap("PresentWindow/Mask/Board/Background/btn_close");

  Tap(menu + "Grid/Interact");
  Lua(
      Format("Raise(MsgHandle.MH_Interact, MsgAction.MA_InteractItem, 1, "
             "ShopDataManager.Instance:GetItemByItemId({0}))",
             kPeck));
  WaitFor(hug + "btn_send");
  Seconds(0.5);
  Shot("hug_pack");
  EXPECT_NE(Text(hug + "lab_tips").find("Peck ×10 and keep 9."), std::string::npos);
  Tap(hug + "btn_send");
  Tap(ada);
  ExpectPayment(kPeck, 9);
}

// The question about the new name must state the released price, and the payment must match it.
// The release is complete before the window opens, so this is about reading current data, not
// about closing a window.
TEST_F(ReleaseJourney, RenamingAGuildCostsTheCurrentCharterPrice) {
  constexpr int kCharter = GuildManager::CHANGE_NAME_CARD_ID, kDearer = 150;
  server.Do([&] {
    Server::Guilds::Found(server, usersn, "Roof Cats", "Meow");
    Server::Guilds::Tell(server, usersn, GUILD_UPDATE_TYPE::GUILD_UPDATE_ACP);
    // 500 diamonds are more than enough for the price of 150, so the renaming cannot fail for lack
    // of them.
    Server::Wallet::Give(server, usersn, MONEYTYPE::MCASH, 500);
  });
  Until("the guild", [] { return GuildManager::Instance().SelfGuildId != 0; });
  ReleaseNow([&](Catalogue& all) {
    (*std::ranges::find(all.offers, kCharter, &CatalogueOffer::item))->cost = kDearer;
  });
  const int diamonds = Me().Diamond;
  Lua("GuildName.Ask()");
  Type("ModifyNameWindow/Mask/Board/input_name", " I");
  Tap("ModifyNameWindow/Mask/Board/Buttons/OK");
  EXPECT_EQ(Text("MessageBoxWindow/Mask/Background/Board/Label"),
            "A new name costs 150 diamonds. Rename the guild?");
  Tap(kYes);
  // The typed " I" is added to the name already in the field, which makes "Roof Cats I". The
  // diamonds are compared after this wait, as the new name shows that the server has dealt with
  // the request.
  Until("the name", [] { return GuildManager::Instance().MyGuild().name == "Roof Cats I"; });
  EXPECT_EQ(Me().Diamond, diamonds - kDearer);
}

// If the value of a piece were taken from the price of a whole pack, buying ten and selling them
// again would earn money. The release turns the rose's offer into ten pieces for the same cost,
// and after buying and selling the pack the player must have less gold than at the start.
TEST_F(ReleaseJourney, APackIsSoldForLessThanItCosts) {
  constexpr int kRose = 25001, kPieces = 10;
  ReleaseNow([&](Catalogue& all) {
    (*std::ranges::find(all.offers, kRose, &CatalogueOffer::item))->times = kPieces;
  });
  // Read before the purchase, so that the final check covers buying and selling together. If the
  // pack cost 100 gold, selling its ten roses would have to bring less than 100.
  const int gold = Me().Gold;
  Lua(Format("Goods.Buy({0}, 1, function() end)", kRose * 10 + 1));
  Until("the pack", [] { return BagDataManager::Instance().GetItemNum(kRose) == kPieces; });
  Open("BagWindow");
  Tap("BagWindow/Right/Page/Others");
  Tap("BagWindow/Right/Page/Things/View/Grid/Choice1");
  Tap("ItemTipCenter/Tip/Sprite/BtnOk");
  Tap("BagWindow/Right/Sell");
  Tap(kYes);
  Until("the sale", [] { return !Owns(kRose); });
  EXPECT_LT(Me().Gold, gold);
}

// The question already names a price when the release doubles it. Nobody answers it: the question
// and the shop behind it must go by themselves, and neither kind of money may change.
TEST_F(ReleaseJourney, AQuestionThatNamesAnOldPriceIsWithdrawn) {
  GoToShop("MysteryShopWindow");
  const std::string offers = "MysteryShopWindow/Mask/BottomRight/Background/Board/DragablePanel/Grid";
  // The entries of this shop have names that the test does not know in advance, so it takes the
  // name of the second child of the grid to build the button's path.
  Tap(offers + "/" + WaitFor(offers)->Child(1)->name + "/Button");
  WaitFor(kYes);
  const int gold = Me().Gold, diamonds = Me().Diamond;
  ReleaseEachRow<ShenmiShopDetail>("shenmishop", [](auto& row) { row.moneycost *= 2; });
  Until("that the shop closes", [&] { return !Sees("MessageBoxWindow") && !Sees("MysteryShopWindow"); });
  EXPECT_EQ(Me().Gold, gold);
  EXPECT_EQ(Me().Diamond, diamonds);
}

// A release cuts the table of guild levels down to two rows while a guild is already at level 5.
// The guild must still be shown at level 5, and it must still be able to buy more room.
TEST_F(ReleaseJourney, AGuildKeepsALevelThatIsWithdrawn) {
  constexpr int kFifth = 5, kFirstRoom = 30;
  server.Do([&] {
    // Found returns the new guild's ID and Find turns it into the kept guild, which is edited in
    // place. The 1000 points are there to pay for the larger room. Tell comes last, so that the
    // client hears of the guild with its final level.
    auto& guild = *Server::Guilds::Find(server, Server::Guilds::Found(server, usersn, "Roof Cats", ""));
    guild.level = kFifth, guild.points = 1000;
    Server::Guilds::Tell(server, usersn, GUILD_UPDATE_TYPE::GUILD_UPDATE_ACP);
  });
  ReleaseRows("guildlevellist", [](auto& rows) { rows.resize(2); });
  Seconds(2);
  Open("GuildWindow");
  const std::string info = "GuildWindow/Mask/Bottom/MyGuildActive/Right/Info/";
  WaitFor(info + "lab_my_Guild_Level");
  EXPECT_EQ(Text(info + "lab_my_Guild_Level"), "Lv.5");
  Tap(info + "btn_more_room");
  Tap("GuildExpansionWindow/Mask/Bottom/btn_ensure");
  // Asks the server's copy of the guild for the outcome, as a window could show a larger number
  // without the purchase having been made. Room above the first 30 places shows that the expansion
  // went through.
  Until("more room", [&] {
    int room = 0;
    server.Do([&] { room = Server::Guilds::Find(server, Server::Guilds::Of(server, usersn))->room; });
    return room > kFirstRoom;
  });
}

// A gift code hands out a kite that the client cannot name or draw. The reward window must still
// show an icon for it, and a tap on it must still open a description.
TEST_F(ReleaseJourney, AnItemUnknownToTheClientComesAsAParcel) {
  Release([](Catalogue& all) {
    auto& kite = *all.items.emplace_back(std::make_shared<CatalogueItem>());
    kite.id = kKite, kite.name = "Kite", kite.type = 1;
  });
  // The first reward of each code becomes a kite, so the code typed below brings one whichever row
  // it belongs to.
  ReleaseEachRow<GiftCode>("giftcode", [](auto& row) { row.itemcode[0] = kKite; });
  Seconds(2);
  Lua("Qm.UIManager.OpenWindow('WonderfulActivities', {})");
  Tap("WonderfulActivities/Page/Events/View/Grid/Event8");
  Type("WonderfulActivities/Code/Board/Words", "lanterns");
  Tap("WonderfulActivities/Code/Board/Ok");
  const std::string things = "CommonRewardWindow/Board/Things/View/Grid";
  Node* parcel = WaitFor(things)->Child(0);
  EXPECT_TRUE(parcel->Need("Icon")->IsActive());
  Tap(things + "/" + parcel->name);
  WaitFor("ItemTipCenter");
  Seconds(0.5);
  Shot("parcel");
}

// The client hears of an unknown item in three ways: a present while in the shop, a present while
// in a room, and a catch in the claw machine. Each time the line must say "Something new" in place
// of a name.
TEST_F(ReleaseJourney, APresentUnknownToTheClientIsCalledSomethingNew) {
  Release([](Catalogue& all) {
    auto& kite = *all.items.emplace_back(std::make_shared<CatalogueItem>());
    kite.id = kKite, kite.name = "Kite", kite.type = static_cast<int>(BIGTYPE::BIGTYPE_LIWU);
  });
  Seconds(2);
  Guest ada(server, "Ada");
  // Two kites, as Ada gives one while the player is in the shop and another when both are in the
  // room.
  server.Do([&] { Server::Bag::Give(server, ada.usersn, kKite, 2); });
  auto gives = [&] {
    ada.Send<CS_PacketItemSendPresentReq>(
        [&](auto& request) { request.targetsn = usersn, request.itemcode = kKite, request.itemcnt = 1; });
  };
  gives();
  Until("the line over the shop", [&] {
    const std::string tip = "/TopUI/Tips/Tip(Clone)";
    return Sees(tip) && Text(tip).find("Something new") != std::string::npos;
  });
  Tap("ShopWindow/TopLeft/Back");
  OpenARoom(*this);
  const auto room = Room::CurrentRoom();
  ada.Send<CS_PacketRoomEtnerReq>([&](auto& request) { request.roomno = room->RoomInfo->roomno; });
  Until("Ada in the room", [&] { return room->GetRole(ada.usersn) != nullptr; });
  gives();
  Until("the line in the room", [&] {
    const auto lines = ChatManager::Instance().GetChatMessageList(ChatChannel::Room, 0, 0);
    return std::ranges::any_of(lines, [](auto& line) {  // the list also contains inhabitants' messages
      return line->content.find("Something new") != std::string::npos;
    });
  });

  // Puts the kite straight into what the machine holds for Ada, so her request can collect it
  // without a game that might miss. The news of it must then reach the room's chat.
  server.Do([&] { server.store.Get<Kept::ClawMachine>(ada.usersn).held = kKite; });
  ada.Send<CS_PacketClawToyGetItemReq>();
  Until("the line of her catch", [&] {
    const auto lines = ChatManager::Instance().GetChatMessageList(ChatChannel::Room, 0, 0);
    return std::ranges::any_of(lines, [](auto& line) {
      return line->content.find("has caught a prize: Something new!") != std::string::npos;
    });
  });
}

// Places the unknown kite in presents, a lottery, two shops and the log, then visits each page in
// turn. Each has to show "Something new" and keep working, up to a purchase of the item.
TEST_F(ReleaseJourney, NewsAndListsShowUnknownItemsAsSomethingNew) {
  const std::string gifts = "PersonalWindow/Mask/Page/Gifts/HasGift/", unknown = "Something new";
  constexpr int kCost = 80;
  Release([](Catalogue& all) {
    auto& kite = *all.items.emplace_back(std::make_shared<CatalogueItem>());
    kite.id = kKite, kite.name = "Kite", kite.type = static_cast<int>(BIGTYPE::BIGTYPE_LIWU), kite.value = 5;
  });
  ReleaseEachRow<DrawPrize>("drawprize", [](auto& row) {
    // The comparison gives row 1 the weight 1 and the other rows the weight 0. The draw can then
    // land on nothing but the kite, so Ada's single draw below is certain to win one.
    if (row.id == 1) row.itemcode = kKite;
    row.weight = row.id == 1;
  });
  ReleaseEachRow<ShenmiShopDetail>("shenmishop", [](auto& row) {
    row.itemcode = kKite, row.moneytype = MONEYTYPE::GCASH, row.moneycost = kCost;
  });
  ReleaseEachRow<ExchangeShopInfo>("exchangeshop", [](auto& row) { row.cid = kKite; });
  Until("that the shop closes", [&] { return Reaches("CommunityWindow/TopLeft/News"); });
  Guest ada(server, "Ada");
  server.Do([&] { Server::Bag::Give(server, ada.usersn, kKite, 1); });
  ada.Send<CS_PacketItemSendPresentReq>(
      [&](auto& request) { request.targetsn = usersn, request.itemcode = kKite, request.itemcnt = 1; });
  ada.Ask<CS_PacketLotteryRes, CS_PacketLotteryReq>([](auto&) {});

  const std::string news = "DynamicActivityWindow/Board/News/View/board/element(Clone)/Row/";
  // The listener has to be in place before the news are opened, as the answer with the log could
  // otherwise arrive before anyone listens for it.
  Lua("hasLog = false Ears():Listen('CS_PacketItemPresentLogRes', function() hasLog = true end)");
  Tap("CommunityWindow/TopLeft/News");
  Until("the news", [&] { return Sees(news + "Text") && Text(news + "Text").starts_with("Ada"); });
  Until("the log of presents", [] { return Lua("return hasLog == true").To<bool>(); });
  Shot("news_of_a_kite");
  Until("her present", [&] { return Text(news + "Text") == "Ada has a present for you: " + unknown; });
  Tap(news + "Back");
  Until("the own presents", [&] { return Sees(gifts + "btn_gift_log"); });
  Seconds(0.5);
  Shot("got_a_kite");
  EXPECT_EQ(Text(gifts + "Scroll View/Grid/UserDetailGiftItem(Clone)/Gift1/LabelName"), unknown);
  Tap(gifts + "btn_gift_log");
  const std::string row = "PresentLogWindow/Mask/Board/log_list/Grid/log_1/Label";
  Until("the log", [&] { return Sees(row); });
  Seconds(0.5);
  Shot("log_of_a_kite");
  EXPECT_NE(Text(row).find(unknown + " ×1"), std::string::npos) << Text(row);
  // The kite is worth 5 on the server, but the client does not know this number. The log must
  // leave the part about popularity out instead of showing an invented amount.
  EXPECT_EQ(Text(row).find("Popularity"), std::string::npos) << "it does not know how much";
  Tap("PresentLogWindow/Mask/Board/btn_ok");

  Open("LotteryWindow");
  const std::string winners = "LotteryWindow/Mask/Board/DragabelPanel/Grid";
  // Looks through the visible labels below a list, since a hidden one says nothing about what the
  // player can read.
  auto names = [&](const std::string& list) {
    return std::ranges::any_of(WaitFor(list)->AllInChildren<Label>(), [&](Label* label) {
      return label->node->IsActive() && label->Text().find(unknown) != std::string::npos;
    });
  };
  Until("that somebody won one", [&] { return names(winners); });
  Shot("won_a_kite");

  Open("MysteryShopWindow");
  const std::string offers = "MysteryShopWindow/Mask/BottomRight/Background/Board/DragablePanel/Grid";
  const std::string offer = offers + "/" + WaitFor(offers)->Child(1)->name;
  Seconds(0.5);
  Shot("sells_a_kite");
  EXPECT_EQ(Text(offer + "/LabName"), unknown);
  Tap(offer + "/Preview");
  Tap("ItemTipCenter/Tip/Sprite/BtnOk");
  const int gold = Me().Gold;
  Tap(offer + "/Button");
  Tap(kYes);
  Until("the purchase", [&] { return Me().Gold == gold - kCost; });

  Open("ConstellationShopWindow");
  Until("what the zodiac brings", [&] { return names("ConstellationShopWindow/Right/Page/Grid"); });
  Shot("has_a_kite");
}

// A timed garment that the client does not know is sent as a gift. The letter must tell the limit
// of the offer that was bought, although the client has no data of its own to say that the item
// expires.
TEST_F(ReleaseJourney, AGiftOfANewTimedGarmentKeepsItsSevenDays) {
  const std::string letters = "Email/Container/Mask/EmailAera/Box/Player/DragablePanel/Grid";
  Release([](Catalogue& all) {
    auto& kite = *all.items.emplace_back(std::make_shared<CatalogueItem>());
    kite.id = kKite, kite.name = "Kite", kite.isTimed = true;
    // Numbers the choices from 1 as it goes: 7 days become shop ID 9900011, 30 days 9900012, and
    // the permanent one, written as -1, 9900013. The gift below uses the first, hence the seven
    // days in the letter.
    for (int choice = 0; int days : {7, 30, -1}) {
      auto& offer = *all.offers.emplace_back(std::make_shared<CatalogueOffer>());
      offer.shopID = kKite * 10 + ++choice, offer.item = kKite, offer.cost = 70, offer.times = days;
    }
  });
  WaitForOffer(kKite * 10 + 1);
  Tap("ShopWindow/TopLeft/Back");
  Guest ada(server, "Ada");
  const auto gift = ada.Ask<CS_PacketItemShopSendRes, CS_PacketItemShopSendReq>([&](auto& request) {
    request.targetsn = usersn;
    request.shopbatch = std::make_shared<ShopBatch>();
    request.shopbatch->shopid = {kKite * 10 + 1}, request.shopbatch->buycnt = {1};
  });
  // An assertion rather than an expectation, since without the gift there is no letter and the
  // remaining steps would fail for a reason that hides the real one.
  ASSERT_EQ(gift->res, ret_error_code{});
  Tap("CommunityWindow/BottomRight/Email");
  Tap("Email/Container/Mask/EmailAera/Box/Title/Toggle2");
  Tap(letters + "/" + WaitFor(letters)->Child(0)->name);
  const std::string thing =
      "EmailGiftWindow/Container/Mask/EmailAera/Box/InBox/EmailContent/RewardNomalContainer/Item1/";
  WaitFor(thing + "LabNum");
  Seconds(0.5);
  Shot("a_kite_for_a_week");
  EXPECT_EQ(Text(thing + "LabNum"), "For 7 days");
  Tap(thing + "Name");
  Until("what it is", [&] { return Sees("ItemTip/Board/Ribbon/Title"); });
  Seconds(0.5);
  Shot("tip_of_a_kite");
}

// Items that no shop sells: only the server knows they expire.
TEST_F(ReleaseJourney, UnknownRewardsCanBeClaimedWithTheirTimeLimit) {
  const std::string unknown = "Something new", stars = "StarRewardWindow/Scroll View/Grid/0/",
                    gift = "FriendShipWindow/mask/Boards/Gift/Panel/Grid/1/";
  // A second new item, 990002, with no time limit. It has an offer and is used to light the
  // fireworks, while the timed kite has no offer and appears as a reward.
  constexpr int kMatch = kKite + 1, kDays = 7;
  Release([](Catalogue& all) {
    for (int code : {kKite, kMatch}) {
      auto& thing = *all.items.emplace_back(std::make_shared<CatalogueItem>());
      thing.id = code, thing.name = "Kite", thing.isTimed = code == kKite;
    }
    auto& offer = *all.offers.emplace_back(std::make_shared<CatalogueOffer>());
    offer.shopID = kMatch * 10 + 1, offer.item = kMatch, offer.cost = 70, offer.times = 1;
    for (auto& value : all.values) {
      if (value->name == "FIRE_GIFTID1" || value->name == "FAMILY_MATCH_SENIOR_GIFT") value->value = kKite;
      if (value->name == "MATCH_ITEMCODE1") value->value = kMatch;
    }
  });
  // Both IDs are set, so the reward is a kite whether the player's role is male or female. The
  // friends' gifts below do the same.
  ReleaseEachRow<StarReward>("starreward",
                             [](auto& row) { row.femaleid = row.maleid = kKite, row.num = kDays; });
  ReleaseEachRow<FriendGift>("friendgift", [](auto& row) { row.malerewardid = row.femalerewardid = kKite; });
  Seconds(2);
  Tap("ShopWindow/TopLeft/Back");
  server.Do([&] {
    // Gives the player what the claims need without playing for it: points of friendship, and one
    // song finished with five stars. The client is asked to fetch its stars after this, as it
    // would otherwise still hold the old count.
    server.store.Get<Kept::Friendship>(usersn).points = 10;
    auto& won = *server.store.Get<Kept::Stars>(usersn).won.emplace_back(std::make_shared<StarInfo>());
    won.gamemode = GAMEMODE::SINGLE_GAMEMODE_CLASSIC, won.musicid = 20021, won.diff = 1, won.star = 5;
  });

  MusicManager::Instance().GetStarInfoReq();
  Until("the stars",
        [] { return MusicManager::Instance().GetModeSongStars(GAMEMODE::SINGLE_GAMEMODE_CLASSIC) == 5; });
  Open("StarRewardWindow", {GAMEMODE::SINGLE_GAMEMODE_CLASSIC});
  Seconds(0.5);
  Shot("stars_for_a_kite");
  EXPECT_EQ(Text(stars + "LabelItemNum"), "7 days");
  Tap("StarRewardWindow/Scroll View/Grid/0");
  WaitFor(stars + "HasGet");
  Tap("StarRewardWindow/Board/Close");

  Open("FriendShipWindow");
  Tap("FriendShipWindow/mask/left/Grid/gift");
  WaitFor(gift + "Take");
  Seconds(0.5);
  Shot("friends_for_a_kite");
  EXPECT_EQ(Text(gift + "Name"), unknown);
  Tap(gift + "Thing");
  Tap("ItemTipCenter/Tip/Sprite/BtnOk");
  Tap(gift + "Take");
  WaitFor(gift + "Taken");
  Tap("FriendShipWindow/mask/ButtonClose");

  Open("GuildBattleEnteredWindow");
  Tap("GuildBattleEnteredWindow/mask/cc/reward1");
  WaitFor("GuildBattleItemTip");
  Seconds(0.5);
  Shot("battle_for_a_kite");
  EXPECT_EQ(Text("GuildBattleItemTip/Tip/Name"), unknown);

  Client::Send<CS_PacketRoomCreateReq>([](auto& request) {
    request.roomname = "Ours", request.passwd = "sesame", request.roomkind = ROOMKIND::ROOMKIND_SNS;
  });
  Until("the room", [&] { return Sees("SocialRoomWindow") && Room::CurrentRoom()->GetMyRole(); });
  Tap("SocialRoomWindow/Container/BottomRight/Fireworks");
  Seconds(0.5);
  Shot("lights_a_kite");
  // The client has no name for the item that lights the fireworks, but it has received the offer,
  // so the button must show the price of 70 gold and still work.
  EXPECT_EQ(Text("PopupMenuWindow/Container/BL/BG/Grid/btn_00/Label"), "New: 70 gold");
  Tap("PopupMenuWindow/Container/BL/BG/Grid/btn_00");
  Until("what the fireworks bring", [&] {
    const std::string tip = "/TopUI/Tips/Tip(Clone)";
    return Sees(tip) && Text(tip).find(unknown) != std::string::npos;
  });
}

// Turns each toy in the machine into a kite, which is a sure way to catch an unknown item.
// Afterwards the rows are put back, and both the server's answer and the open window must stop
// showing kites.
TEST_F(ReleaseJourney, AnUnknownToyIsAParcelInTheClawMachine) {
  Release([](Catalogue& all) {
    auto& kite = *all.items.emplace_back(std::make_shared<CatalogueItem>());
    kite.id = kKite, kite.name = "Kite";
  });
  ReleaseEachRow<ClawInfo>("claw",
                           [](auto& row) { row.item_id = kKite, row.refresh = -1, row.downchance = 0; });
  Seconds(2);
  Tap("ShopWindow/TopLeft/Back");
  Open("WaWaJiWindow");
  ClawPlayer::AimAt(*this, 9);
  Shot("claw_over_a_kite");
  Tap("WaWaJiWindow/BottomRight/Grab");
  WaitFor("CommonRewardWindow");
  Seconds(0.5);
  Shot("caught_a_kite");
  int kites = 0;
  // The reward window only shows what the client believes. The bag on the server settles whether
  // the kite was really given.
  server.Do([&] { kites = Server::Bag::Find(server, usersn, kKite) ? 1 : 0; });
  EXPECT_EQ(kites, 1);

  Guest ada(server, "Ada");
  auto sees = [&] {
    return std::ranges::count(ada.Ask<CS_PacketClawToyInfoRes, CS_PacketClawToyInfoReq>()->itemId, kKite) > 0;
  };
  EXPECT_TRUE(sees());
  // The function changes no row, so this release brings the toys back as they were before the
  // kites. The waits that follow depend on that: first Ada's answer from the server must be free
  // of kites, then the list in the player's open window.
  ReleaseEachRow<ClawInfo>("claw", [](auto&) {});
  Until("toys that can be caught, where the kites have been taken back", [&] { return !sees(); });
  Until("the same in the open window", [] {
    return ClawPlayer::Machine().isGetInfo && !std::ranges::count(ClawPlayer::Machine().WaWaIdLst, kKite);
  });
}

// Ada asks the player for a kite by letter and also wishes for one in the pool. The player cannot
// know the item, but she must see what it costs in both places and be able to pay, so 70 gold
// leave her purse twice.
TEST_F(ReleaseJourney, RequestsAndWishesShowThePriceOfUnknownItems) {
  constexpr int kCost = 70;
  const std::string kLetter = "EmailGiftWindow/Container/Mask/EmailAera/Box/InBox/EmailContent/",
                    kAsked = kLetter + "RewardPrayContainer/";
  Release([](Catalogue& all) {
    auto& kite = *all.items.emplace_back(std::make_shared<CatalogueItem>());
    kite.id = kKite, kite.name = "Kite", kite.type = 1;
    auto& offer = *all.offers.emplace_back(std::make_shared<CatalogueOffer>());
    offer.shopID = kKite * 10 + 1, offer.item = kKite, offer.cost = kCost, offer.times = 1;
  });
  WaitForOffer(kKite * 10 + 1);
  Tap("ShopWindow/TopLeft/Back");
  Guest ada(server, "Ada");
  // One batch serves both requests: a single piece of offer 9900011, and so the same price of 70
  // in the letter and in the pool.
  auto kite = std::make_shared<ShopBatch>();
  kite->shopid = {kKite * 10 + 1}, kite->buycnt = {1};
  ada.Send<CS_PacketItemShopTakeReq>(
      [&](auto& request) { request.targetsn = usersn, request.shopbatch = kite; });
  ada.Send<CS_PacketItemWishReq>([&](auto& request) { request.shopbatch = kite; });
  Tap("CommunityWindow/BottomRight/Email");
  Tap("Email/Container/Mask/EmailAera/Box/Title/Toggle2");
  const std::string letters = "Email/Container/Mask/EmailAera/Box/Player/DragablePanel/Grid";
  Tap(letters + "/" + WaitFor(letters)->Child(0)->name);
  WaitFor(kAsked + "Item1");
  Seconds(0.5);
  Shot("asked_for_a_kite");
  EXPECT_EQ(Text(kAsked + "OneCost/CutOffLab"), std::to_string(kCost));
  const int gold = Me().Gold;
  Tap(kAsked + "btnAccept");
  Tap("MessageHintWindow/Mask/Background/OK");
  Until("the payment", [&] { return Me().Gold == gold - kCost; });

  Open("WishPoolWindow");
  const std::string wishes = "WishPoolWindow/Container/Mask/Wish/Box/WishPool/DragablePanel/Grid";
  int wish = 0;
  server.Do([&] {
    // The buttons in the pool are named after the wish's ID, which the server assigns. The test
    // therefore looks up Ada's wish on the server before it can build the path.
    for (auto& one : server.store.Get<Kept::WishPool>(1).wishes)
      if (one->usersn == ada.usersn) wish = one->id;
  });
  Tap(Format("{0}/{1}/BtnLook", wishes, wish));
  Seconds(0.5);
  Shot("wishes_for_a_kite");
  EXPECT_EQ(Text("WishListWindow/Mask/Gold/labCost"), std::to_string(kCost));
  Tap("WishListWindow/Mask/Pay");
  Until("the second payment", [&] { return Me().Gold == gold - 2 * kCost; });
}

// A window that the tests have just defined must close on a price change because its row marks it
// as showing prices. Windows with other content must stay, even where a text happens to look like
// a price.
TEST_F(ReleaseJourney, ANewShopClosesOnAPriceChangeButOtherWindowsStay) {
  const struct NewRow {
    // The row has to exist before the window is opened, and it must not outlive the test. Tying it
    // to an object clears the overrides on each way out of the test, including an early one.
    NewRow() {
      auto& row = *(WindowRowOverrides()["BakeryWindow"] = std::make_shared<WindowConfig>());
      row.winName = "BakeryWindow", row.templateName = "shop/price";
      row.useInLua = row.isHover = true;
    }
    ~NewRow() { WindowRowOverrides().clear(); }
  } row;
  ExpectErrors("burnt");
  // The window raises an error while it closes. ExpectErrors announces it beforehand, and the
  // window must end up closed in spite of it.
  Lua("BakeryWindow = class(WindowScript) function BakeryWindow:OnClose() error 'burnt' end");
  Lua("Qm.UIManager.OpenWindow('BakeryWindow', {})");
  Lua("Qm.UIManager.OpenWindow('InputVideoReviewWindow', {})");  // shows gem smileys, but no prices
  Lua("Qm.UIManager.OpenWindow('PersonalBriefWindow', {})");
  auto person = UIManager::GetWindow("PersonalBriefWindow");
  for (Label* label : person->Root->AllInChildren<Label>())
    if (label->node->name == "LabelTip") label->SetText("I lend 50 gold to everybody");
  Lua("Box.Ask('', 'Shall 2 friends come along?')");
  WaitFor(kYes);
  EXPECT_TRUE(UIManager::GetWindow("BakeryWindow")->IsOpen());
  ReleaseEachRow<ShenmiShopDetail>("shenmishop", [](auto& row) { ++row.moneycost; });
  Until("that it closes", [&] { return !UIManager::GetWindow("BakeryWindow")->IsOpen(); });
  Seconds(0.5);
  EXPECT_TRUE(Sees(kYes));
  EXPECT_TRUE(UIManager::GetWindow("InputVideoReviewWindow")->IsOpen());
  EXPECT_TRUE(person->IsOpen()) << "these are a player's words";
  // With the bakery closed, nothing on the screen shows an old price any more, so the server must
  // be willing to charge her again.
  EXPECT_TRUE(KnowsLatestPrices());
}

// An order is placed, then the release renames the product and cuts its diamonds to 1. The payment
// arrives after that and must still bring what the order promised when it was made.
TEST_F(ReleaseJourney, APaymentBringsTheDiamondsOfItsOrder) {
  Guest ada(server, "Ada");
  auto diamonds = [&] {
    int own = 0;
    server.Do([&] { own = Server::Players::Base(server, ada.usersn).mcash; });
    return own;
  };
  const int before = diamonds();
  auto order = [&] {
    return ada.Ask<CS_PacketCPOrderIDRes, CS_PacketCPOrderIDReq>(
        [](auto& request) { request.pid = "gems300", request.amount = 30; });
  };
  const auto paid = order();
  ReleaseEachRow<RechargeInfo>("recharge", [](auto& row) { row.pid += "_small", row.mcash = 1; });
  // Asks for a new order until it fails, which proves that the server has read the release.
  // Without this wait, the payment might be handled while the old rows still apply, and the test
  // would show nothing.
  Until("that it is gone", [&] { return order()->respcode != 0; });
  const std::string receipt = Json::Object({{"receipt", paid->cporderid + ":" + paid->accesskey}}).Write();
  ada.Ask<CS_PacketSdkBalanceRes, CS_PacketSdkBalanceReq>(
      [&](auto& request) { request.json = Bytes(receipt); });
  // The first purchase doubles the 300 diamonds and adds 15, which makes 615. With the released
  // row the amount would be based on 1 diamond.
  EXPECT_EQ(diamonds(), before + 2 * 300 + 15) << "the first is doubled";
}

// A form in which the player has written something is not taken away by a release, and the shop
// below it stays as well. The price in view is then an old one, so the server must not charge her
// until she has closed the form.
TEST_F(ReleaseJourney, AFilledFormStaysOpenAfterAPriceChange) {
  const std::string kGuild = "CreateGuildWindow/";
  Lua("Qm.UIManager.OpenWindow('CreateGuildWindow', {})");
  Shot("guild_to_write");
  auto guild = UIManager::GetWindow("CreateGuildWindow");
  guild->Root->AllInChildren<InputField>().at(0)->SetValue("Łabędzie");
  Release([](Catalogue& all) {
    ++(*std::ranges::find(all.values, "CREATE_GUILD", &CatalogueValue::name))->value;
  });
  // Waits well beyond the time that a release needs to reach the client, so that the open form is
  // a decision and not a delay.
  Seconds(4);
  Shot("guild_written");
  EXPECT_TRUE(guild->IsOpen());
  EXPECT_TRUE(Sees(kShop + "Cart")) << "it lies below";
  // This is the price of keeping the form: while it is open, the client does not confirm the new
  // prices. Once it closes, the shop follows and she may pay again.
  EXPECT_FALSE(KnowsLatestPrices());
  UIManager::CloseWindow("CreateGuildWindow", true);
  Until("that the shop closes, too", [&] { return !Sees(kShop + "Cart"); });
  Until("that she may pay", [&] { return KnowsLatestPrices(); });
}

// Text that is kept because of a release belongs to the couple it was written for. The window is
// first opened for couple 1 and filled in, then closed after the price change and opened for
// couple 2, where the field must be empty.
TEST_F(ReleaseJourney, ABlessingDraftIsNotKeptForAnotherCouple) {
  const std::string form = "SendCoupleBlessWindow/mask/", words = form + "Input";
  constexpr int kDearer = 60;
  Lua("Qm.UIManager.OpenWindow('SendCoupleBlessWindow', {1, 0})");
  Type(words, "Be happy, Ada and Ben");
  Release([](Catalogue& all) {
    for (auto& value : all.values)
      if (value->name == "BLESS_PRICE") value->value = kDearer;
  });
  Until("the new price", [] { return Lua("return GlobalConfig.values.BLESS_PRICE").To<int>() == kDearer; });
  Seconds(0.5);
  Tap(form + "ButtonClose");
  Until("that the shop closes", [&] { return !Sees(kShop + "Cart"); });
  Lua("Qm.UIManager.OpenWindow('SendCoupleBlessWindow', {2, 0})");
  Seconds(0.5);
  EXPECT_EQ(WaitFor(words)->Need<InputField>()->Value(), "");
}

// A new connection must not make an old price look current. The player keeps her half-filled form
// through a reconnect, and the button must neither charge her nor lose what she wrote. After
// reopening the form she sees 60 and pays exactly that.
TEST_F(ReleaseJourney, ReconnectingWithAnOldPriceShownBlocksPaying) {
  const std::string kForm = "CreateGuildWindow/Mask/Board/";
  constexpr int kDearer = 60;
  server.Do([&] { Server::Wallet::Give(server, usersn, MONEYTYPE::MCASH, 500); });
  Lua("Qm.UIManager.OpenWindow('CreateGuildWindow', {})");
  Type(kForm + "Information/input_guild_name", "Swans");
  Release([](Catalogue& all) {
    for (auto& value : all.values)
      if (value->name == "CREATE_GUILD") value->value = kDearer;
  });
  Until("the new price", [] { return Lua("return GlobalConfig.values.CREATE_GUILD").To<int>() == kDearer; });
  const int diamonds = Me().Diamond;
  auto signIns = [&] { return server.Received<CS_PacketEnterGameReq>().size(); };
  // The first sign-in is already on record, so the count is taken before the lines are cut, and a
  // higher one means that the client has come back.
  const auto before = signIns();
  server.CutLines();
  Until("the new line", [&] { return signIns() > before; }, 30);
  Seconds(2);
  // She owns 500 diamonds and the guild costs 60, so if nothing is paid here, it is not because
  // she lacks the money.
  Tap(kForm + "Bottom/btn_ensure");
  Seconds(1);
  Shot("old_price_in_view");
  EXPECT_TRUE(Sees("CreateGuildWindow")) << "with what she has written";
  EXPECT_EQ(Me().Diamond, diamonds);

  Tap(kForm + "Bottom/btn_cancel");
  Until("that the shop closes, too", [&] { return !Sees(kShop + "Cart"); });
  Lua("Qm.UIManager.OpenWindow('CreateGuildWindow', {})");
  Until("the form",
        [&] { return Text(kForm + "Information/Conditions/lab_create_charge") == std::to_string(kDearer); });
  Type(kForm + "Information/input_guild_name", "Swans");
  Tap(kForm + "Bottom/btn_ensure");
  Until("the guild", [&] { return Me().Diamond == diamonds - kDearer; });
}

// Two releases follow each other while the client is still loading the first. One table of the
// first is held back and arrives in the version of the second. The client must not join it with
// the other tables it has, but end up with the complete second release.
TEST_F(ReleaseJourney, PricesOfTwoReleasesAreNotMixed) {
  static constexpr int kValues = 59;
  const int thing = AddToCart(1);
  Tap(kShop + "Cart");
  const std::string price = Format("{0}Lines/View/Grid/{1}/Price", kCart, thing);
  const int before = std::stoi(Text(price));
  auto raise = [&](int factor) {
    Release([&](Catalogue& all) {
      for (auto& offer : all.offers)
        if (offer->item == thing) offer->cost *= factor;
    });
  };
  // Atomic, as the server's handler sets it while the test's thread reads it.
  std::atomic isHeldUp = false;
  const HandlerReplacement<CS_PacketBinFileReq> slow(server, [&](Session& session, const auto& request) {
    // The first request for table 59 finds the flag false, sets it and gets no answer. Later
    // requests for that table find it true and are answered. For any other table the first half of
    // the condition is already true, so the flag stays untouched.
    if (request.configtype != kValues || isHeldUp.exchange(true))
      session.Send(session.server.tables.at(request.configtype));
  });
  raise(2);
  Until("that only one table is missing", [&] { return isHeldUp.load(); });
  server.Do([&] {  // sends the held table after the second release
    // Runs for each message the server sends, so it has to pass the message on itself. Directly
    // after the announcement of an update it adds the held table. The table is looked up at that
    // moment, so it already belongs to the second release.
    server.between = [](Session& session, const std::string& body) {
      session.SendBody(body);
      if (Frames::ReadIds(body).Key() == Server::MessageKeyOf<CS_PacketBinFileUpdateRes>())
        session.SendBody(session.server.tables.at(kValues).Encode());
    };
  });
  raise(3);
  Until("that the cart closes", [&] { return !Sees("CartWindow"); });
  Seconds(1);
  Tap("CommunityWindow/BottomRight/ShopWindow");
  Tap(kShop + "Cart");
  // The two raises build on each other: a price of 40 becomes 80 and then 240, so the line must
  // show six times the first price.
  EXPECT_EQ(std::stoi(Text(price)), 2 * 3 * before);
}

// Runs seven deeds that spend or sell something, first with a client that reports outdated prices,
// then with one that reports the current ones. The first round must refuse all of them and leave
// everything as it was, because the second round uses the same things and expects success.
TEST_F(ReleaseJourney, PayingAndSellingNeedCurrentPricesOnTheClient) {
  constexpr int kRose = 27001, kPup = 24001, kBadge = 1002, kPlenty = 100'000, kGuildGoods = 3;
  Guest ada(server, "Ada"), ben(server, "Ben");
  // Prepares Ada so that each deed could succeed: money, level, a married couple with much love.
  // In the first round the prices are then the sole reason for a refusal.
  server.Do([&] {
    for (auto money : {MONEYTYPE::GCASH, MONEYTYPE::MCASH})
      Server::Wallet::Give(server, ada.usersn, money, kPlenty);
    Server::Players::Base(server, ada.usersn).level = 60;
    const int couple = Server::Couples::Join(server, ada.usersn, ben.usersn, "Us");
    Server::Couples::Grow(server, couple, kPlenty);
    Server::Couples::Get(server, couple).status = COUPLE_STATUS::COUPLE_STATUS_MARRIAGE;
  });
  ada.Ask<CS_PacketGuildCreateRes, CS_PacketGuildCreateReq>([](auto& request) { request.name = "Owls"; });
  const int baby = ada.Ask<CS_PacketBabyAdoptRes, CS_PacketBabyAdoptReq>()->babyinfo->id;
  const int task = ada.Ask<CS_PacketBabyTaskInfoRes, CS_PacketBabyTaskInfoReq>()->taskinfo.at(0)->taskid;
  int goods = 0;
  server.Do([&] {
    const int couple = Server::Couples::Of(server, ada.usersn);
    auto& infant = *Server::Babies::Of(server, couple).front();
    infant.level = infant.feed = infant.happy = infant.activity = 50;
    auto& nursery = server.store.Get<Kept::Nursery>(couple);
    // Adds both kinds of charms with their counts. The two lists are matched by position, so each
    // pass appends one entry to each of them.
    for (int kind : {1, 2})
      nursery.things.push_back(server.catalogue.Value(Format("BABY_CHARM_{0}", kind))),
          nursery.counts.push_back(kPlenty);
    auto& guild = *Server::Guilds::Find(server, Server::Guilds::Of(server, ada.usersn));
    guild.level = 10, guild.points = kPlenty;
    server.store.Get<Kept::Membership>(ada.usersn).points = kPlenty;
    // Finds goods of the guild's shop that are on sale. The last match is used, and any would do,
    // as Ada has plenty of points.
    for (auto& row : server.Rows<ExchangeShopInfo>("exchangeshop"))
      if (row.type == kGuildGoods && row.sale) goods = row.shopid;
    Server::Pets::Give(server, ada.usersn, kPup, 1);
    auto& pet = *server.store.Get<Kept::Pets>(ada.usersn).pets.front();
    pet.level = 99, pet.feed = 50;
    // Gives her the crystals named in any row, so the test need not know which row applies to a
    // pet of level 99. A 0 means that the row asks for no second thing and is skipped.
    for (auto& row : server.Rows<PetStarUp>("petstarup"))
      for (int thing : {row.itemcode1, row.itemcode2})
        if (thing) Server::Bag::Give(server, ada.usersn, thing, 99);
  });
  // Each entry returns the server's result code, so one loop can compare them and name the deed
  // that differs. The order is the same in both rounds.
  const std::pair<const char*, std::function<ret_error_code()>> kDeeds[] = {
      {"buys", [&] { return BuyItem(ada, kRose); }},
      {"sells",
       [&] {
         return ada
             .Ask<CS_PacketItemSellRes, CS_PacketItemSellReq>(
                 [](auto& request) { request.itemcode = {kRose}; })
             ->res;
       }},
      {"pays in the guild's points",
       [&] {
         return ada
             .Ask<CS_PacketGuildIconRes, CS_PacketGuildIconReq>(
                 [](auto& request) { request.guildicon = kBadge; })
             ->res;
       }},
      {"pays in her own",
       [&] {
         return ada
             .Ask<CS_PacketGuildExchangeRes, CS_PacketGuildExchangeReq>(
                 [&](auto& request) { request.id = goods; })
             ->res;
       }},
      {"pays in crystals for her pet",
       [&] {
         return ada.Ask<CS_PacketPetEvolRes, CS_PacketPetEvolReq>([](auto& request) { request.petuid = 1; })
             ->res;
       }},
      {"pays in charms for her baby",
       [&] {
         return ada
             .Ask<CS_PacketBabyEvolRes, CS_PacketBabyEvolReq>([&](auto& request) { request.babyid = baby; })
             ->res;
       }},
      {"tires it at a task", [&] {
         return ada
             .Ask<CS_PacketBabyTaskTakeRes, CS_PacketBabyTaskTakeReq>(
                 [&](auto& request) { request.babyid = baby, request.taskid = task; })
             ->res;
       }}};
  // The sale needs a rose in both rounds. In the first the purchase before it is refused, so
  // without this gift the sale could fail for want of a rose instead of for the prices.
  server.Do([&] { Server::Bag::Give(server, ada.usersn, kRose, 1); });
  // The number 0 stands for a client that has no current prices. The number that the player's
  // client reports in PRICES is the current one, as no release happens in this test.
  for (auto [shown, result] : {std::pair(0, ret_error_code::ERROR_SHOP_BUY_UNKNOWN),
                               {Lua("return GlobalConfig.values.PRICES").To<int>(), ret_error_code{}}}) {
    // Tells the server which prices Ada's game shows. It must come before the deeds of the round,
    // as they are judged by this number.
    ada.Send<CS_PacketBinFileUpdateReq>([&](auto& request) { request.prices = shown; });
    for (auto& [name, does] : kDeeds) EXPECT_EQ(does(), result) << name;
  }
}

}  // namespace
