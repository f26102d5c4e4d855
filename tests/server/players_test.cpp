// Tests the basis of all features: money, hearts, levels, the bag, and atomic jobs.
#include <gtest/gtest.h>

#include <fstream>

#include "client/config/rows/draws.hpp"
#include "client/config/rows/events.hpp"
#include "client/config/rows/guilds.hpp"
#include "client/config/rows/rankings.hpp"
#include "client/config/rows/shops.hpp"
#include "client/config/rows/songs.hpp"
#include "client/protocol/head_icon.hpp"
#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/protocol/messages/shop.hpp"
#include "engine/device/device.hpp"
#include "server/core/days.hpp"
#include "tests/server/guest.hpp"

namespace {

using namespace Qm;
using namespace Server;
using enum ret_error_code;

// Exercises the money, level, heart and bag rules on a real server with one connected guest, Ada.
// A test changes state either in a job run straight on the server or as a request of Ada's, where
// an error inside the job becomes the code of the reply. It then reads the result back through her
// own messages, or from the server's store inside another job. Time passes only when a test turns
// the clock, in seconds, so expiry and regrowth can be checked a few seconds on either side of
// their moment.
constexpr int kTimedWig = 990001, kGold = 700001, kScooter = 23001, kDrum = 23002, kThrone = 23101;

// Copies the built content, and adds a wig that expires after some days.
std::string ContentWithATimedWig() {
  // The server gets a folder of its own, so the extra item never reaches the built content that
  // other tests read.
  const std::string built = ServerOptions().content, own = Device::persistentPath;
  std::filesystem::create_directories(own);
  // A relative link target would be looked up from the folder that holds the link, so the path
  // must be made absolute first.
  for (const char* folder : {"/tables", "/recordings"})
    std::filesystem::create_directory_symlink(std::filesystem::absolute(built + folder), own + folder);
  // This catalogue holds nothing but the wig. The count given with a timed item is its number of
  // days: a wig given with 1 is gone after `kDay + 10` seconds.
  Qm::Catalogue more;
  auto& wig = *more.items.emplace_back(std::make_shared<CatalogueItem>());
  wig.id = kTimedWig;
  wig.isTimed = true;
  wig.site = 1;
  // The encoded wig is written straight behind the built bytes, which relies on the decoder
  // reading the two joined encodings as one catalogue. Both streams are temporaries that close at
  // the end of this statement, so the file is complete before the server opens it.
  std::ofstream(own + "/catalogue.bytes")
      << std::ifstream(built + "/catalogue.bytes").rdbuf() << more.Encode();
  return own;
}

// Each test gets a new server and a new Ada. The constructor body runs after the members are
// built, so both exist already when it touches the clock.
struct ServerPlayers : testing::Test {
  ServerPlayers() { Time::Turn(0); }

  // Runs `job` as the handler of a request from Ada.
  ret_error_code RunAsRequest(std::function<void(Session&)> job) {
    // The handler below must be a plain function pointer and cannot capture `job`, so the job
    // travels in the player's notes, filed under its type. The handler has to name the same type
    // to find it again.
    player().notes.Of<decltype(job)>() = job;
    auto handler = Answer(+[](Session& player, const CS_PacketIntroUpdateReq&, CS_PacketIntroUpdateRes&) {
      player.notes.Of<std::function<void(Session&)>>()(player);
    });
    // This takes the place of the usual handler of the intro request for the rest of the test.
    // Each call installs it anew, and the request's own content plays no part.
    server.Replace<CS_PacketIntroUpdateReq>(
        [handler](Session& player, auto& request) { handler.run(player, request.Encode()); });
    // `res` is ERROR_NONE when the job ran through, and otherwise the code that it failed with.
    // The job may refer to the caller's locals, because the call waits for the reply.
    return ada.Ask<CS_PacketIntroUpdateRes, CS_PacketIntroUpdateReq>()->res;
  }
  // What `count` means depends on the item: days for a timed one, an amount for money. Refusals
  // come back as the result, so tests that expect success should compare it with ERROR_NONE.
  ret_error_code Give(int code, int count) {
    return RunAsRequest([&](Session&) { Bag::Give(server, ada.usersn, code, count); });
  }
  // Sends the real request for putting something on, so it goes through the server's own checks.
  // It fails with ERROR_ITEM_EQUIP_NOITEM if Ada doesn't have the item or it has run out.
  ret_error_code Wear(int code) {
    return ada
        .Ask<CS_PacketItemEquipRes, CS_PacketItemEquipReq>([&](auto& request) {
          request.itemcode = code;
          request.inuse = true;
        })
        ->res;
  }
  // Fetches a new snapshot, and also takes away the update pushes that have arrived so far. A test
  // that counts pushes can therefore call this first and see only what comes later, but must not
  // call it between the change and the count.
  std::shared_ptr<PacketUserInfo> OwnInfo() {
    auto self = ada.Ask<CS_PacketUserinfoSelfRes, CS_PacketUserinfoSelfReq>()->userinfo;
    ada.Heard<CS_PacketUpdateInfoRes>();
    return self;
  }
  // Returns null if the bag doesn't hold the item. Each call asks the server again, so a result
  // kept from before doesn't follow later changes.
  std::shared_ptr<PacketItemInfo> FindItem(int code) {
    auto self = OwnInfo();
    auto found = std::ranges::find(self->iteminfo, code, &PacketItemInfo::itemcode);
    return found == self->iteminfo.end() ? nullptr : *found;
  }

