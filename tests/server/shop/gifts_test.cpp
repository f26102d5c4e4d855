// Tests mail, gifts and the smaller shops: no payment without goods, and no gift given twice.
#include <gtest/gtest.h>

#include "client/config/rows/shops.hpp"
#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/lottery.hpp"
#include "client/protocol/messages/mail.hpp"
#include "client/protocol/messages/offers.hpp"
#include "client/protocol/messages/shop.hpp"
#include "engine/device/device.hpp"
#include "server/core/days.hpp"
#include "server/core/results.hpp"
#include "server/player/mail.hpp"
#include "server/shop/till.hpp"
#include "server/town/inhabitants.hpp"
#include "tests/server/guest.hpp"
#include "tests/server/own_catalogue.hpp"

namespace {

using namespace Qm;
using namespace Server;
using enum ret_error_code;

// A shop entry is the item's code times ten plus a digit for the variant, so the hoodie for a week
// is 204001; the tests add 2 to it for the permanent one.
constexpr int kHoodie = 20400, kHoodieForAWeek = kHoodie * 10 + 1, kRose = 25001, kSailorForABaby = 9200141;
// The zero value, with which the server answers that a request has succeeded.
constexpr ret_error_code kYes{};

// The two lists run in parallel: the count at a position belongs to the entry at the same
// position.
std::shared_ptr<ShopBatch> Basket(int shopID, int count) {
  auto batch = std::make_shared<ShopBatch>();
  batch->shopid = {shopID};
  batch->buycnt = {count};
  return batch;
}

// Gives each test its own server with two players, and a clock that the test can move.
struct Giving : testing::Test {
  Giving() { Time::Turn(Midnight(1) - Now() + 60); }  // starts a minute after midnight
  // The clock is shared by the whole program, so it must run normally again for the tests that
  // follow.
  ~Giving() override { Time::UseSystemClock(); }

