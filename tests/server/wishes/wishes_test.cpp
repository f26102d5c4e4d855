/*
 * Checks the life of a wish: it is made, listed, granted by a player or an inhabitant, and kept
 * across a restart. Each test starts its own server, and its guests send the requests a client
 * would, while server.Do reaches into the server's state for what no request offers. The clock is
 * shared by the whole program, so tests that depend on time move it with Time::Turn and then run
 * empty jobs or requests, which give the server the occasion to act. A payersn other than 0 marks
 * a wish as granted.
 */
#include <gtest/gtest.h>

#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/mail.hpp"
#include "client/protocol/messages/shop.hpp"
#include "engine/device/device.hpp"
#include "server/core/results.hpp"
#include "server/couples/couples.hpp"
#include "server/guilds/guilds.hpp"
#include "server/wishes/wishes_kept.hpp"
#include "tests/server/guest.hpp"
#include "tests/server/own_catalogue.hpp"
#include "tests/start_date.hpp"

using namespace Qm;
using namespace Server;
using enum ret_error_code;

namespace {

// shopid and buycnt run in parallel, one count for each item. Every call makes a new batch, so a
// test may alter its own without touching another.
std::shared_ptr<ShopBatch> MakeRoseBasket(int count) {
  auto batch = std::make_shared<ShopBatch>();
  batch->shopid = {250011};
  batch->buycnt = {count};
  return batch;
}

// Returns the server's answer instead of checking it, because some callers expect a refusal. The
// basket always holds three roses, which a grant has to match.
ret_error_code WishForRoses(Guest& player) {
  return player
      .Ask<CS_PacketItemWishRes, CS_PacketItemWishReq>(
          [](auto& request) { request.shopbatch = MakeRoseBasket(3); })
      ->res;
}

}  // namespace

// Ben's requests name wish 1, so the test relies on Ada's first wish getting that id.
TEST(Wishes, AreGrantedOnceAndOnlyExactlyAsMade) {
  GameServer server;
  Guest ada(server, "Ada"), ben(server, "Ben");
  auto wish = [&] { return WishForRoses(ada); };
  auto grant = [&](int count) {
    return ben
        .Ask<CS_PacketItemShopSendRes, CS_PacketItemShopSendReq>([&](auto& request) {
          request.targetsn = ada.usersn;
          request.shopbatch = MakeRoseBasket(count);
          request.wishid = 1;
        })
        ->res;
  };
  EXPECT_EQ(wish(), ERROR_NONE);
  // A second wish right after the first is refused. Once the first is granted, the last line of
  // the test shows that Ada may wish again.
  EXPECT_EQ(wish(), ERROR_WISH_CD);
  auto foreign =
      ben.Ask<CS_PacketItemWishDelRes, CS_PacketItemWishDelReq>([](auto& request) { request.id = 1; });
  // Someone else's wish is reported as gone. It is not deleted, as Ben can still grant it below.
  EXPECT_EQ(foreign->res, Server::kWishGone);
  // One rose does not fulfil a wish for three. The refusal must not use up the wish either, since
  // the full basket is accepted next.
  EXPECT_EQ(grant(1), ERROR_SHOP_SEND_UNKNOWN);
  EXPECT_EQ(grant(3), ERROR_NONE);
  EXPECT_EQ(grant(3), ERROR_SHOP_SEND_WISH_ALREADY);
  EXPECT_EQ(wish(), ERROR_NONE);
}

TEST(Wishes, AreListedNewestFirst) {
  GameServer server;
  Guest ada(server, "Ada");
  WishForRoses(ada);
  const auto pool = ada.Ask<CS_PacketItemWishInfoRes, CS_PacketItemWishInfoReq>();
  // With only Ada's wish in the pool, the check of the first place would prove nothing.
  ASSERT_GT(pool->wishinfo.size(), 1u);  // includes the inhabitants' wishes
  EXPECT_EQ(pool->wishinfo[0]->usersn, ada.usersn);
}

TEST(Wishes, OfInhabitantsChangeEachDay) {
  Time::Turn(0);
  GameServer server;
  Guest ada(server, "Ada");
  // Collects who wishes, without order or repetition, so the two days can be compared person by
  // person.
  auto wishers = [&] {
    const auto pool = ada.Ask<CS_PacketItemWishInfoRes, CS_PacketItemWishInfoReq>();
    std::set<int> all;
    for (auto& wish : pool->wishinfo) all.insert(wish->usersn);
    return all;
  };
  const auto today = wishers();
  Time::Turn(WallClocks::kDay);
  const auto tomorrow = wishers();
  EXPECT_EQ(tomorrow.size(), today.size());
  // The same number of inhabitants wish on both days, but nobody from today may appear again
  // tomorrow.
  for (int usersn : today) EXPECT_FALSE(tomorrow.contains(usersn)) << usersn;
}