  // The order of these two matters: Ada connects to the server while she is built, and is
  // destroyed before it.
  GameServer server{{.content = ContentWithATimedWig()}};
  Guest ada{server, "Ada"};

 private:
  // Sessions belong to the server, so the lookup runs as a job there. `Do` returns after the job
  // has run, which is why `found` can be read at once.
  Session& player() {
    Session* found = nullptr;
    server.Do([&] { found = server.FindPlayer(ada.usersn); });
    return *found;
  }
};

TEST_F(ServerPlayers, ARefusedRequestChangesAndSendsNothing) {
  const std::string before = OwnInfo()->Encode();
  bool ran = false;
  // The payment that fails comes last on purpose: items, experience, mail, an account and a timer
  // have been dealt with by then, and all must be undone. A million diamonds is far more than a
  // new player has.
  EXPECT_EQ(RunAsRequest([&](Session& player) {
              Bag::Give(server, player.usersn, kTimedWig, 7);
              Experience::Give(server, player.usersn, 1000);
              Mail::Send(server, player.usersn, {}, "For you");
              server.accounts.Add("somebody");
              server.After(0, [&] { ran = true; });
              Wallet::Pay(player, MONEYTYPE::MCASH, 1'000'000, ERROR_SHOP_BUY_NO_MONEY);
            }),
            ERROR_SHOP_BUY_NO_MONEY);
  // The pushes are checked before the next `OwnInfo`, which would take the first kind away unseen.
  EXPECT_TRUE(ada.Heard<CS_PacketUpdateInfoRes>().empty());
  EXPECT_TRUE(ada.Heard<CS_PacketUpdateBagRes>().empty());
  EXPECT_TRUE(ada.Heard<CS_PacketRedPointRes>().empty());
  EXPECT_EQ(OwnInfo()->Encode(), before);
  // With a delay of 0 the callback is due at once, so a timer left over from the refused request
  // would show here.
  EXPECT_FALSE(ran);
  server.Do([&] {
    // `Find` answers 0 for a name that has no account.
    EXPECT_EQ(server.accounts.Find("somebody"), 0);
    EXPECT_TRUE(server.store.Get<Kept::Mailbox>(ada.usersn).letters.empty());
  });
}

TEST_F(ServerPlayers, OtherPlayersCannotSeeThePurse) {
  Guest ben(server, "Ben");
  auto seen = ben.Ask<CS_PacketUserinfoDetailRes, CS_PacketUserinfoDetailReq>(
                     [&](auto& request) { request.targetsn = ada.usersn; })
                  ->baseinfo;
  EXPECT_EQ(std::tuple(seen->nick, seen->gcash, seen->mcash), std::tuple("Ada", 0, 0));
  // Ada really has 2000 gold, which shows that the zero seen by Ben is hidden money and not an
  // empty purse.
  EXPECT_EQ(OwnInfo()->baseinfo->gcash, 2000);
}

TEST_F(ServerPlayers, ThePortraitShowsTheWornHair) {
  // The icon is a single number from which `Likeness::Of` reads the parts of the portrait, the
  // hair among them.
  auto hair = [&] { return Likeness::Of(OwnInfo()->baseinfo->icon).hair; };
  const int own = hair();
  Give(kTimedWig, 1);
  Wear(kTimedWig);
  EXPECT_EQ(hair(), kTimedWig);
  // The wig was given for one day, so this is ten seconds past its end, and the hair from before
  // must be back.
  Time::Turn(kDay + 10);
  EXPECT_EQ(hair(), own) << "it has run out";
}

TEST_F(ServerPlayers, ExpiredHairAlsoDisappearsForOthers) {
  auto hair = [&] {  // Ada's hair as other players see it
    int icon = 0;
    // Unlike the test above, this sends no request for Ada, so the expiry must show even if she
    // never asks for her own data.
    server.Do([&] { icon = Players::Base(server, ada.usersn).icon; });
    return Likeness::Of(icon).hair;
  };
  const int own = hair();
  Give(kTimedWig, 1);
  Wear(kTimedWig);
  EXPECT_EQ(hair(), kTimedWig);
  Time::Turn(kDay + 10);
  EXPECT_EQ(hair(), own);
}

TEST_F(ServerPlayers, NewPlayersDoNotOwnAnyPrizeForever) {
  // One item can be a prize in several places, so a multimap keeps every source and a failure
  // names each of them.
  std::multimap<int, std::string> prizes;
  server.Do([&] {
    for (auto& row : server.Rows<StarReward>("starreward"))
      for (int code : {row.maleid, row.femaleid}) prizes.emplace(code, "stars");
    for (auto& row : server.Rows<SevenDays>("sevenday"))
      for (int code : {row.maleitemcode1, row.femaleitemcode1}) prizes.emplace(code, "the first days");
    for (auto& row : server.Rows<SignInfo>("dailysign"))
      for (int code : {row.male_rewardid, row.female_rewardid}) prizes.emplace(code, "a month of days");
    for (auto& row : server.Rows<FriendGift>("friendgift"))
      for (int code : {row.malerewardid, row.femalerewardid}) prizes.emplace(code, "friendship");
    for (auto& row : server.Rows<WawaRewardInfo>("wawarewardinfo"))
      for (int code : {row.malerewardid, row.femalerewardid}) prizes.emplace(code, "the claw");
    for (auto& row : server.Rows<DrawPrize>("drawprize")) prizes.emplace(row.itemcode, "a draw");
    for (auto& row : server.Rows<ExchangeShopInfo>("exchangeshop"))
      prizes.emplace(row.cid, "a shop of prizes");
    // An `expireddate` of UINT32_MAX marks an item that is kept for good. A new player may hold a
    // prize for a limited time, as it is then still worth winning. Items that are no prize give an
    // empty range and are skipped.
    for (auto& item : Bag::Items(server, ada.usersn))
      for (auto [at, end] = prizes.equal_range(item->itemcode); at != end; ++at)
        EXPECT_NE(item->expireddate, UINT32_MAX)
            << server.catalogue.Item(item->itemcode)->name << " of " << at->second;
  });
}

TEST_F(ServerPlayers, AnOutfitAndTheClothesItCoversReplaceEachOther) {
  constexpr int kDress = 20003, kTee = 20420, kJoggers = 20700, kSneakers = 20846;
  // The dress goes on last and must push out the joggers. Putting on the tee and the joggers then
  // pushes out the dress. The sneakers are put on only once, so the last check also shows that
  // neither change took them off.
  for (int code : {kSneakers, kJoggers, kDress}) Wear(code);
  EXPECT_FALSE(FindItem(kJoggers)->inuse);
  for (int code : {kTee, kJoggers}) Wear(code);
  EXPECT_FALSE(FindItem(kDress)->inuse);
  for (int code : {kTee, kJoggers, kSneakers}) EXPECT_TRUE(FindItem(code)->inuse) << code;
}

TEST_F(ServerPlayers, InvalidAmountsDoNotChangeThePurse) {
  // The cases cover negative money, zero and negative counts of items, and a code that no item
  // has. Only the first pair names its type, from which the list deduces the rest.
  for (auto [code, count] :
       {std::pair(kGold, -5), {kGold, -1}, {kScooter, 0}, {kScooter, -2}, {kTimedWig, -2}, {12345678, 1}})
    EXPECT_EQ(Give(code, count), ERROR_OPERATE_FAILED) << code << " " << count;
  // Taking away -1 would add one coin, so a negative price must be refused as well. Any error will
  // do here.
  EXPECT_NE(
      RunAsRequest([](Session& player) { Wallet::Pay(player, MONEYTYPE::GCASH, -1, ERROR_WISH_NO_MONEY); }),
      ERROR_NONE);
  const int gold = OwnInfo()->baseinfo->gcash;
  EXPECT_EQ(Give(kGold, 5), ERROR_NONE);
  EXPECT_EQ(OwnInfo()->baseinfo->gcash, gold + 5);
  // Money goes into the purse and must not also appear as an item in the bag.
  EXPECT_FALSE(FindItem(kGold));
}

TEST_F(ServerPlayers, MoneyBeyondAFullPurseWaitsInTheMail) {
  const int gold = OwnInfo()->baseinfo->gcash;
  // Adding INT32_MAX to a purse that isn't empty would overflow. With 2000 gold, the purse fills
  // up to 2,147,483,647 and the 2000 that don't fit must arrive in one letter.
  EXPECT_EQ(Give(kGold, INT32_MAX), ERROR_NONE);
  EXPECT_EQ(OwnInfo()->baseinfo->gcash, INT32_MAX);
  server.Do([&] {
    auto& letters = server.store.Get<Kept::Mailbox>(ada.usersn).letters;
    ASSERT_EQ(letters.size(), 1u);
    EXPECT_EQ(std::pair(letters[0]->head->pid, letters[0]->head->pidcnt),
              std::pair(std::vector{kGold}, std::vector{gold}));
  });
}

TEST_F(ServerPlayers, SeveralLevelUpsAreRewardedInOneMessage) {
  std::vector<PlayerLevelInfo> levels;
  server.Do([&] { levels = server.Rows<PlayerLevelInfo>("playerlevellist"); });
  auto before = OwnInfo()->baseinfo;
  // The `exp` of a row is what it costs to leave that level. Paying for the first two rows leads
  // from level 1 to 3, and the 7 left over stay as progress.
  server.Do([&] { Experience::Give(server, ada.usersn, levels[0].exp + levels[1].exp + 7); });
  auto pushes = ada.Heard<CS_PacketUpdateInfoRes>();
  ASSERT_EQ(pushes.size(), 1u);
  auto& values = *pushes[0]->updateinfo;
  EXPECT_EQ(values.level, 3);
  EXPECT_EQ(values.exp, 7);
  EXPECT_EQ(values.gcash, before->gcash + levels[0].gcash + levels[1].gcash);
  EXPECT_EQ(values.tili, before->tili + levels[0].heart + levels[1].heart);

  server.Do([&] {
    // `Experience::Give` returns the level reached. The table has one row per level, so its size
    // is the highest level, and even INT32_MAX must stop there.
    EXPECT_EQ(Experience::Give(server, ada.usersn, INT32_MAX), std::ssize(levels));
    EXPECT_EQ(Experience::GiveCharm(server, ada.usersn, server.Rows<int>("charmlevellist")[0]), 2);
  });
  // At the highest level the experience stays at the last row's value and doesn't pile up.
  EXPECT_EQ(OwnInfo()->baseinfo->exp, levels.back().exp);
  EXPECT_GT(OwnInfo()->baseinfo->mcash, before->mcash);
}

TEST_F(ServerPlayers, HeartsRegrowUpToTheirLimit) {
  const int most = server.catalogue.Value("MAX_HEART"), seconds = server.catalogue.Value("HEART_GROWUP_SEC");
  server.Do([&] { EXPECT_TRUE(Hearts::Take(server, ada.usersn, 3)); });
  EXPECT_EQ(OwnInfo()->baseinfo->nexttili, Now() + seconds);
  // Two and a half periods grow two hearts, since a half period doesn't count: a full set less 3,
  // plus 2, is one short of the limit. The full day afterwards shows that growth stops at the
  // limit.
  Time::Turn(seconds * 2.5);
  EXPECT_EQ(OwnInfo()->baseinfo->tili, most - 1);
  Time::Turn(kDay);
  EXPECT_EQ(OwnInfo()->baseinfo->tili, most);
}

TEST_F(ServerPlayers, HeartsOfANewPlayerLastForAnEvening) {
  constexpr int kEvening = 3 * 60 * 60, kRound = 120;
  // 10,800 seconds in rounds of 120 make 90 games. The hearts that regrow during the rounds count
  // too, so changes to the price, limit or growth time can all break this.
  for (int played = 0; played < kEvening; played += kRound) {
    server.Do([&] {
      ASSERT_TRUE(Hearts::Take(server, ada.usersn, server.catalogue.Value("HEART_PER_GAME"))) << played;
    });
    Time::Turn(kRound);
  }
}

TEST_F(ServerPlayers, TimedItemsAddUpAndExpire) {
  // The days add up to three. The clock then stops ten seconds before that end and, after 20 more,
  // ten seconds behind it.
  Give(kTimedWig, 2);
  Give(kTimedWig, 1);
  EXPECT_EQ(Wear(kTimedWig), ERROR_NONE);
  Time::Turn(3 * kDay - 10);
  EXPECT_TRUE(FindItem(kTimedWig));
  Time::Turn(20);
  EXPECT_FALSE(FindItem(kTimedWig));
  EXPECT_EQ(Wear(kTimedWig), ERROR_ITEM_EQUIP_NOITEM);
  // A further day must not turn an item kept for good into one that runs out.
  Give(kTimedWig, Bag::kForEver);
  Give(kTimedWig, 1);
  Time::Turn(400 * kDay);
  EXPECT_TRUE(FindItem(kTimedWig));
}

TEST_F(ServerPlayers, ExpiredItemsAreReportedOnceInOneLine) {
  // Asks for waiting notices and joins the text of those that have come. `Heard` hands each push
  // out once, so a second call returns an empty string unless the server reports something again.
  auto lines = [&] {
    ada.Send<CS_PacketSystemNoticeReq>();
    std::string all;
    for (auto& push : ada.Heard<CS_PacketMessageBoxRes>()) all += push->messagebox.at(0)->content + "\n";
    return all;
  };
  Give(kDrum, 1);
  OwnInfo();  // starts to watch for expiring items
  Time::Turn(kDay + 10);
  OwnInfo();
  EXPECT_EQ(lines(), "Run out: Flying Drum. Off to the shop?\n");
  EXPECT_EQ(lines(), "");

  for (int code : {kDrum, kThrone, 21000, 21020}) Give(code, 1);
  Session* away = nullptr;
  // The session is kept by pointer while she is away, so that the same one can enter again below.
  server.Do([&] { server.Leave(*(away = server.FindPlayer(ada.usersn))); });
  Time::Turn(60 * kDay);
  // Empty jobs keep the server busy while she is gone, and what runs out meanwhile must still be
  // reported when she returns.
  for (int jobs = 0; jobs < 3; ++jobs) server.Do([] {});
  server.Do([&] { server.Enter(*away, 1); });
  OwnInfo();
  // She gets the throne again before the notice is read, so the notice must leave it out although
  // the old one ran out.
  Give(kThrone, 1);
  EXPECT_TRUE(lines().starts_with("Run out: Kettle Scooter, Cream Feather Wings and "))
      << "not what she has anew";
  EXPECT_EQ(lines(), "");
}

TEST_F(ServerPlayers, AFullBagRefusesNewItemsAndRewardsComeByMail) {
  const int limit = server.catalogue.Value("BAG_LIMIT");
  server.Do([&] {
    // Numbers without an item are skipped. The bag is counted again in every round, because giving
    // something that she already has need not fill another slot.
    for (int code = 20000; std::ssize(Bag::Items(server, ada.usersn)) < limit; ++code)
      if (server.catalogue.Item(code)) Bag::Give(server, ada.usersn, code, 1);
  });
  EXPECT_EQ(Give(kTimedWig, 1), ERROR_SHOP_BUY_NO_SLOT);
  // A new player has a scooter already, so more time for it needs no slot, and a full bag must not
  // refuse it.
  EXPECT_EQ(Give(kScooter, 1), ERROR_NONE);
  server.Do([&] {
    // `Bag::Reward` must not lose the prize where `Bag::Give` refuses it: the item goes into a
    // letter, and a red point tells her.
    Bag::Reward(server, ada.usersn, kTimedWig, 3);
    EXPECT_EQ(server.store.Get<Kept::Mailbox>(ada.usersn).letters.at(0)->head->pid, std::vector{kTimedWig});
  });
  EXPECT_TRUE(ada.Heard<CS_PacketRedPointRes>().at(0)->bNew);
}

TEST_F(ServerPlayers, OnlyOneRideIsInUseAtATime) {
  // The scooter needs no such line, because a new player has one from the start.
  Give(kDrum, Bag::kForEver);
  Wear(kScooter);
  Wear(kDrum);
  EXPECT_FALSE(FindItem(kScooter)->inuse);
  EXPECT_TRUE(FindItem(kDrum)->inuse);
}

}  // namespace
