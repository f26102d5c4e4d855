// Tests prices that change with earlier purchases, at midnight or through other players.
#include "client/protocol/messages/claw_machine.hpp"
#include "client/protocol/messages/lottery.hpp"
#include "client/protocol/messages/offers.hpp"
#include "client/protocol/messages/rewards.hpp"
#include "tests/server/rooms/hall.hpp"

using namespace Qm;

namespace {

// A purchase names the price that the player saw, and the server must accept only its own current
// one. The helper sends a price that is one too high, checks that both purses are unchanged, then
// buys at the right price. That purchase really happens and may raise the next price, so the test
// lists prices in the order in which they come due.
struct ServerPrices : Hall {
  template <class Reply, class Request>
  void ExpectOnlyPrice(int price, const std::function<void(Request&)>& fill = nullptr) {
    SCOPED_TRACE(Request::Table().name);
    auto ask = [&](int shown) {
      return ada
          .Ask<Reply, Request>([&](auto& request) {
            // The price is set after the caller's changes, so that they cannot replace it.
            if (fill) fill(request);
            request.price = shown;
          })
          ->res;
    };
    const auto before = Money();
    EXPECT_EQ(ask(price + 1), ret_error_code::ERROR_SHOP_BUY_UNKNOWN);
    EXPECT_EQ(Money(), before);
    EXPECT_EQ(ask(price), ret_error_code::ERROR_NONE);
  }
  std::pair<int, int> Money() {
    std::pair<int, int> money;
    server.Do([&] {
      auto& base = Server::Players::Base(server, ada.usersn);
      money = {base.gcash, base.mcash};
    });
    return money;
  }
};

}  // namespace

TEST_F(ServerPrices, MustMatchThePriceThatThePlayerWasShown) {
  server.Do([&] {
    // Plenty of both currencies rules out a refusal for lack of money.
    for (auto money : {MONEYTYPE::GCASH, MONEYTYPE::MCASH})
      Server::Wallet::Give(server, ada.usersn, money, 100'000);
  });
  const int step = server.catalogue.Value("ZODIAC_REDRAW_STEP");
  for (int times : {1, 2})
    ExpectOnlyPrice<CS_PacketExchangeShopResetRes, CS_PacketExchangeShopResetReq>(times * step);
  for (int price : {500, 1000, 10})
    ExpectOnlyPrice<CS_PacketClawToyTokenBuyRes, CS_PacketClawToyTokenBuyReq>(price);
  // Money and hearts take turns to show that their prices rise separately: after money is bought
  // at 10, hearts still cost 10, and only the second round costs 20 for each.
  for (int price : {10, 20}) {
    ExpectOnlyPrice<CS_PacketBuyMoneyRes, CS_PacketBuyMoneyReq>(price);
    ExpectOnlyPrice<CS_PacketBuyHeartRes, CS_PacketBuyHeartReq>(price);
  }
  ada.Ask<CS_PacketLotteryRes, CS_PacketLotteryReq>();  // the first draw is free, the next is not
  ExpectOnlyPrice<CS_PacketLotteryRes, CS_PacketLotteryReq>(server.catalogue.Value("LOTTERY_COST1"));
  // Draws with reels set to 1 have their own price, so they also get one draw before the price is
  // checked.
  ada.Ask<CS_PacketLotteryRes, CS_PacketLotteryReq>([](auto& request) { request.reels = 1; });
  ExpectOnlyPrice<CS_PacketLotteryRes, CS_PacketLotteryReq>(server.catalogue.Value("REELS_GOLD"),
                                                            [](auto& request) { request.reels = 1; });
}
