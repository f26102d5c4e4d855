// Each counter that a player can read, and the deeds that its words mean or that look like them: alone, in a
// team, with a refund, and over a lost line.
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

constexpr int kRose = 25001, kDress = 20001, kForEver = 3, kHighTen = 23501;

struct Counters : Hall {
  Counters() {
    Time::Turn(Server::kDay - Server::Now() % Server::kDay + 60);  // a whole day lies ahead
    server.Do([&] {
      for (Guest* guest : {&ada, &ben, &cleo, &dora})
        for (auto money : {MONEYTYPE::GCASH, MONEYTYPE::MCASH, MONEYTYPE::DCASH})
          Server::Wallet::Give(server, guest->usersn, money, 100'000);
    });
  }

  // What Ada reads in her windows.
  Counts Read() {
    Counts all;
    const auto growth = ada.Ask<CS_PacketGrowTaskInfoRes, CS_PacketGrowTaskInfoReq>();
    for (auto [id, name] :
         std::map<int, const char*>{{101, "dances"}, {103, "new friends"}, {107, "wins"}, {109, "stars"}})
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
      auto& base = Server::Players::Base(server, ada.usersn);
      auto& levels = server.Rows<int>("consumelevellist");
      all["riches"] =
          std::accumulate(levels.begin(), levels.begin() + base.consumelevel - 1, base.consumeexp);
      if (const int couple = Server::Couples::Of(server, ada.usersn))
        all["closeness"] = Server::Couples::Get(server, couple).closeness;
    });
    return all;
  }
  Counts ChangedBy(const std::function<void()>& act) {
    Counts before = Read(), changed;
    act();
    for (auto& [name, count] : Read())
      if (count != before[name]) changed[name] = count - before[name];
    return changed;
  }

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

  // Rounds

  using Hits = std::vector<std::pair<Guest*, int>>;
  void Dance(int teams, const Hits& hits, Guest* leaves = nullptr) {
    Create(ada, kPassword, Server::kFalling, teams);
    for (auto& [guest, _] : hits)
      if (guest != &ada) Enter(*guest), GetReady(*guest);
    ASSERT_EQ(Start(ada), ERROR_NONE);
    PlayAndEnd(hits, leaves);
    for (auto& [guest, _] : hits) Leave(*guest);
  }
  void PlayAndEnd(const Hits& hits, Guest* leaves) {
    for (auto& [guest, _] : hits) Say<CS_PacketGameSyncReq>(*guest);
    for (auto& [guest, perfect] : hits)
      Say<CS_PacketGameInGameReq>(*guest, [&](auto& request) {
        request.echo = std::make_shared<PacketInGameEcho>();
        request.echo->panding.assign(static_cast<std::size_t>(perfect), PERFECT);
        request.echo->panding.push_back(MISS);
      });
    if (leaves) Leave(*leaves);
    for (auto& [guest, _] : hits)
      if (guest != leaves) Say<CS_PacketGameEndReq>(*guest, [](auto& request) { request.score = 100; });
  }

  Guest dora{server, "Dora"};
};

}  // namespace

TEST_F(Counters, ARoundIsWonByWhoeverOrWhicheverTeamIsAhead) {
  struct Case {
    const char* what;
    int teams;
    Hits hits;
    Guest* leaves;
    bool wins;
  };
  // Ada and Cleo are one team, Ben and Dora the other.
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

TEST_F(Counters, TheTimeHereGoesOnInARoomAfterALostLine) {
  const auto timeHere = [&] {
    return ada.Ask<CS_PacketActivityInfoRes, CS_PacketActivityInfoReq>()->server_process;
  };
  ada.Send<CS_PacketUserlistReq>();  // comes to the square
  Create(ada);
  Seconds(30);
  DropLine(ada);
  SignInAgain();
  ada.Send<CS_PacketLeaveWordReq>();  // as each new line does
  EXPECT_EQ(Enter(ada, ""), ERROR_NONE);
  const int before = timeHere();
  EXPECT_GE(before, 30);
  Seconds(30);
  EXPECT_EQ(timeHere(), before + 30);
}