TEST(Wishes, MentionABirthdayWithinAWeek) {
  constexpr int kYear = 365, kDays = 120;
  Time::Turn(0);
  GameServer server;
  Guest ada(server, "Ada");
  int celebrated = 0;
  for (int day = 0; day < kDays; ++day) {
    const auto pool = ada.Ask<CS_PacketItemWishInfoRes, CS_PacketItemWishInfoReq>();
    for (auto& wish : pool->wishinfo)
      server.Do([&] {
        // The birthday is kept in seconds, while Date::Utc takes milliseconds.
        const auto birthday = Date::Utc(std::int64_t{Players::Base(server, wish->usersn).birthday} * 1000);
        // Counts the days until the next birthday, across the turn of the year. With the birthday
        // on day 3 and today day 363, it gives (3 - 363 + 365) % 365 = 5, so the wish must mention
        // it. A birthday that was yesterday gives 364 and must not be mentioned.
        const int until = (birthday.dayOfYear - Date::Utc(Time::Utc()).dayOfYear + kYear) % kYear;
        const bool isNamed = wish->title == server.catalogue.Text("server_wish_birthday");
        EXPECT_EQ(isNamed, until <= 7) << wish->nick << ", in " << until << " days";
        celebrated += isNamed;
      });
    Time::Turn(WallClocks::kDay);
  }
  // Without this, the test would also pass if no birthday ever came up in the 120 days.
  EXPECT_GT(celebrated, 0);
}

TEST(Wishes, OfInhabitantsNameItemsForSale) {
  constexpr int kPresent = 25003;
  for (const bool sellsNothing : {false, true}) {
    GameServer server;
    ChangeCatalogue(server, [&](auto& all) {
      // The first round takes only one item off sale, and the inhabitants must still find five
      // things to wish for. The second empties the shop, and then there must be no wishes at all.
      std::erase_if(all.offers, [&](auto& offer) { return sellsNothing || offer->item == kPresent; });
    });
    Guest ada(server, "Ada");
    const auto pool = ada.Ask<CS_PacketItemWishInfoRes, CS_PacketItemWishInfoReq>();
    EXPECT_EQ(pool->wishinfo.size(), sellsNothing ? 0u : 5u);
  }
}

TEST(Wishes, OfInhabitantsAreReplacedWhenTheyAreGranted) {
  GameServer server;
  Guest ada(server, "Ada");
  server.Do([&] { Wallet::Give(server, ada.usersn, MONEYTYPE::GCASH, 1'000'000); });
  const auto open = [&] { return ada.Ask<CS_PacketItemWishInfoRes, CS_PacketItemWishInfoReq>()->wishinfo; };
  // The loop goes through this copy of the reply, because the pool changes with every grant.
  const auto wishes = open();
  for (auto& wish : wishes)
    EXPECT_EQ((ada.Ask<CS_PacketItemShopSendRes, CS_PacketItemShopSendReq>([&](auto& request) {
                    request.targetsn = wish->usersn;
                    request.shopbatch = wish->shopbatch;
                    request.wishid = wish->id;
                  })
                   ->res),
              ERROR_NONE);
  EXPECT_EQ(open().size(), wishes.size());
}

// Ada wishes first, then 40 guests who share one address. A plain list of the 30 newest would hold
// only the crowd, so the server has to limit that address for Ada's older wish to appear.
TEST(Wishes, OfACrowdAtOneAddressDoNotHideOthers) {
  Time::Turn(0);
  GameServer server;
  Guest ada(server, "Ada"), ben(server, "Ben");
  EXPECT_EQ(WishForRoses(ada), ERROR_NONE);
  for (int i = 0; i < 40; ++i) {
    Guest guest(server, Format("Guest{0}", i), "10.0.0.1");
    EXPECT_EQ(WishForRoses(guest), ERROR_NONE);
  }
  const auto listed = ben.Ask<CS_PacketItemWishInfoRes, CS_PacketItemWishInfoReq>()->wishinfo;
  EXPECT_EQ(listed.size(), 30u);
  EXPECT_TRUE(std::ranges::count(listed, ada.usersn, [](auto& wish) { return wish->usersn; }));
}

