// Tests that each visible counter counts the right actions, and not similar ones: alone, in a team, with a
// refund, and over a lost connection.
#include <numeric>

#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/blessings.hpp"
#include "client/protocol/messages/chat.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/invitations.hpp"
#include "client/protocol/messages/karaoke.hpp"
#include "client/protocol/messages/lottery.hpp"
#include "client/protocol/messages/mail.hpp"
#include "client/protocol/messages/offers.hpp"
#include "client/protocol/messages/quests.hpp"
#include "client/protocol/messages/rewards.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "server/core/days.hpp"
#include "server/couples/couples.hpp"
#include "server/karaoke/anchors.hpp"
#include "tests/server/rooms/hall.hpp"

namespace {

using namespace Qm;
using enum ret_error_code;
using enum PANJUNG;
using Counts = std::map<std::string, int>;

constexpr int kRose = 25001, kDress = 20001, kCoat = 20400, kForEver = 3, kHighTen = 23501;

// Gives four dancers enough money and measures what an action does to Ada's counters. A test
// passes the action to ChangedBy, which reads the counters before and after it, so many cases can
// share one server without knowing its starting values. The others serve as Ada's friends, rivals
// and partners.
struct Counters : Hall {
  Counters() {
    // Almost a whole day lies ahead from here, so the hours that the red packets take, two for
    // each of three, do not run into midnight, when daily counters could start again.
    Time::Turn(Server::Midnight(1) - Server::Now() + 60);  // starts a minute after midnight
    server.Do([&] {
      for (Guest* guest : {&ada, &ben, &cleo, &dora})
        for (auto money : {MONEYTYPE::GCASH, MONEYTYPE::MCASH, MONEYTYPE::DCASH})
          Server::Wallet::Give(server, guest->usersn, money, 100'000);
    });
  }

  // Reads all counters that Ada's windows show.
  Counts ReadCounters() {
    Counts all;
    const auto growth = ada.Ask<CS_PacketGrowTaskInfoRes, CS_PacketGrowTaskInfoReq>();
    for (auto [id, name] : std::map<int, const char*>{
             {101, "dances"}, {103, "new friends"}, {106, "songs"}, {107, "wins"}, {109, "stars"}})
      all[name] = growth->process.at(
          static_cast<std::size_t>(std::ranges::find(growth->taskid, id) - growth->taskid.begin()));
    const auto badges = ada.Ask<CS_PacketAchInfoRes, CS_PacketAchInfoReq>();
    for (auto& badge : badges->process_info)
      for (auto [id, name] :
           std::map<int, const char*>{{23, "purchases"}, {36, "presents"}, {43, "diamonds"}})
        if (badge->id == id) all[name] = badge->process;
    all["presents to friends"] =
        ada.Ask<CS_PacketFriendQuestInfoRes, CS_PacketFriendQuestInfoReq>()->process.at(1);
    server.Do([&] {
      // Turns level and progress into a running total, as the progress starts again with each
      // level. With rows of 100 and 200, level 3 and 20 points give 100 + 200 + 20 = 320. The
      // max() keeps level 0 from stepping before the table's beginning.
      const auto points = [&](const char* table, int level, int ofTheLast) {
        auto& levels = server.Rows<int>(table);
        return std::accumulate(levels.begin(), levels.begin() + std::max(level - 1, 0), ofTheLast);
      };
      auto& base = Server::Players::Base(server, ada.usersn);
      // Also read while Ada has no partner. The wedding case joins the couple between two readings
      // and expects no change, so having no partner must read the same as a new couple.
      auto& couple = Server::Couples::Get(server, Server::Couples::Of(server, ada.usersn));
      all["riches"] = points("consumelevellist", base.consumelevel, base.consumeexp);
      all["closeness"] = points("couplelevellist", couple.level, couple.closeness);
    });
    return all;
  }
  // Names only the counters that differ, so an empty result says that none of them has moved. A
  // counter missing from the first reading counts as 0, because before[name] creates it so.
  Counts ChangedBy(const std::function<void()>& act) {
    Counts before = ReadCounters(), changed;
    act();
    for (auto& [name, count] : ReadCounters())
      if (count != before[name]) changed[name] = count - before[name];
    return changed;
  }

  // A shop id is the item's code with one more digit for the choice: the rose 25001 with choice 1
  // is 250011, the dress 20001 with choice 3 is 200013.
  static auto Basket(int thing, int choice = 1) {
    auto basket = std::make_shared<ShopBatch>();
    basket->shopid = {thing * 10 + choice};
    basket->buycnt = {1};
    return basket;
  }
  void Befriend(Guest& other) {
    ada.Send<CS_PacketFriendAddReq>([&](auto& request) { request.usersn = other.usersn; });
  }
  void Unfriend(Guest& other) {
    ada.Send<CS_PacketFriendDelReq>([&](auto& request) { request.usersn = other.usersn; });
  }

  // Dancers, each with the number of perfect hits

  using Hits = std::vector<std::pair<Guest*, int>>;
  // Plays one whole round: Ada creates the room, the others enter in the order of hits and get
  // ready, and all leave afterwards, so that the next case can begin with a new room.
  void Dance(int teams, const Hits& hits, Guest* leaves = nullptr) {
    Create(ada, kPassword, Server::kFalling, teams);
    for (auto& [guest, _] : hits)
      if (guest != &ada) Enter(*guest), GetReady(*guest);
    ASSERT_EQ(Start(ada), ERROR_NONE);
    PlayAndEnd(hits, leaves);
    for (auto& [guest, _] : hits) Leave(*guest);
  }
  void PlayAndEnd(const Hits& hits, Guest* leaves) {
    for (auto& [guest, _] : hits) SendRequest<CS_PacketGameSyncReq>(*guest);
    for (auto& [guest, perfect] : hits)
      SendRequest<CS_PacketGameInGameReq>(*guest, [&](auto& request) {
        request.echo = std::make_shared<PacketInGameEcho>();
        request.echo->panding.assign(static_cast<std::size_t>(perfect), PERFECT);
        request.echo->panding.push_back(MISS);
      });
    // The leaver goes after the hits have been sent but before anybody ends, so a lead is already
    // there and has to be disregarded. Those who stay report the same score, 100, which leaves the
    // hits to decide who wins.
    if (leaves) Leave(*leaves);
    for (auto& [guest, _] : hits)
      if (guest != leaves)
        SendRequest<CS_PacketGameEndReq>(*guest, [](auto& request) { request.score = 100; });
  }

  Guest dora{server, "Dora"};
};

}  // namespace

TEST_F(Counters, ARoundIsWonByTheLeadingPlayerOrTeam) {
  struct Case {
    const char* what;
    int teams;
    Hits hits;
    Guest* leaves;
    // Whether Ada's side wins. In teams the sums decide: Ada's 1 and Cleo's 9 beat Ben's 5 and
    // Dora's 1 by 10 to 6, while Ada's 9 and Cleo's 1 lose to 8 and 8 by 10 to 16. A tie is no
    // win.
    bool wins;
  };
  // In team rounds, Ada and Cleo dance against Ben and Dora.
  for (auto& [what, teams, hits, leaves, wins] : std::vector<Case>{
           {"the best of four", 0, {{&ada, 9}, {&ben, 5}, {&cleo, 5}, {&dora, 5}}, nullptr, true},
           {"the second", 0, {{&ada, 5}, {&ben, 9}}, nullptr, false},
           {"a tie", 0, {{&ada, 5}, {&ben, 5}}, nullptr, false},
           {"alone", 0, {{&ada, 5}}, nullptr, false},
           {"the better one leaves", 0, {{&ada, 5}, {&ben, 9}}, &ben, true},
           {"one of two leaves, the other is better", 0, {{&ada, 5}, {&ben, 9}, {&cleo, 9}}, &ben, false},
           {"the weaker half of the winners",
            1,
            {{&ada, 1}, {&ben, 5}, {&cleo, 9}, {&dora, 1}},
            nullptr,
            true},
           {"the best dancer of the losers",
            1,
            {{&ada, 9}, {&ben, 8}, {&cleo, 1}, {&dora, 8}},
            nullptr,
            false},
           {"a draw of teams", 1, {{&ada, 5}, {&ben, 5}, {&cleo, 5}, {&dora, 5}}, nullptr, false},
           {"the other team leaves", 1, {{&ada, 1}, {&ben, 9}}, &ben, true}}) {
    const auto changed = ChangedBy([&] { Dance(teams, hits, leaves); });
    EXPECT_EQ(changed.contains("wins"), wins) << what;
    EXPECT_TRUE(changed.contains("dances")) << what;
  }
}

TEST_F(Counters, RefundsAreNotSpendingAndRepeatedActionsAreNotNew) {
  // Ada requests a song in Ben's room, which costs her 10 diamonds. If she withdraws it, the money
  // comes back and no counter may have moved; if the song is performed, both the spending and the
  // song count.
  const auto song = [&](bool isSung) {
    server.Do([&] { Server::Anchors::Appoint(server, ben.usersn); });
    number = ben.Ask<CS_PacketRoomCreateRes, CS_PacketRoomCreateReq>(
                    [&](auto& request) { request.roomkind = ROOMKIND::ROOMKIND_ANCHOR; })
                 ->roominfo->roomno;
    Enter(ada, "");
    ada.Send<CS_PacketAchorAddsongReq>([](auto& request) { request.musicid = kSong; });
    if (isSung) {
      EXPECT_EQ(Start(ben), ERROR_NONE);
      Seconds(80);
      SendRequest<CS_PacketGameEndReq>(ben, [](auto& request) { request.score = 100; });
    } else {
      ada.Send<CS_PacketAchorDelsongReq>(
          [&](auto& request) { request.usersn = ada.usersn, request.musicid = kSong; });
    }
    Leave(ada), Leave(ben);
  };
  const auto sing = [&] {
    number = ada.Ask<CS_PacketRoomCreateRes, CS_PacketRoomCreateReq>([](auto& request) {
                  request.roomname = "Ours", request.passwd = kPassword,
                  request.roomkind = ROOMKIND::ROOMKIND_KTV;
                })
                 ->roominfo->roomno;
    ada.Send<CS_PacketRoomSelectSongReq>([](auto& request) { request.song = kSong; });
    EXPECT_EQ(Start(ada), ERROR_NONE);
    SendRequest<CS_PacketGameInGameReq>(ada, [](auto& request) {
      (request.echo = std::make_shared<PacketInGameEcho>())->panding.assign(100, PERFECT);
    });
    SendRequest<CS_PacketGameEndReq>(ada, [](auto& request) { request.score = 100; });
    Leave(ada);
  };
  // Sends 50 diamonds in one share and waits two hours, until an uncaught share has come back.
  // What returns to Ada, by refund or by her own catch, is not spent; only Ben's catch makes it
  // count.
  const auto redPacket = [&](Guest* catches) {
    const int id = ada.Ask<CS_PacketHongbaoSendRes, CS_PacketHongbaoSendReq>(
                          [](auto& request) { request.mcash = 50, request.cnt = 1; })
                       ->hongbaoid;
    ASSERT_NE(id, 0);
    if (catches) catches->Send<CS_PacketHongbaoGetReq>([&](auto& request) { request.id = id; });
    Time::Turn(2 * Server::kHour);
    server.Do([] {});
  };
  const auto group = ada.Ask<CS_PacketShopZhekouInfoRes, CS_PacketShopZhekouInfoReq>()->shopinfo.at(2);
  // The price depends on the offer found in the shop. If it is in diamonds, the cost also counts
  // as diamonds spent and as riches; otherwise just the purchase counts.
  Counts boughtByGroup{{"purchases", 1}};
  if (group->moneytype == MONEYTYPE::MCASH)
    boughtByGroup["diamonds"] = boughtByGroup["riches"] = group->moneycost;
  const auto buyFor = [&](Guest& friendOfHers, int thing, int choice) {
    ada.Send<CS_PacketItemShopSendReq>([&](auto& request) {
      request.targetsn = friendOfHers.usersn;
      request.shopbatch = Basket(thing, choice);
    });
  };
  const auto wedding = [&] {
    // Sets up the couple directly on the server, so that no request of Ada's is mixed into the
    // counters. The coat and the roses later in the list need Ben as her partner.
    server.Do([&] {
      const int couple = Server::Couples::Join(server, ada.usersn, ben.usersn, "Ours");
      Server::Couples::Get(server, couple).status = COUPLE_STATUS::COUPLE_STATUS_WEDDING;
    });
    number = ada.Ask<CS_PacketRoomCreateRes, CS_PacketRoomCreateReq>([](auto& request) {
                  request.roomkind = ROOMKIND::ROOMKIND_WEDDING, request.passwd = kPassword;
                })
                 ->roominfo->roomno;
    Enter(ben);
  };
  // Read from the catalogue, so that the expected closeness follows the price. The coat brings a
  // tenth of its price and each rose brings 1, which is why price / 10 roses bring as much as the
  // coat.
  const int price = server.catalogue.Offer(kCoat * 10 + kForEver)->cost;
  struct Case {
    const char* what;
    std::function<void()> act;
    Counts changes;
  };
  // The order matters, for each case starts from what the earlier ones left: Ada follows Ben in
  // the first two, which makes the dress a present to a friend, and the wedding has to come before
  // the coat for her partner.
  for (auto& [what, act, changes] : std::vector<Case>{
           {"follows", [&] { Befriend(ben); }, {{"new friends", 1}}},
           {"follows the same again", [&] { Unfriend(ben), Befriend(ben); }, {}},
           {"five free High Tens",
            [&] {
              Create(ada), Enter(cleo);
              for (int i = 0; i < 5; ++i, Seconds(30))
                SendRequest<CS_PacketRoomActionReq>(
                    ada, [&](auto& request) { request.itemcode = kHighTen, request.targetsn = cleo.usersn; });
              Leave(ada), Leave(cleo);
            },
            {}},
           {"five draws",
            [&] { ada.Send<CS_PacketLotteryReq>([](auto& request) { request.batch = true; }); },
            {{"diamonds", 90}, {"riches", 90}}},
           {"a fine love letter",
            [&] {
              ada.Send<CS_PacketCoupleConfessionReq>([&](auto& request) {
                request.targetsn = cleo.usersn, request.type = 1, request.content = "Dance with me?";
              });
            },
            {{"diamonds", 10}, {"riches", 10}}},
           {"a wish at the top",
            [&] {
              ada.Send<CS_PacketItemWishReq>(
                  [](auto& request) { request.shopbatch = Basket(kRose), request.top = true; });
            },
            {{"diamonds", 5}, {"riches", 5}}},
           {"a song requested and withdrawn", [&] { song(false); }, {}},
           {"one that is sung", [&] { song(true); }, {{"diamonds", 10}, {"riches", 10}, {"songs", 1}}},
           {"sings it herself", sing, {{"songs", 1}, {"stars", 3}}},
           {"gold for diamonds",
            [&] { ada.Send<CS_PacketBuyMoneyReq>(); },
            {{"diamonds", 10}, {"riches", 10}, {"purchases", 1}}},
           {"joins a group that buys",
            [&] { ada.Send<CS_PacketShopZhekouBuyReq>([&](auto& request) { request.id = group->id; }); },
            {}},
           {"when its neighbours have joined, too", [&] { Seconds(90); }, boughtByGroup},
           {"a dress for a friend",
            [&] { buyFor(ben, kDress, kForEver); },
            {{"purchases", 1}, {"presents", 1}, {"presents to friends", 1}}},
           {"a rose for another", [&] { buyFor(cleo, kRose, 1); }, {{"purchases", 1}, {"presents", 1}}},
           {"a wedding", wedding, {}},
           {"a coat for her partner",
            [&] { buyFor(ben, kCoat, kForEver); },
            {{"purchases", 1}, {"presents", 1}, {"closeness", price / 10}}},
           {"roses for as much",
            [&] {
              ada.Send<CS_PacketItemSendPresentReq>([&](auto& request) {
                request.itemcode = kRose, request.itemcnt = price / 10, request.targetsn = ben.usersn;
              });
            },
            {{"purchases", 1}, {"presents", 1}, {"closeness", price / 10}}},
           {"a red packet that nobody catches", [&] { redPacket(nullptr); }, {}},
           {"one that she catches herself", [&] { redPacket(&ada); }, {}},
           {"one that a guest catches", [&] { redPacket(&ben); }, {{"diamonds", 50}, {"riches", 50}}},
           {"ten diamonds that go to and fro by hand",
            [&] {
              // Ada sends on even turns and Ben on odd ones, so 10 diamonds go out three times and
              // come back three times. Ada hands over 30 in all, but the same money going round
              // counts once, as 10.
              for (int i = 0; i < 6; ++i, Seconds(3))
                SendRequest<CS_PacketCoupleHongBaoReq>(i % 2 ? ben : ada, [&](auto& request) {
                  request.usersn = {(i % 2 ? ada : ben).usersn}, request.mcash = {10};
                });
            },
            {{"diamonds", 10}, {"riches", 10}}},
       })
    EXPECT_EQ(ChangedBy(act), changes) << what;
}

TEST_F(Counters, OnlineTimeContinuesInARoomAfterReconnecting) {
  const auto timeHere = [&] {
    return ada.Ask<CS_PacketActivityInfoRes, CS_PacketActivityInfoReq>()->server_process;
  };
  ada.Send<CS_PacketUserlistReq>();  // requesting the player list enters the square
  Create(ada);
  Seconds(30);
  Disconnect(ada);
  Reconnect();
  ada.Send<CS_PacketLeaveWordReq>();  // clients send this request after reconnecting
  EXPECT_EQ(Enter(ada, ""), ERROR_NONE);
  const int before = timeHere();
  EXPECT_GE(before, 30);
  Seconds(30);
  // Exactly 30 more: the time in the room after reconnecting must neither be left out nor be
  // counted twice, for the old connection and the new.
  EXPECT_EQ(timeHere(), before + 30);
}

TEST_F(Counters, ALadderFightIsWonBeforeTheFirstNoteIfTheRivalLeaves) {
  constexpr int kLongestLoading = 25;
  // Covers both ways to get past loading: both players report that they are ready, or neither does
  // and the longest loading time of 25 seconds runs out, hence 26 seconds of waiting.
  for (const bool haveLoaded : {true, false}) {
    const auto changed = ChangedBy([&] {
      for (Guest* each : {&ada, &ben})
        each->Send<CS_PacketLadderPPReq>([](auto& request) { request.ready = true; });
      Seconds(3);
      if (haveLoaded)
        for (Guest* each : {&ada, &ben}) SendRequest<CS_PacketGameSyncReq>(*each);
      else
        Seconds(kLongestLoading + 1);
      Leave(ben);
      // Gives the server time to settle the fight while Ada is still there, before she leaves as
      // well.
      Seconds(1);
      Leave(ada);
    });
    // Comparing the whole map also demands that nothing else counts: without a note played, the
    // fight is a win but not a dance.
    EXPECT_EQ(changed, (Counts{{"wins", 1}})) << haveLoaded;
  }
}
