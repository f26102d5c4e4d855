#include <gtest/gtest.h>

#include "client/protocol/messages/lottery.hpp"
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