  int Gold(Guest& who) {
    int gold = 0;
    server.Do([&] { gold = Players::Base(server, who.usersn).gcash; });
    return gold;
  }
  void GiveMoney(Guest& who) {
    server.Do([&] {
      for (auto money : {MONEYTYPE::GCASH, MONEYTYPE::MCASH, MONEYTYPE::DCASH})
        Wallet::Give(server, who.usersn, money, 100'000);
    });
  }
  // Lists unread letters before read ones and newer before older, which the tests rely on when
  // they use the first or the last.
  static auto Letters(Guest& who) { return who.Ask<CS_PacketNoteListRes, CS_PacketNoteListReq>()->notelist; }
  static ret_error_code TakeAttachment(Guest& who, int id) {
    return who.Ask<CS_PacketNoteFetchRes, CS_PacketNoteFetchReq>([&](auto& request) { request.noteid = id; })
        ->res;
  }
  // `note` names the payment request that this gift answers; 0 stands for a gift of one's own
  // accord.
  static ret_error_code Give(Guest& who, int target, std::shared_ptr<ShopBatch> batch, int note = 0) {
    return who
        .Ask<CS_PacketItemShopSendRes, CS_PacketItemShopSendReq>([&](auto& request) {
          request.targetsn = target, request.shopbatch = batch, request.noteid = note;
        })
        ->res;
  }
  static ret_error_code AskForHoodie(Guest& who, int target) {
    return who
        .Ask<CS_PacketItemShopTakeRes, CS_PacketItemShopTakeReq>(
            [&](auto& request) { request.targetsn = target, request.shopbatch = Basket(kHoodieForAWeek, 1); })
        ->res;
  }
  static auto ListSaleOffers(Guest& who) {
    return who.Ask<CS_PacketShopZhekouInfoRes, CS_PacketShopZhekouInfoReq>()->shopinfo;
  }
  static ret_error_code BuyOffer(Guest& who, int id) {
    return who
        .Ask<CS_PacketShopZhekouBuyRes, CS_PacketShopZhekouBuyReq>([&](auto& request) { request.id = id; })
        ->res;
  }
  // Turning the clock runs nothing by itself. The empty calls make the server go round, so that
  // due timers, and work that they set off, are done before the test looks.
  void PassTime(double seconds) {
    Time::Turn(seconds);
    for (int round = 0; round < 3; ++round) server.Do([] {});
  }

  // Must stand before the guests, who need the server when they are created and must be gone
  // before it is.
  GameServer server;
  Guest ada{server, "Ada"}, ben{server, "Ben"};
};

}  // namespace

TEST_F(Giving, AnAttachmentIsTakenOnceByItsOwnerAndWaitsForRoom) {
  ASSERT_EQ(Give(ada, ben.usersn, Basket(kHoodieForAWeek, 1)), kYes);
  const int id = Letters(ben).at(0)->id;
  EXPECT_EQ(TakeAttachment(ada, id), ERROR_NOTE_FETCH_NOMAIL);
  // Even its owner cannot delete a letter whose attachment is still in it; the attempts below find
  // it in place.
  for (Guest* who : {&ada, &ben}) who->Send<CS_PacketNoteDelReq>([&](auto& request) { request.noteid = id; });
  server.Do([&] {
    // Fills the bag up to its limit. The hoodie is left out, because a gift that is already owned
    // would be turned into money and need no room.
    for (auto* thing : server.catalogue.Items(0))
      if (thing->id != kHoodie &&
          std::ssize(Bag::Items(server, ben.usersn)) < server.catalogue.Value("BAG_LIMIT"))
        Bag::Give(server, ben.usersn, thing->id, 1);
  });
  EXPECT_EQ(TakeAttachment(ben, id), ERROR_NOTE_FETCH_NO_SLOT);
  // Longer than the thirty days after which unread letters expire, yet the attachment is still
  // there, and by now the bag has room again.
  PassTime(40 * kDay);
  EXPECT_EQ(TakeAttachment(ben, id), kYes);
  EXPECT_EQ(TakeAttachment(ben, id), ERROR_NOTE_FETCH_NOMAIL);
}

TEST_F(Giving, LettersShowAndDeliverAllItemsOfTheirBoxes) {
  constexpr int kBox = 27104, kDoubleXp = 100000;
  constexpr std::size_t kPlaces = 5;
  auto owned = [&](int code) {
    int count = 0;
    server.Do([&] {
      auto* item = Bag::Find(server, ben.usersn, code);
      count = item ? item->itemcnt : 0;
    });
    return count;
  };
  GiveMoney(ada);
  auto basket = Basket(kHoodieForAWeek, 1);
  server.Do([&] {
    basket->shopid.push_back(server.catalogue.OfferOf(kBox)->shopID);
    basket->shopid.push_back(server.catalogue.OfferOf(kRose)->shopID);
  });
  // One hoodie, two boxes and one offer of roses, in the order in which `shopid` was filled.
  basket->buycnt = {1, 2, 1};
  ASSERT_EQ(Give(ada, ben.usersn, basket), kYes);
  for (auto& letter : Letters(ben)) {
    std::size_t places = 0;
    // A box takes as many places as it has contents, since the letter shows those; a hoodie beside
    // a box of three would make four.
    for (int code : letter->pid) places += code == kBox ? server.catalogue.Item(kBox)->subItems.size() : 1;
    EXPECT_LE(places, kPlaces);
    EXPECT_EQ(TakeAttachment(ben, letter->id), kYes);
  }
  EXPECT_TRUE(Letters(ben).empty());
  // The boxes arrive opened. Each of the two holds 3 of `kDoubleXp` and 10 roses, and one more
  // rose was bought on its own.
  EXPECT_EQ(owned(kBox), 0);
  EXPECT_EQ(owned(kDoubleXp), 2 * 3);
  EXPECT_EQ(owned(kRose), 2 * 10 + 1);
  EXPECT_EQ(owned(kHoodie), 1);
}

TEST_F(Giving, MoneyInALetterWaitsWhileThePurseIsFull) {
  auto fill = [&](int gold) { server.Do([&] { Players::Base(server, ada.usersn).gcash = gold; }); };
  // Only 5 more gold fit, so of the 100 given the other 95 go into a letter. The last line finds
  // exactly these in the emptied purse.
  fill(INT32_MAX - 5);
  server.Do([&] { Wallet::Give(server, ada.usersn, MONEYTYPE::GCASH, 100); });
  const int id = Letters(ada).at(0)->id;
  EXPECT_EQ(TakeAttachment(ada, id), kPurseFull);
  // A refused attempt must leave the letter as it was, or the money would be lost.
  EXPECT_EQ(Letters(ada).at(0)->id, id);
  fill(0);
  EXPECT_EQ(TakeAttachment(ada, id), kYes);
  EXPECT_EQ(Gold(ada), 95);
}

TEST_F(Giving, ReadLettersExpireAfterThreeDaysAndUnreadAfterThirty) {
  server.Do([&] {
    for (auto* text : {"one", "two"}) Mail::Send(server, ada.usersn, {}, text);
  });
  ada.Send<CS_PacketNoteReadReq>([](auto& request) { request.noteid = 2; });
  // Letter 2 is newer but has been read, so the unread one comes first.
  EXPECT_EQ(Letters(ada).at(0)->id, 1);
  // After four days the read letter is gone; after 31 in all, the unread one too.
  PassTime(4 * kDay);
  EXPECT_EQ(Letters(ada).size(), 1u);
  PassTime(27 * kDay);
  EXPECT_TRUE(Letters(ada).empty());
}

TEST_F(Giving, ARefusedGiftCostsNothing) {
  Guest cai(server, "Cai");
  cai.Send<CS_PacketBlackListAddReq>([&](auto& request) { request.usersn = ada.usersn; });
  const int gold = Gold(ada);
  // Each row breaks one rule: target, shop entry, count and the expected answer. INT32_MAX is
  // refused as a count before any price is computed, while 9999 gets as far as the purse and fails
  // there.
  const std::tuple<int, int, int, ret_error_code> cases[] = {
      {ada.usersn, kHoodieForAWeek, 1, ERROR_SHOP_SEND_SELF},
      {987654, kHoodieForAWeek, 1, ERROR_SHOP_SEND_UNKNOWN},
      {cai.usersn, kHoodieForAWeek, 1, ERROR_SOCIAL_BLACKLIST_EXIST},
      {ben.usersn, 7, 1, ERROR_SHOP_SEND_NO_ITEM},
      {ben.usersn, kSailorForABaby, 1, ERROR_SHOP_SEND_UNKNOWN},
      {ben.usersn, kHoodieForAWeek, 0, ERROR_SHOP_SEND_NO_ITEM},
      {ben.usersn, kHoodieForAWeek, -1, ERROR_SHOP_SEND_NO_ITEM},
      {ben.usersn, kHoodieForAWeek, INT32_MAX, ERROR_SHOP_SEND_NO_ITEM},
      {ben.usersn, kHoodieForAWeek, 9999, ERROR_SHOP_SEND_NO_MONEY}};
  for (auto [target, entry, count, result] : cases)
    EXPECT_EQ(Give(ada, target, Basket(entry, count)), result);
  // Whoever has blocked a player is not asked to pay for them either.
  EXPECT_EQ(AskForHoodie(ada, cai.usersn), ERROR_SOCIAL_BLACKLIST_EXIST);
  EXPECT_EQ(Gold(ada), gold);
  EXPECT_TRUE(Letters(ben).empty() && Letters(cai).empty());
}

TEST_F(Giving, AGiftAlreadyOwnedIsPaidOutUnlessItWasTimed) {
  // The week is covered by the permanent hoodie and brings nothing; the second permanent one is
  // paid out in gold.
  for (auto [entry, bringsMoney] : {std::pair{kHoodieForAWeek, false}, {kHoodieForAWeek + 2, true}}) {
    Guest cleo(server, Format("Cleo{0}", entry));
    ASSERT_EQ(Give(ben, cleo.usersn, Basket(entry, 1)), kYes);
    // Must come after the gift, since the shop refuses to send what the receiver already owns for
    // ever.
    server.Do([&] { Bag::Reward(server, cleo.usersn, kHoodie, Bag::kForEver); });
    const int gold = Gold(cleo);
    EXPECT_EQ(TakeAttachment(cleo, Letters(cleo).at(0)->id), kYes);
    EXPECT_EQ(Gold(cleo) > gold, bringsMoney);
    const auto news = cleo.Ask<CS_PacketMessageBoxRes, CS_PacketMessageBoxReq>()->messagebox;
    EXPECT_TRUE(news.at(0)->content.starts_with("You already own ")) << news.at(0)->content;
  }
}

TEST_F(Giving, ItemsOwnedForeverAreNeitherGivenNorAskedFor) {
  const auto forEver = Basket(kHoodieForAWeek + 2, 1);
  ASSERT_EQ(Give(ada, ben.usersn, forEver), kYes);
  EXPECT_EQ(Give(ada, ben.usersn, forEver), ERROR_SHOP_SEND_WISH_ALREADY) << "it still lies in the mail";
  // The permanent hoodie in Ben's mail counts as his, so he cannot ask for one for a week either.
  EXPECT_EQ(AskForHoodie(ben, ada.usersn), ERROR_SHOP_BUY_ZHEKOU_FOREVER);
}

TEST_F(Giving, AFloodOfGiftsLeavesTheMailboxReadable) {
  server.Do([&] {
    auto head = Mail::MakeLetterHead(server, ada.usersn, NOTE_TYPE::NOTE_TYPE_SEND);
    Mail::Attach(head, kRose, 1);
    // Goes past the shop, so that the letters cost nothing and only the mailbox is tested.
    for (int i = 0; i < 150; ++i) Mail::Send(server, ben.usersn, head, "");
  });
  EXPECT_EQ(Letters(ben).size(), 100u);
  EXPECT_EQ(TakeAttachment(ben, Letters(ben).front()->id), kYes);
  // The list shows the newest 100 of 150, from 150 down to 51. Taking the first makes room for
  // number 50 at the end.
  EXPECT_EQ(Letters(ben).back()->id, 50) << "an older one has moved up";
}

TEST_F(Giving, PaymentRequestsPushOutNeitherLettersNorPresents) {
  server.Do(
      [&] { Mail::Send(server, ben.usersn, Mail::MakeLetterHead(server, ada.usersn, {}), "Yours, Ada"); });
  ASSERT_EQ(Give(ada, ben.usersn, Basket(kHoodieForAWeek, 1)), kYes);
  for (int i = 0; i < 110; ++i) {
    Guest stranger(server, Format("Stranger{0}", i));
    // Each request is accepted, even when it pushes out an older one.
    ASSERT_EQ(AskForHoodie(stranger, ben.usersn), kYes);
  }
  const auto letters = Letters(ben);
  EXPECT_EQ(std::ranges::count(letters, ada.usersn, &PacketNoteInfoLite::sendersn), 2);
  // Ada's letter and present, and only 20 of the 110 requests, which have a limit of their own.
  EXPECT_EQ(letters.size(), 22u);
}

TEST_F(Giving, LettersAndFriendsPresentsSurviveAFloodOfGifts) {
  // Friendship is what protects Ada's present here; without it, her gift would be one among those
  // of the strangers.
  ben.Send<CS_PacketFriendAddReq>([&](auto& request) { request.usersn = ada.usersn; });
  server.Do(
      [&] { Mail::Send(server, ben.usersn, Mail::MakeLetterHead(server, ada.usersn, {}), "Yours, Ada"); });
  ASSERT_EQ(Give(ada, ben.usersn, Basket(kHoodieForAWeek, 1)), kYes);
  for (int i = 0; i < 110; ++i) {
    Guest stranger(server, Format("Stranger{0}", i));
    ASSERT_EQ(Give(stranger, ben.usersn, Basket(kRose * 10 + 1, 1)), kYes);
  }
  server.Do(
      [&] { Mail::Send(server, ben.usersn, Mail::MakeLetterHead(server, ada.usersn, {}), "Once more"); });
  const auto letters = Letters(ben);
  EXPECT_EQ(std::ranges::count(letters, ada.usersn, &PacketNoteInfoLite::sendersn), 3);
  // 113 letters were sent and 100 stay, so the 13 that had to go are all from strangers.
  EXPECT_EQ(letters.size(), 100u);
}

TEST_F(Giving, AFriendsPresentStaysInTheNewsDespiteAFloodOfGifts) {
  ben.Send<CS_PacketFriendAddReq>([&](auto& request) { request.usersn = ada.usersn; });
  ASSERT_EQ(Give(ada, ben.usersn, Basket(kRose * 10 + 1, 1)), kYes);
  for (int i = 0; i < 60; ++i) {
    Guest stranger(server, Format("Stranger{0}", i));
    ASSERT_EQ(Give(stranger, ben.usersn, Basket(kRose * 10 + 1, 1)), kYes);
  }
  const auto news = ben.Ask<CS_PacketMessageBoxRes, CS_PacketMessageBoxReq>()->messagebox;
  EXPECT_EQ(news.size(), 50u);
  // Of 61 pieces of news 50 are kept, newest first. Ada's is the oldest and would have been the
  // first to go, but stays in the last place.
  EXPECT_EQ(news.back()->usersn, ada.usersn);
}

TEST_F(Giving, APaymentRequestIsPaidOnceExactlyAsAsked) {
  ASSERT_EQ(AskForHoodie(ada, ben.usersn), kYes);
  const int id = Letters(ben).at(0)->id;
  // A request shows a hoodie but holds none, so there is nothing to take out of it.
  EXPECT_EQ(TakeAttachment(ben, id), ERROR_NOTE_FETCH_NOMAIL);
  // The basket must match the request. The refusal leaves the request open, so the right basket
  // can still pay it, but just once.
  EXPECT_EQ(Give(ben, ada.usersn, Basket(kRose * 10 + 1, 1), id), ERROR_SHOP_REFUSED_NOMAIL);
  EXPECT_EQ(Give(ben, ada.usersn, Basket(kHoodieForAWeek, 1), id), kYes);
  EXPECT_EQ(Give(ben, ada.usersn, Basket(kHoodieForAWeek, 1), id), ERROR_SHOP_REFUSED_NOMAIL);
  EXPECT_EQ(Letters(ada).size(), 1u);
}

TEST_F(Giving, AnInhabitantPaysAModestRequest) {
  int neighbour = 0;
  server.Do([&] { neighbour = Inhabitants::Named(server, "Solmi").usersn; });
  ASSERT_EQ(AskForHoodie(ada, neighbour), kYes);
  PassTime(10);
  // The letter names the item, not the shop entry that was asked for.
  EXPECT_EQ(Letters(ada).at(0)->pid, std::vector{kHoodie});
}

TEST_F(Giving, InhabitantsGrantFiveRequestsADayAcrossARestart) {
  const std::string file = Device::persistentPath + "/gifts.db";
  std::size_t gifts = 0;
  for (int run = 0; run < 2; ++run) {
    // The server of each run ends with the loop body, before the next one opens the same file. The
    // number of grants must therefore come from the database.
    GameServer town({.database = file});
    Guest cleo(town, "Cleo");
    int neighbour = 0;
    town.Do([&] { neighbour = Inhabitants::Named(town, "Solmi").usersn; });
    for (int request = 0; request < 4; ++request) {
      ASSERT_EQ(AskForHoodie(cleo, neighbour), kYes);
      // `PassTime` would move only the fixture's server, so the same is done here for `town`.
      // Eight requests take 160 seconds, which keeps them within one day.
      Time::Turn(20);
      for (int round = 0; round < 3; ++round) town.Do([] {});
    }
    // Assigned, not added up, because the second run still finds the letters of the first: 4
    // gifts, then 1 more out of the next 4 requests.
    gifts = std::ranges::count(Letters(cleo), std::vector{kHoodie}, &PacketNoteInfoLite::pid);
  }
  EXPECT_EQ(gifts, 5u);
}

TEST_F(Giving, SaleOffersHaveHoursAndLimitsAndGroupsFillUp) {
  GiveMoney(ada);
  const auto offers = ListSaleOffers(ada);
  const int limited = offers.at(1)->id, group = offers.at(2)->id;
  // The last offer opens later in the day, and the fixture starts a minute after midnight.
  EXPECT_EQ(BuyOffer(ada, offers.back()->id), ERROR_SHOP_BUY_ZHEKOU_NO_OPEN);
  EXPECT_EQ(BuyOffer(ada, limited), kYes);
  EXPECT_EQ(BuyOffer(ada, limited), ERROR_SHOP_BUY_ZHEKOU_LIMITED);
  EXPECT_EQ(BuyOffer(ada, group), kYes);
  EXPECT_EQ(BuyOffer(ada, group), ERROR_SHOP_BUY_ZHEKOU_NO_ALREADY);
  // A group purchase is paid at once but delivered only when the group is full.
  EXPECT_TRUE(Letters(ada).empty());
  const auto wished = ada.Ask<CS_PacketItemWishRes, CS_PacketItemWishReq>([&](auto& request) {
    // The digit 3 asks for the permanent variant. The thing is paid for though not yet delivered,
    // and that already counts as owning it.
    request.shopbatch = Basket(offers[2]->itemcode * 10 + 3, 1);
    request.title = "Please";
  });
  EXPECT_EQ(wished->res, ERROR_SHOP_BUY_ZHEKOU_FOREVER) << "a second one would bring its full price";
  // Within these 90 seconds inhabitants join and fill the group.
  PassTime(90);
  EXPECT_EQ(Letters(ada).at(0)->pid, std::vector{offers[2]->itemcode});
  PassTime(kDay);
  EXPECT_EQ(BuyOffer(ada, offers[0]->id), ERROR_SHOP_BUY_ZHEKOU_NO_OPEN);
}

TEST_F(Giving, AnUnfilledGroupPurchaseIsRefunded) {
  GiveMoney(ada);
  const auto group = ListSaleOffers(ada).at(2);
  ASSERT_EQ(BuyOffer(ada, group->id), kYes);
  PassTime(kDay);  // passes the deadline while no player opens the sale
  // In one leap over the whole day nobody gets to join, so the full price comes back by letter.
  EXPECT_EQ(Letters(ada).at(0)->pidcnt, std::vector{group->moneycost});
}

// The price changes after an inhabitant has joined the purchase.
TEST_F(Giving, AGroupPurchaseCountsThePaidPriceAfterARelease) {
  GiveMoney(ada);
  const auto group = ListSaleOffers(ada).at(2);
  ASSERT_EQ(BuyOffer(ada, group->id), kYes);
  PassTime(30);  // until an inhabitant has joined the purchase
  // The release doubles the price and sets the currency anew while the group is still open.
  ChangeCatalogue(server, [&](auto& all) {
    for (auto& offer : all.offers)
      if (offer->item == group->itemcode) offer->cost *= 2, offer->costType = 1;
  });
  const auto wealth = [&] {
    int points = 0;
    server.Do([&] { points = Players::Base(server, ada.usersn).consumeexp; });
    return points;
  };
  // Read after the payment: the points for spending are added only when the group is complete.
  const int before = wealth();
  PassTime(90);
  EXPECT_EQ(Letters(ada).at(0)->pid, std::vector{group->itemcode});
  // What counts is the currency that Ada paid with, not the one in the catalogue by now.
  EXPECT_EQ(wealth() > before, group->moneytype == MONEYTYPE::MCASH);
}

TEST_F(Giving, GroupPurchasesAreJoinedByVaryingInhabitants) {
  GiveMoney(ada);
  constexpr int kDays = 12;
  std::set<int> joined;
  for (int day = 0; day < kDays; ++day) {
    const auto group = ListSaleOffers(ada).at(2);
    auto owners = [&] {
      std::set<int> owners;
      server.Do([&] {
        for (Session* one : Inhabitants::All(server))
          if (Till::OwnsForGood(server, one->usersn, group->itemcode)) owners.insert(one->usersn);
      });
      return owners;
    };
    // Taken before the purchase, so that inhabitants who owned the thing anyway do not count as
    // having joined.
    const auto before = owners();
    ASSERT_EQ(BuyOffer(ada, group->id), kYes);
    // Two steps, since a single leap over the day would pass the deadline before anyone joins. The
    // second one reaches the same time on the next day.
    PassTime(90);
    PassTime(kDay - 90);
    std::ranges::set_difference(owners(), before, std::inserter(joined, joined.end()));
  }
  // At most 36 inhabitants can have joined in 12 days; at least 24 of them must be different ones.
  EXPECT_GE(joined.size(), 2 * kDays) << "of three on each day";
}

TEST_F(Giving, AReleaseDoesNotReassignSaleOffers) {
  auto things = [&] {
    std::map<int, int> codes;
    for (auto& offer : ListSaleOffers(ada)) codes[offer->id] = offer->itemcode;
    return codes;
  };
  auto before = things();
  const auto gone = before.begin();
  // Takes the hoodie and the thing of the first sale offer out of the catalogue. Every other offer
  // must keep both its id and its thing.
  ChangeCatalogue(server, [&](auto& all) {
    std::erase_if(all.offers,
                  [&](auto& offer) { return offer->item == kHoodie || offer->item == gone->second; });
  });
  // Only now, as the function above still reads through this iterator.
  before.erase(gone);
  EXPECT_EQ(things(), before);
}

TEST_F(Giving, MysteryOffersSellOnceAndRefreshesAreLimited) {
  GiveMoney(ada);
  auto buy = [&](int pid) {
    return ada.Ask<CS_PacketMysteryShopBuyRes, CS_PacketMysteryShopBuyReq>([&](auto& r) { r.pid = pid; })
        ->res;
  };
  const auto info = ada.Ask<CS_PacketMysteryShopInfoRes, CS_PacketMysteryShopInfoReq>();
  // Tries numbers beyond those on display too: a purchase succeeds exactly when the player's own
  // selection contains the number.
  for (int pid = 0; pid < 30; ++pid)
    EXPECT_EQ(buy(pid) == kYes, std::ranges::count(info->pid, pid) == 1) << pid;
  EXPECT_NE(buy(info->pid[0]), kYes);
  // With three refreshes left this asks four times, and only the last one, at 0, is refused.
  for (int left = info->remaintimes; left >= 0; --left)
    EXPECT_EQ((ada.Ask<CS_PacketMysteryShopRefreshRes, CS_PacketMysteryShopRefreshReq>()->res),
              left ? kYes : ERROR_MYSTERY_SHOP_REFRESH_NOTIMES);
}

TEST_F(Giving, ThePartyAndMysteryShopsRefreshIndependently) {
  GiveMoney(ada);
  auto offers = [&](bool isPartys) {
    auto all = ada.Ask<CS_PacketMysteryShopInfoRes, CS_PacketMysteryShopInfoReq>()->pid;
    // Both shops come in one list; an offer belongs to the party's if it is priced in DCASH. This
    // drops those of the other shop.
    std::erase_if(all, [&](int pid) {
      auto& rows = server.Rows<Qm::ShenmiShopDetail>("shenmishop");
      return (std::ranges::find(rows, pid, &Qm::ShenmiShopDetail::pid)->moneytype == MONEYTYPE::DCASH) !=
             isPartys;
    });
    return all;
  };
  for (bool isPartys : {true, false}) {
    const auto own = offers(isPartys), anothers = offers(!isPartys);
    // The numbers sent along tell the server which of the two selections to replace.
    ada.Ask<CS_PacketMysteryShopRefreshRes, CS_PacketMysteryShopRefreshReq>([&](auto& r) { r.pid = own; });
    EXPECT_NE(offers(isPartys), own);
    EXPECT_EQ(offers(!isPartys), anothers);
  }
}
