/*
 * Checks the lottery by playing it and by calculating it. The first three tests draw as a guest,
 * move the clock with Time::Turn instead of waiting, and look into the server's state through
 * server.Do. The last test draws nothing: it works out from the prize and shop tables what a spin
 * and a chest return on average.
 */
#include <gtest/gtest.h>

#include "client/config/rows/draws.hpp"
#include "client/protocol/messages/chat_skins.hpp"
#include "client/protocol/messages/lottery.hpp"
#include "server/core/days.hpp"
#include "server/player/news_kept.hpp"
#include "server/player/players.hpp"
#include "server/player/prices.hpp"
#include "server/town/square.hpp"
#include "tests/server/guest.hpp"

using namespace Qm;
using namespace Server;
using enum ret_error_code;

TEST(Draws, ThreeDrawsADayAreFreeWithAWaitBetween) {
  constexpr int kWait = 301;
  // Steps to the start of a new day, at most 300 seconds into it. The three rounds below take 3 *
  // 301 = 903 seconds, and a change of day among them would bring new free draws.
  for (const int today = DayOf(Now()); DayOf(Now()) == today;) Time::Turn(kWait);
  GameServer server;
  Guest ada(server, "Ada");
  // With no mcash Ada cannot pay, so ERROR_LOTTERY_NOMONEY tells that a draw was not free.
  server.Do([&] { Players::Base(server, ada.usersn).mcash = 0; });
  auto draw = [&](int reels = 0) {
    return ada.Ask<CS_PacketLotteryRes, CS_PacketLotteryReq>([&](auto& request) { request.reels = reels; });
  };
  for (int left : {2, 1, 0}) {
    auto answer = draw();
    EXPECT_EQ(answer->lotteryid.size(), 1u);
    EXPECT_EQ(answer->freelottery, left);
    EXPECT_EQ(draw()->res, ERROR_LOTTERY_NOMONEY);
    Time::Turn(kWait);
  }
  // The wait is over here, so this refusal comes from the three free draws being used up.
  EXPECT_EQ(draw()->res, ERROR_LOTTERY_NOMONEY);
  EXPECT_EQ(draw(7)->res, ERROR_OPERATE_FAILED);
  Time::Turn(kDay);
  EXPECT_EQ(draw()->freelottery, 2);
  Time::UseSystemClock();
}

TEST(Draws, ADotShowsTheNextFreeDrawAfterReconnecting) {
  Time::Turn(0);
  GameServer server;
  Guest ada(server, "Ada");
  ada.Send<CS_PacketLotteryReq>();
  auto isLit = [&] {
    bool isLit = false;
    server.Do([&] {
      isLit = std::ranges::count(server.store.Get<Kept::News>(ada.usersn).dots,
                                 static_cast<int>(REDPOINT::REDPOINT_LOTTERY));
    });
    return isLit;
  };
  // Ada arrives before the next free draw is due, so the dot has to light later without another
  // request from her.
  server.Do([&] { Square::Arrive(server.Admit(ada.usersn)); });
  EXPECT_FALSE(isLit());
  Time::Turn(302);
  EXPECT_TRUE(isLit());
  Time::UseSystemClock();
}

TEST(Draws, AGreatPrizeIsAnnouncedAfterTheWheelStops) {
  constexpr int kGreat[] = {23002, 27103, 25012};
  Time::Turn(0);
  GameServer server;
  Guest ada(server, "Ada"), ben(server, "Ben");
  // Prizes are random, so Ada draws batches until one holds a great prize. Her mcash is refilled
  // each time, or a refusal would end the test.
  for (bool hasWon = false; !hasWon;) {
    server.Do([&] { Players::Base(server, ada.usersn).mcash = 100'000; });
    const auto answer =
        ada.Ask<CS_PacketLotteryRes, CS_PacketLotteryReq>([](auto& draw) { draw.batch = true; });
    ASSERT_EQ(answer->res, ERROR_NONE);
    hasWon =
        std::ranges::any_of(kGreat, [&](int code) { return std::ranges::count(answer->lotteryid, code); });
  }
  EXPECT_TRUE(ben.Heard<CS_PacketChatHengfuRes>().empty());
  Time::Turn(10);
  server.Do([] {});
  const auto banners = ben.Heard<CS_PacketChatHengfuRes>();
  ASSERT_EQ(banners.size(), 1u);
  EXPECT_TRUE(banners[0]->content.starts_with("Ada has won "));
  Time::UseSystemClock();
}

TEST(Draws, GoldSpinsAndGoldenChestsReturnAThirdToTwoThirds) {
  constexpr int kGoldReels = 1, kGoldenChest = 27103, kGold = 700001, kInDiamonds = 1;
  GameServer server;
  server.Do([&] {
    const auto& goods = server.catalogue;
    // An offer costs `cost` for `times` pieces: at 500 for 10, three pieces are worth 1.0 * 3 / 10
    // * 500 = 150. For timed items the count goes into OfferForDays, so the cost is not multiplied
    // by it again.
    auto worth = [&](int code, int count) {  // returns the shop's price in gold
      if (code == kGold) return static_cast<double>(count);
      const bool isTimed = goods.Item(code)->isTimed;
      const auto offer = isTimed ? Prices::OfferForDays(server, code, count) : goods.OfferOf(code);
      const int rate = offer->costType == kInDiamonds ? goods.Value("GOLD_FOR_A_DIAMOND") : 1;
      return (isTimed ? 1.0 : 1.0 * count / offer->times) * offer->cost * rate;
    };
    double spin = 0, chest = 0;
    int odds = 0;
    for (auto& prize : server.Rows<DrawPrize>("drawprize")) {
      if (prize.reels != kGoldReels) continue;
      // Prizes without an item count here too, since spins that win nothing lower the average.
      odds += prize.weight;
      if (prize.itemcode) spin += prize.weight * worth(prize.itemcode, prize.itemcnt);
    }
    const auto pack = goods.Item(kGoldenChest);
    // Takes every sub-item as equally likely and pack->value of them as handed out: with a value
    // of 2 and four sub-items, each adds 2 / 4 of its worth.
    for (std::size_t i = 0; i < pack->subItems.size(); ++i)
      chest += worth(pack->subItems[i], pack->subItemNums[i]) * pack->value /
               static_cast<double>(pack->subItems.size());
    for (const double share : {spin / odds / goods.Value("REELS_GOLD"), chest / worth(kGoldenChest, 1)}) {
      EXPECT_GT(share, 1.0 / 3);
      EXPECT_LT(share, 2.0 / 3);
    }
  });
}
