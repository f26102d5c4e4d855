// Tests that no player pays without getting the goods, or gets goods without paying.
#include "server/shop/till.hpp"

#include "client/protocol/messages/chat.hpp"
#include "client/protocol/messages/item_use.hpp"
#include "client/protocol/messages/mail.hpp"
#include "client/protocol/messages/offers.hpp"
#include "client/protocol/messages/shop.hpp"
#include "server/core/days.hpp"
#include "server/player/mail.hpp"
#include "server/rooms/rewards.hpp"
#include "tests/server/rooms/hall.hpp"

namespace {

using namespace Qm;
using namespace Server;
using enum ret_error_code;

// These tests send shop, item, mail and present requests as Ada and compare the answers with what
// she then owns on the server. The fixture builds on the hall with its guests and adds senders for
// the common requests, a way to put goods straight into her bag, and one count for both items and
// money. Many tests first provoke refusals and then make a valid request, which would fail or give
// other totals if a refusal had cost something. Gold and diamonds have item codes here too, so
// that they can be given and counted like goods.
constexpr int kRose = 25001, kCrown = 25011, kDress = 20001, kWings = 21040, kCoupon = 100009, kChest = 27101,
              kBox = 27104, kGreenPiece = 27001, kLesserTop = 100063, kGreaterTop = 100064;
constexpr int kGold = 700001, kDiamonds = 700000;
// The last digit is the choice of duration: the dress 20001 with choice 3 becomes entry 200013.
constexpr int ShopEntry(int code, int choice = 1) { return code * 10 + choice; }
constexpr int kForEver = 3;  // the choice to own an item permanently

struct Goods : Hall {
  // Entry i is bought counts[i] times. The lists are sent as they are, even with different
  // lengths, so that tests can try broken carts.
  ret_error_code Buy(std::vector<int> entries, std::vector<int> counts, int coupon = 0) {
    auto fill = [&](auto& request) {
      request.shopbatch = std::make_shared<ShopBatch>();
      request.shopbatch->shopid = entries;
      request.shopbatch->buycnt = counts;
      request.itemcode = coupon;
    };
    return ada.Ask<CS_PacketItemShopBuyRes, CS_PacketItemShopBuyReq>(fill)->res;
  }
  std::shared_ptr<CS_PacketItemUseRes> Use(int code, int count = 1) {
    return ada.Ask<CS_PacketItemUseRes, CS_PacketItemUseReq>(
        [&](auto& request) { request.itemcode = code, request.itemcnt = count; });
  }
  ret_error_code Present(int target, int code, int count) {
    auto fill = [&](auto& request) {
      request.itemcode = code, request.itemcnt = count, request.targetsn = target;
    };
    return ada.Ask<CS_PacketItemSendPresentRes, CS_PacketItemSendPresentReq>(fill)->res;
  }
  void Give(int code, int count) {
    server.Do([&] { Bag::Give(server, ada.usersn, code, count); });
  }
  int CountOwned(int code) {
    int count = 0;
    server.Do([&] {
      auto& base = Players::Base(server, ada.usersn);
      auto* item = Bag::Find(server, ada.usersn, code);
      // Money is kept in the player's base data and not in the bag, so it is looked up by its code
      // first. An item that is not in the bag counts as 0.
      count = code == kGold ? base.gcash : code == kDiamonds ? base.mcash : item ? item->itemcnt : 0;
    });
    return count;
  }
  void FillTheBag() {
    server.Do([&] {
      // Codes without a catalogue item are skipped, and the loop ends when the bag's size reaches
      // the limit, not after a fixed number of codes. It starts above the dress, 20001, so it
      // never adds that one.
      for (int code = 20100; std::ssize(Bag::Items(server, ada.usersn)) < server.catalogue.Value("BAG_LIMIT");
           ++code)
        if (server.catalogue.Item(code)) Bag::Give(server, ada.usersn, code, 1);
    });
  }
};

TEST_F(Goods, InvalidCartsChangeNothing) {
  const int rose = ShopEntry(kRose), dress = ShopEntry(kDress, kForEver), gold = CountOwned(kGold);
  // Each cart breaks one rule. A rose costs 10 gold, so INT32_MAX roses would overflow a 32-bit
  // total, while 51 lines of one rose cost just 510 and must be refused for the number of lines. A
  // permanent dress can be bought neither as two pieces nor on two lines.
  const std::pair<std::vector<int>, std::vector<int>> baskets[] = {
      {{}, {}},
      {{rose}, {0}},
      {{rose}, {-1}},
      {{rose}, {INT32_MAX}},
      {{rose}, {}},
      {{rose}, {201}},                        // 201 roses cost too much
      {{rose, ShopEntry(25013)}, {1, 9999}},  // Ada has the gold, but not the diamonds
      {{rose, ShopEntry(26001)}, {1, 1}},     // the shop sells no toys
      {{dress}, {2}},
      {{rose, dress, dress}, {1, 1, 1}},
      {std::vector(51, rose), std::vector(51, 1)}};
  for (auto& [entries, counts] : baskets) {
    EXPECT_NE(Buy(entries, counts), ERROR_NONE) << testing::PrintToString(counts);
    // The valid rose in a mixed cart must not be delivered either: a cart is bought as a whole or
    // not at all.
    EXPECT_EQ(std::tuple(CountOwned(kGold), CountOwned(kRose), CountOwned(kDress)), std::tuple(gold, 0, 0));
  }
  // 200 roses take exactly the gold she started with, which is why 201 were too many.
  EXPECT_EQ(Buy({rose}, {200}), ERROR_NONE);
  EXPECT_EQ(std::pair(CountOwned(kGold), CountOwned(kRose)), std::pair(0, 200));
}

TEST_F(Goods, ADoubleTapAndAFullBagCostNothing) {
  Give(kGold, 10000);
  EXPECT_EQ(Buy({ShopEntry(kDress, kForEver)}, {1}), ERROR_NONE);
  // The gold is noted after the first purchase, so both refusals below are measured against it.
  const int gold = CountOwned(kGold);
  EXPECT_EQ(Buy({ShopEntry(kDress, kForEver)}, {1}), ERROR_SHOP_BUY_ZHEKOU_FOREVER);
  FillTheBag();
  // Ada owns no rose yet, so it would need a new place in the bag.
  EXPECT_EQ(Buy({ShopEntry(kRose)}, {1}), ERROR_SHOP_BUY_NO_SLOT);
  EXPECT_EQ(CountOwned(kGold), gold);
}

TEST_F(Goods, BringCharmAndTimedOnesOnlyAFifth) {
  Give(kGold, 10000);
  auto charm = [&] {
    int points = 0;
    server.Do([&] { points = Players::Base(server, ada.usersn).charmexp; });
    return points;
  };
  // The gain is the difference around one purchase, so charm from earlier purchases does not
  // count.
  auto gain = [&](int choice) {
    const int before = charm();
    EXPECT_EQ(Buy({ShopEntry(kDress, choice)}, {1}), ERROR_NONE);
    return charm() - before;
  };
  const int all = server.catalogue.Item(kDress)->charm;
  EXPECT_EQ(gain(1), all / 5);
  // The rented dress from the line above does not stop her from buying the same dress permanently,
  // and that purchase brings the full charm.
  EXPECT_EQ(gain(kForEver), all);
}

TEST_F(Goods, PocketsEnlargeTheBagUpToTheirLimit) {
  auto buy = [&] { return ada.Ask<CS_PacketItemBuyBagRes, CS_PacketItemBuyBagReq>()->res; };
  EXPECT_EQ(buy(), ERROR_NONE);
  // Her starting gold pays for one pocket but not for a second.
  EXPECT_EQ(buy(), ERROR_ITEM_BUY_BAG_NO_MONEY);
  Give(kGold, 100'000);
  server.Do([&] {
    // One pocket has been bought by now, so the bag holds its basic limit plus one pocket's worth
    // of places.
    const int places = server.catalogue.Value("BAG_LIMIT") + server.catalogue.Value("BAG_POCKET");
    auto& items = Bag::Items(server, ada.usersn);
    for (int code = 20100; std::ssize(items) < places + 1; ++code)  // + 1: the pocket takes no place
      if (server.catalogue.Item(code) && !Bag::Find(server, ada.usersn, code))
        Bag::Give(server, ada.usersn, code, 1);
  });
  EXPECT_EQ(Buy({ShopEntry(kRose)}, {1}), ERROR_SHOP_BUY_NO_SLOT);
  // These are the second to the tenth pocket; the eleventh is refused below, although she has gold
  // left.
  for (int pocket = 2; pocket <= 10; ++pocket) EXPECT_EQ(buy(), ERROR_NONE);
  EXPECT_EQ(Buy({ShopEntry(kRose)}, {1}), ERROR_NONE);
  const int gold = CountOwned(kGold);
  EXPECT_EQ(buy(), ERROR_ITEM_BUY_BAG_LIMIT);
  EXPECT_EQ(CountOwned(kGold), gold);
}

TEST_F(Goods, ANameChangeCostsACardAndFreesTheOldName) {
  constexpr int kNameCard = 100030;
  auto rename = [&](Guest& who, const char* nick) {
    return who.Ask<CS_PacketChangeNickRes, CS_PacketChangeNickReq>([&](auto& r) { r.newnick = nick; })->res;
  };
  EXPECT_EQ(rename(ada, "Marlo"), ERROR_ITEM_CHANGE_NICK_NOMONEY);
  Give(kNameCard, 1);
  // Names are compared without regard to case, and letters that look alike count as equal. The
  // refused attempts must leave the card alone, because the same one pays for the valid change
  // below.
  EXPECT_EQ(rename(ada, "ben"), ERROR_ITEM_CHANGE_NICK_ALREADY);
  EXPECT_EQ(rename(ada, "Веn"), ERROR_ITEM_CHANGE_NICK_ALREADY) << "two of its letters are Cyrillic";
  EXPECT_EQ(rename(ada, "Ｂen"), ERROR_ITEM_CHANGE_NICK_ALREADY) << "a wide letter";
  EXPECT_EQ(rename(ada, "[b]"), ERROR_ITEM_CHANGE_NICK_INVALID);
  EXPECT_EQ(rename(ada, "Marlo"), ERROR_NONE);
  EXPECT_EQ(CountOwned(kNameCard), 0);
  server.Do([&] {
    EXPECT_EQ(Players::Find(server, "marlo"), ada.usersn);
    // Find answers 0 for a name that nobody has, so the old name is free again.
    EXPECT_EQ(Players::Find(server, "Ada"), 0);
  });
}

TEST_F(Goods, ACouponNeedsItsMinimumPrice) {
  Give(kCoupon, 1);
  EXPECT_EQ(Buy({ShopEntry(kWings)}, {1}, kCoupon), ERROR_SHOP_BUY_CANNOT_USECARD);
  // The permanent wings cost 125 diamonds and the coupon takes off 50. Ada has 100, so she can pay
  // only because the discount is applied before her purse is checked; 25 are left and the coupon
  // is gone.
  EXPECT_EQ(Buy({ShopEntry(kWings, kForEver)}, {1}, kCoupon), ERROR_NONE);
  EXPECT_EQ(std::pair(CountOwned(kDiamonds), CountOwned(kCoupon)), std::pair(100 - (125 - 50), 0));
  Give(kCoupon, 1);
  server.Do([&] { Wallet::Give(server, ada.usersn, MONEYTYPE::MCASH, 100); });
  ada.Ask<CS_PacketItemShopSendRes, CS_PacketItemShopSendReq>([&](auto& request) {
    request.shopbatch = std::make_shared<ShopBatch>();
    request.shopbatch->shopid = {ShopEntry(kWings, kForEver)}, request.shopbatch->buycnt = {1};
    request.targetsn = ben.usersn, request.itemcode = kCoupon;
  });
  // The 25 diamonds left and the 100 given make 125, and the present costs 75, which leaves 50.
  EXPECT_EQ(CountOwned(kDiamonds), 200 - 2 * (125 - 50)) << "also for a present";
}

TEST_F(Goods, RentedItemsExpireOnTime) {
  ASSERT_EQ(Buy({ShopEntry(kDress)}, {1}), ERROR_NONE);
  ada.Send<CS_PacketUserinfoSelfReq>();
  // This takes out the bag updates received so far, so that the count below covers only the
  // expiry.
  ada.Heard<CS_PacketUpdateBagRes>();
  // The first choice lasts seven days. The clock stops ten seconds before the end, when the dress
  // must still be there, and the twelve seconds below carry it past the end.
  Time::Turn(7 * kDay - 10);
  EXPECT_EQ(CountOwned(kDress), 1);
  Seconds(12);
  EXPECT_EQ(ada.Heard<CS_PacketUpdateBagRes>().size(), 1u);
  EXPECT_EQ(CountOwned(kDress), 0);
}

TEST_F(Goods, ItemsAreUsedOnceAndOnlyWhenTheyHaveAnEffect) {
  // There are two of each item except the chest, so a second use of a spotlight cannot fail merely
  // because none is left.
  for (int code : {kChest, kRose, kLesserTop, kGreaterTop}) Give(code, code == kChest ? 1 : 2);
  // A negative count is refused although she owns a chest, and the chest must survive for the
  // valid use below.
  EXPECT_EQ(Use(kChest, -1)->res, ERROR_ITEM_USE_NO_ITEM);
  EXPECT_EQ(Use(kRose)->res, ERROR_ITEM_USE_FAILED);
  EXPECT_EQ(CountOwned(kRose), 2);
  EXPECT_EQ(Use(kChest)->gotcode.size(), 2u);
  EXPECT_EQ(Use(kChest)->res, ERROR_ITEM_USE_NO_ITEM);
  Give(kBox, 1);
  EXPECT_EQ(Use(kBox)->gotcnt, (std::vector{3, 3, 3, 10}));

  Create(ada);
  EXPECT_EQ(Use(kLesserTop)->res, ERROR_NONE);
  EXPECT_EQ(Use(kLesserTop)->res, ERROR_ITEM_USE_ALREADY_ROOMTOP);
  // A spotlight cannot be lit again while it shines, but the greater one may replace the lesser.
  EXPECT_EQ(Use(kGreaterTop)->res, ERROR_NONE);
  EXPECT_EQ(Info().roomtopcode, kGreaterTop);
  // The spotlight lasts an hour; two more seconds let the server notice that it is over.
  Time::Turn(3600);
  Seconds(2);
  EXPECT_EQ(Info().roomtopcode, 0);
}

TEST_F(Goods, ASpotlightLitUnderAFastClockExpiresInTime) {
  // The LL matters: 30,000 days are 2,592,000,000 seconds, more than a 32-bit int can hold.
  Time::SetUtc(Time::Utc() + 30'000LL * kDay);
  Give(kLesserTop, 2);
  Create(ada);
  EXPECT_EQ(Use(kLesserTop)->res, ERROR_NONE);
  Leave(ada);
  Time::SetUtc(Time::Utc() - 30'000LL * kDay);
  Create(ada);
  // The spotlight still counts as lit after the clock went back and Ada opened another room. It
  // must then end within an hour of the corrected clock, not 30,000 days later. The refusal keeps
  // her second card, which is used below.
  EXPECT_EQ(Use(kLesserTop)->res, ERROR_ITEM_USE_ALREADY_ROOMTOP);
  Time::Turn(3601);
  EXPECT_EQ(Use(kLesserTop)->res, ERROR_NONE);
}

TEST_F(Goods, AnItemWaitingInTheMailCannotBeBoughtAgain) {
  Give(kGold, 10000);
  server.Do([&] {
    Qm::PacketNoteInfoLite head;
    // The dress is attached as a permanent item and never opened, so it is in a letter and not in
    // the bag when she tries to buy it.
    Mail::Attach(head, kDress, Bag::kForEver);
    Mail::Send(server, ada.usersn, head, "For you");
  });
  const int gold = CountOwned(kGold);
  EXPECT_EQ(Buy({ShopEntry(kDress, kForEver)}, {1}), ERROR_SHOP_BUY_ZHEKOU_FOREVER);
  EXPECT_EQ(CountOwned(kGold), gold);
}

// Items in the mail count as owned: a duplicate would be worth more than the chest.
TEST_F(Goods, ChestsDrawNothingTwiceWhileTheBagIsFull) {
  constexpr int kGoldenChest = 27103, kChests = 20;
  Give(kGoldenChest, kChests);
  FillTheBag();
  // With no place in the bag, the contents go out as letters, which are searched below.
  for (int chest = 0; chest < kChests; ++chest) Use(kGoldenChest);
  std::map<int, int> times;
  const auto list = ada.Ask<CS_PacketNoteListRes, CS_PacketNoteListReq>();
  // Only permanent items are counted, over all letters together; other goods may come more than
  // once.
  for (auto& letter : list->notelist)
    for (std::size_t i = 0; i < letter->pid.size(); ++i)
      if (letter->pidcnt[i] == Bag::kForEver) ++times[letter->pid[i]];
  // Without this check the loop below would also pass if no letter held a permanent item.
  EXPECT_FALSE(times.empty());
  for (auto [code, count] : times) EXPECT_EQ(count, 1) << code;
}

TEST_F(Goods, OnlyItemsOwnedForeverAreSoldAndOnlyOnce) {
  auto sell = [&](std::vector<int> codes) {
    return ada
        .Ask<CS_PacketItemSellRes, CS_PacketItemSellReq>([&](auto& request) { request.itemcode = codes; })
        ->res;
  };
  Give(kRose, 3);
  Give(kCrown, 1);
  Give(kDress, 7);
  const int gold = CountOwned(kGold);
  // The lists are empty, name an item twice, include a dress that is not permanent, or name
  // something not owned, money or an unknown code. One bad code refuses the whole list, so the
  // roses stay.
  for (auto codes : {std::vector<int>{}, {kRose, kRose}, {kRose, kDress}, {kWings}, {kGold}, {INT32_MAX}})
    EXPECT_EQ(sell(codes), ERROR_ITEM_SELL_CANNOT_DEL);
  EXPECT_EQ(CountOwned(kGold), gold);
  EXPECT_EQ(sell({kRose, kCrown}), ERROR_NONE);
  // Naming a code sells the whole stack: three roses at 2 gold and one crown at 400 make 406.
  EXPECT_EQ(CountOwned(kGold), gold + 3 * 2 + 400);
  EXPECT_EQ(CountOwned(kRose) + CountOwned(kCrown), 0);
}

TEST_F(Goods, TenPiecesMakeAHat) {
  int hat = 0;
  server.Do([&] { hat = server.catalogue.Item(kGreenPiece)->subItems.at(0); });
  // The request carries the number of pieces that the player's game showed as the price, and the
  // server must compare it with its own.
  auto make = [&](int shown = 10) {
    return ada
        .Ask<CS_PacketFragExchangeRes, CS_PacketFragExchangeReq>(
            [&](auto& r) { r.itemcode = hat, r.fragments = shown; })
        ->res;
  };
  Give(kGreenPiece, 9);
  EXPECT_EQ(make(), ERROR_FRAG_NOITEM);
  // Now she has 20 pieces, enough for two hats. The last attempt is therefore refused because she
  // owns the hat, not for lack of pieces, and 10 pieces remain.
  Give(kGreenPiece, 11);
  EXPECT_EQ(make(8), ERROR_SHOP_BUY_UNKNOWN) << "her game has not started since it took eight";
  EXPECT_EQ(make(), ERROR_NONE);
  EXPECT_EQ(make(), ERROR_SHOP_BUY_ZHEKOU_FOREVER);
  EXPECT_EQ(std::pair(CountOwned(kGreenPiece), CountOwned(hat)), std::pair(10, 1));
}

TEST_F(Goods, APresentUsesTheBagFirstAndIsShownInTheRoom) {
  Create(ada);
  Enter(ben);
  Give(kRose, 2);
  const int gold = CountOwned(kGold);
  // Among these are Ada herself, Cleo, who has not entered the room, and counts that are zero,
  // negative or huge. 500 roses fail on price: two come from the bag and 498 would cost 4980 gold.
  for (auto [target, code, count] : {std::tuple(ada.usersn, kRose, 1),
                                     {cleo.usersn, kRose, 1},
                                     {ben.usersn, kRose, 0},
                                     {ben.usersn, kRose, -3},
                                     {ben.usersn, kRose, INT32_MAX},
                                     {ben.usersn, kRose, 500},
                                     {ben.usersn, kCrown, 6},
                                     {ben.usersn, kChest, 1}})
    EXPECT_NE(Present(target, code, count), ERROR_NONE) << code << " " << count;
  EXPECT_TRUE(ben.Heard<CS_PacketItemSendPresentRes>().empty());

  EXPECT_EQ(Present(ben.usersn, kRose, 5), ERROR_NONE);
  // Two roses come from the bag and the other three are bought at 10 gold each.
  EXPECT_EQ(std::pair(CountOwned(kRose), CountOwned(kGold)), std::pair(0, gold - 30));
  EXPECT_EQ(ben.Heard<CS_PacketItemSendPresentRes>().at(0)->res, ERROR_SEND_PRESENT_NOTICE);
  Seconds(4);
  auto log = ben.Ask<CS_PacketItemPresentLogRes, CS_PacketItemPresentLogReq>();
  EXPECT_EQ(log->itemcnt, std::vector{5});
  EXPECT_NEAR(log->presentlog.at(0)->sendsec, 4, 1);
}

TEST_F(Goods, AnActivePropHelpsInOneRoundPerCard) {
  constexpr int kDoubleGold = 100001, kDoublePoints = 100000, kSafetyNet = 100003;
  Create(ada);
  for (int prop : {kDoubleGold, kDoublePoints, kSafetyNet}) Give(prop, 1);
  // The card for double points stays inactive and must still be there at the end.
  for (int prop : {kDoubleGold, kSafetyNet})
    ada.Send<CS_PacketItemEquipReq>([&](auto& request) { request.itemcode = prop, request.inuse = true; });
  auto dance = [&] {
    auto record = std::make_shared<PacketRecord>();
    record->usersn = ada.usersn, record->score = 1, record->rank_panding = RANK_PANDING::RANK_F;
    server.Do([&] { PayRewards(*Rooms::Find(server, number), {record}); });
    return record->base_gcash;
  };
  // The safety net lifts the F to a B, worth eight times as much, and the other card doubles the
  // gold, so the first round pays 16 times a plain F. The second round must run afterwards, when
  // both cards are used up, to give that plain amount.
  const int helped = dance();
  EXPECT_EQ(helped, dance() * 8 * 2) << "a B pays eight times an F";
  EXPECT_EQ(CountOwned(kDoublePoints), 1);
}

TEST_F(Goods, InhabitantsGivePresentsAndThankForThem) {
  Create(ada, "");
  std::vector<std::shared_ptr<CS_PacketItemSendPresentRes>> notices;
  // The moment of the present is not fixed, so the test waits up to 300 seconds in steps of ten
  // and stops at the first one.
  for (int i = 0; i < 30 && notices.empty(); ++i) {
    Seconds(10);
    notices = ada.Heard<CS_PacketItemSendPresentRes>();
  }
  ASSERT_FALSE(notices.empty());
  EXPECT_EQ(notices[0]->targetsn, ada.usersn);
  // Earlier chat is taken out first, so that whatever is heard after the present can count as
  // thanks.
  ada.Heard<CS_PacketChatRoomRes>();
  ASSERT_EQ(Present(notices[0]->sourcesn, kRose, 1), ERROR_NONE);
  Seconds(3);
  EXPECT_FALSE(ada.Heard<CS_PacketChatRoomRes>().empty());

  Leave(ada);
  Seconds(20);
  ada.Heard<CS_PacketChatPrivateRes>();
  ASSERT_EQ(Present(notices[0]->sourcesn, kRose, 1), ERROR_NONE);
  Seconds(3);
  EXPECT_FALSE(ada.Heard<CS_PacketChatPrivateRes>().empty()) << "from afar the thanks are whispered";
}

}  // namespace
