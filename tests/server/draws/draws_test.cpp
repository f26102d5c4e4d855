#include <gtest/gtest.h>

#include "client/protocol/messages/lottery.hpp"
#include "client/protocol/messages/mail.hpp"
#include "client/protocol/messages/shop.hpp"
#include "server/core/days.hpp"
#include "server/player/players.hpp"
#include "tests/server/guest.hpp"

using namespace Qm;
using namespace Server;
using enum ret_error_code;

TEST(Draws, ThreeAreFreeEachDayWithAWaitBetweenThem) {
  constexpr int kWait = 301;
  for (const int today = DayOf(Now()); DayOf(Now()) == today;) Time::Turn(kWait);
  GameServer server;
  Guest ada(server, "Ada");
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
  EXPECT_EQ(draw()->res, ERROR_LOTTERY_NOMONEY);
  EXPECT_EQ(draw(7)->res, ERROR_OPERATE_FAILED);
  Time::Turn(kDay);
  EXPECT_EQ(draw()->freelottery, 2);
  Time::Release();
}

TEST(Draws, AWishIsPaidOnceAndOnlyAsItWasMade) {
  GameServer server;
  Guest ada(server, "Ada"), ben(server, "Ben");
  auto roses = [](int count) {
    auto batch = std::make_shared<ShopBatch>();
    batch->shopid = {250011};
    batch->buycnt = {count};
    return batch;
  };
  auto wish = [&] {
    return ada
        .Ask<CS_PacketItemWishRes, CS_PacketItemWishReq>([&](auto& request) { request.shopbatch = roses(3); })
        ->res;
  };
  auto grant = [&](int count) {
    return ben
        .Ask<CS_PacketItemShopSendRes, CS_PacketItemShopSendReq>([&](auto& request) {
          request.targetsn = ada.usersn;
          request.shopbatch = roses(count);
          request.wishid = 1;
        })
        ->res;
  };
  EXPECT_EQ(wish(), ERROR_NONE);
  EXPECT_EQ(wish(), ERROR_WISH_CD);
  auto foreign =
      ben.Ask<CS_PacketItemWishDelRes, CS_PacketItemWishDelReq>([](auto& request) { request.id = 1; });
  EXPECT_EQ(foreign->res, ERROR_OPERATE_FAILED);
  EXPECT_EQ(grant(1), ERROR_SHOP_SEND_WISH_ALREADY);
  EXPECT_EQ(grant(3), ERROR_NONE);
  EXPECT_EQ(grant(3), ERROR_SHOP_SEND_WISH_ALREADY);
  EXPECT_EQ(wish(), ERROR_NONE);
}