// Ben follows Ada, Dora has a husband and Fay has a guild, so each has someone in town who might
// grant the wish. Only Cleo has nobody, and only hers is granted at once.
TEST(Wishes, WaitForFriendsInTownBeforeAnInhabitantGrantsThem) {
  Time::Turn(0);
  GameServer server;
  Guest ada(server, "Ada"), ben(server, "Ben"), cleo(server, "Cleo"), dora(server, "Dora"),
      emil(server, "Emil"), fay(server, "Fay"), gus(server, "Gus");
  ben.Ask<CS_PacketFriendAddRes, CS_PacketFriendAddReq>([&](auto& request) { request.usersn = ada.usersn; });
  server.Do([&] {
    Couples::Join(server, dora.usersn, emil.usersn, "Ours");
    Guilds::AddMember(server, Guilds::Found(server, gus.usersn, "Roof Cats", "Meow"), fay.usersn);
  });
  auto isGranted = [](Guest& player) {
    auto list = player.Ask<CS_PacketItemWishInfoRes, CS_PacketItemWishInfoReq>();
    return list->wishmyinfo.at(0)->payersn != 0;
  };
  auto pass = [&](int seconds) {
    Time::Turn(seconds);
    // The empty jobs let the server notice the new time and do what has fallen due.
    for (int i = 0; i < 3; ++i) server.Do([] {});
  };
  EXPECT_EQ(WishForRoses(ada), ERROR_NONE);
  EXPECT_EQ(WishForRoses(cleo), ERROR_NONE);
  for (Guest* one : {&dora, &fay}) EXPECT_EQ(WishForRoses(*one), ERROR_NONE);
  pass(21);
  EXPECT_TRUE(isGranted(cleo));
  EXPECT_FALSE(isGranted(ada)) << "Ben may want to";
  EXPECT_FALSE(isGranted(dora)) << "her husband may want to";
  EXPECT_FALSE(isGranted(fay)) << "her guild may want to";
  pass(30 * 60);
  EXPECT_FALSE(isGranted(ada));
  // Ada's wish is still open after 21 + 1800 = 1821 seconds and granted after 1860 more, at 3681.
  // The wait for friends therefore ends somewhere between, and an hour fits.
  pass(31 * 60);
  EXPECT_TRUE(isGranted(ada));
}

TEST(Wishes, AreGrantedAfterAServerRestart) {
  Time::Turn(0);
  const std::string file = Device::persistentPath + "/wishes.db";
  int wisher = 0;
  {
    GameServer server({.database = file});
    Guest ada(server, "Ada");
    wisher = ada.usersn;
    EXPECT_EQ(WishForRoses(ada), ERROR_NONE);
  }
  // The first server is gone by now, as its block has ended, so this one knows the wish only from
  // the file. Ada never returns, which is why Ben looks at her page.
  GameServer server({.database = file});
  Guest ben(server, "Ben");
  Time::Turn(21);
  for (int i = 0; i < 3; ++i) server.Do([] {});
  auto page = ben.Ask<CS_PacketItemWishInfobySNReqRes, CS_PacketItemWishInfobySNReqReq>(
      [&](auto& request) { request.othersn = wisher; });
  EXPECT_NE(page->wishinfo.at(0)->payersn, 0);
}

TEST(Wishes, ASecondWishOfADayIsGrantedTheNextDay) {
  // Starting at noon keeps the check two hours later on the same day, while twelve hours more lead
  // past midnight.
  const StartDate noon({.year = 2026, .month = 6, .day = 1, .hour = 12});
  Time::Turn(0);
  GameServer server;
  Guest ada(server, "Ada");
  // Returns how many of Ada's wishes have been granted so far, not just since the last call. The
  // extra 30 seconds give a wish made just before time to be granted even with 0 hours.
  auto granted = [&](int hours) {
    Time::Turn(hours * 3600 + 30);
    server.Do([] {});
    const auto mine = ada.Ask<CS_PacketItemWishInfoRes, CS_PacketItemWishInfoReq>()->wishmyinfo;
    return std::ranges::count_if(mine, [](auto& wish) { return wish->payersn != 0; });
  };
  EXPECT_EQ(WishForRoses(ada), ERROR_NONE);
  EXPECT_EQ(granted(0), 1);
  EXPECT_EQ(WishForRoses(ada), ERROR_NONE);
  EXPECT_EQ(granted(2), 1);
  EXPECT_EQ(granted(12), 2);
  // The clock outlives the test, so it is set back for those that follow.
  Time::UseSystemClock();
}

TEST(Wishes, DropUnknownMembersOfTheRequest) {
  const std::string unknown = "\xc2\x3e\xe0\xd4\x03" + std::string(60000, 'x');  // message member number 1000
  const std::string file = Device::persistentPath + "/unknown.db";
  {
    GameServer server({.database = file});
    Guest ada(server, "Ada");
    ada.Send<CS_PacketItemWishReq>([&](auto& request) {
      request.shopbatch = MakeRoseBasket(3);
      request.shopbatch->unknownMembers = unknown;
    });
    const auto mine = ada.Ask<CS_PacketItemWishInfoRes, CS_PacketItemWishInfoReq>()->wishmyinfo;
    ASSERT_EQ(mine.size(), 1u);
    EXPECT_EQ(mine[0]->shopbatch->unknownMembers.size(), 0u);
    server.Do([&] {
      // Puts the unknown bytes straight into the store, past the check that drops them from
      // requests. The next server then finds them in its file and must still list wishes.
      for (auto& wish : server.store.Get<Kept::WishPool>(1).wishes) wish->shopbatch->unknownMembers = unknown;
    });
  }
  GameServer later({.database = file});
  Guest ben(later, "Ben");
  EXPECT_FALSE((ben.Ask<CS_PacketItemWishInfoRes, CS_PacketItemWishInfoReq>()->wishinfo.empty()))
      << "what an earlier version has kept";
}
