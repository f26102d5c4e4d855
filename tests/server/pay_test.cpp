// Tests orders, receipts, VIP gifts, month cards, and what diamonds buy.
#include <gtest/gtest.h>

#include "client/protocol/messages/rewards.hpp"
#include "engine/data/json.hpp"
#include "server/core/days.hpp"
#include "server/town/square.hpp"
#include "tests/server/guest.hpp"
#include "tests/server/raw_connection.hpp"

namespace {

using namespace Qm;
using namespace Server;
constexpr auto kFine = ret_error_code::ERROR_NONE;

struct ServerPay : testing::Test {
  // C++ builds the members before this body runs, so the server and Ada already exist here.
  ServerPay() { Time::Turn(0); }

  // Returns the server's answer even when the order is refused. Callers that expect a refusal
  // check its respcode.
  std::shared_ptr<CS_PacketCPOrderIDRes> Order(const std::string& product, int price) {
    return ada.Ask<CS_PacketCPOrderIDRes, CS_PacketCPOrderIDReq>(
        [&](auto& request) { request.pid = product, request.amount = price; });
  }
  // Places a new order on each call and builds its proof from the order's number and key, in the
  // form {"receipt":"number:key"}. Two calls therefore give two receipts that can be credited
  // separately.
  std::string Receipt(const std::string& product, int price) {
    auto order = Order(product, price);
    return Json::Object({{"receipt", order->cporderid + ":" + order->accesskey}}).Write();
  }
  // Takes the guest as a parameter, so that a test can show Ada's receipt as somebody else.
  static bool ShowReceipt(Guest& who, const std::string& proof) {
    return who
        .Ask<CS_PacketSdkBalanceRes, CS_PacketSdkBalanceReq>(
            [&](auto& request) { request.json = Bytes(proof); })
        ->btransferred;
  }
  bool TakeVipGift(int level) {
    return ada.Ask<CS_PacketVipOnceRewardGetRes, CS_PacketVipOnceRewardGetReq>(
                  [&](auto& request) { request.viplevel = level; })
               ->res == kFine;
  }
  // Reads any int field of a player's base data through a member pointer. A usersn of 0 stands for
  // Ada.
  int BaseValue(int PacketBaseInfo::* value, int usersn = 0) {
    int found = 0;
    server.Do([&] { found = Players::Base(server, usersn ? usersn : ada.usersn).*value; });
    return found;
  }
  int Diamonds() { return BaseValue(&PacketBaseInfo::mcash); }

  // Must stay above `ada`, whose initializer uses it. Members are destroyed in reverse order, so
  // the guest also goes before the server.
  GameServer server{{.tables = "build/content/server/tables"}};
  Guest ada{server, "Ada"};
};

TEST_F(ServerPay, AReceiptCreditsItsOwnerOnce) {
  Guest ben(server, "Ben");
  const int before = Diamonds(), bens = BaseValue(&PacketBaseInfo::mcash, ben.usersn);
  const std::string receipt = Receipt("gems300", 30);
  // These proofs fail in different ways: empty text, an array, an object with no receipt, a
  // receipt with no key, and order numbers with a wrong key up to the largest int.
  for (auto* forged : {"", "[]", "{}", R"({"receipt":"1"})", R"({"receipt":"1:"})", R"({"receipt":"0:"})",
                       R"({"receipt":"1:x"})", R"({"receipt":"2147483647:x"})"})
    EXPECT_FALSE(ShowReceipt(ada, forged)) << forged;
  // Ben tries while the receipt is still unused, and again after Ada has used it. Neither attempt
  // may pay him or spoil it for her.
  EXPECT_FALSE(ShowReceipt(ben, receipt));
  EXPECT_EQ(Diamonds(), before);
  // Showing the same receipt twice succeeds both times, but the total below proves that it is
  // credited once.
  EXPECT_TRUE(ShowReceipt(ada, receipt) && ShowReceipt(ada, receipt));
  EXPECT_FALSE(ShowReceipt(ben, receipt));
  // The first purchase brings 615 diamonds: 300 doubled, plus 15.
  EXPECT_EQ(Diamonds(), before + 2 * 300 + 15);
  EXPECT_EQ(BaseValue(&PacketBaseInfo::mcash, ben.usersn), bens);
  ShowReceipt(ada, Receipt("gems300", 30));
  // The second purchase adds 315, which makes 930 in all.
  EXPECT_EQ(Diamonds(), before + 3 * 300 + 30) << "only the first is doubled";
  // Orders are refused when the price is not the product's own, here 1 instead of 30, or when the
  // product is unknown.
  EXPECT_NE(Order("gems300", 1)->respcode, 0);
  EXPECT_NE(Order("moon", 30)->respcode, 0);
}

TEST_F(ServerPay, VipGiftsAreGivenOncePerReachedLevel) {
  // Before the first purchase there is nothing to take, not even at level 0 or -1.
  for (int level : {-2, -1, 0, 1}) EXPECT_FALSE(TakeVipGift(level)) << level;
  ShowReceipt(ada, Receipt("gems300", 30));
  EXPECT_EQ(BaseValue(&PacketBaseInfo::vip), 2);
  // The purchase has raised her to level 2, so each gift up to it can be taken once. The && runs
  // from left to right: the first call takes the gift and the second must be refused.
  for (int level : {-1, 0, 1, 2}) EXPECT_TRUE(TakeVipGift(level) && !TakeVipGift(level)) << level;
  for (int level : {-2, 3, INT32_MAX}) EXPECT_FALSE(TakeVipGift(level)) << level;
  Time::Turn(kDay);
  EXPECT_TRUE(TakeVipGift(-1)) << "the next day's present";
}

TEST_F(ServerPay, AMonthCardPaysThirtyDaysEvenWhileOffline) {
  ShowReceipt(ada, Receipt("month1", 25));
  auto info = [&] { return ada.Ask<CS_PacketRechargeInfoRes, CS_PacketRechargeInfoReq>(); };
  // Adds up the diamonds in letters whose one and only present is item 700000. It reads the
  // mailbox from the store by number, so it also works while Ada has no session.
  auto sent = [&] {
    int diamonds = 0;
    server.Do([&] {
      for (auto& letter : server.store.Get<Kept::Mailbox>(ada.usersn).letters)
        if (letter->head->pid == std::vector{700000}) diamonds += letter->head->pidcnt[0];
    });
    return diamonds;
  };
  // Just after the purchase, more than 29 of the 30 days must remain.
  EXPECT_GT(info()->monthcard, 29 * kDay);
  EXPECT_EQ(sent(), 30);
  Time::Turn(kDay);
  // An empty task gives the server a turn after the clock has moved, without a request from Ada.
  server.Do([] {});
  EXPECT_EQ(sent(), 2 * 30) << "she is there when the day begins, and asks for nothing";
  server.Do([&] { server.Leave(*server.FindPlayer(ada.usersn)); });
  // This is day 41 after the purchase, but the card ends at 30 payments. Two have been sent, so
  // her arrival must bring the other 28, for 900 diamonds in total.
  Time::Turn(40 * kDay);
  server.Do([&] { Square::Arrive(server.Admit(ada.usersn)); });
  EXPECT_EQ(sent(), 30 * 30);
}

TEST_F(ServerPay, GoldAndHeartsCostMoreWithEachPurchaseOfADay) {
  // The amount matters: it covers two purchases but not the third, and what remains still covers
  // the first purchase of the next day, when the price has fallen again.
  server.Do([&] { Players::Base(server, ada.usersn).mcash = 40; });
  auto buy = [&] { return ada.Ask<CS_PacketBuyMoneyRes, CS_PacketBuyMoneyReq>()->res == kFine; };
  const int gold = BaseValue(&PacketBaseInfo::gcash);
  EXPECT_TRUE(buy() && buy() && !buy());
  EXPECT_EQ(BaseValue(&PacketBaseInfo::gcash), gold + 4000);
  // The refused third attempt is not counted. The extra parentheses keep the macro from splitting
  // its arguments at the comma between the template arguments.
  EXPECT_EQ((ada.Ask<CS_PacketDailyInfoRes, CS_PacketDailyInfoReq>()->buymoney), 2);
  Time::Turn(kDay);
  EXPECT_TRUE(buy());
  EXPECT_NE((ada.Ask<CS_PacketBuyHeartRes, CS_PacketBuyHeartReq>()->res), kFine);
}

TEST_F(ServerPay, APlatformAccountOpensOnlyWithItsOwnSecret) {
  constexpr const char* kRouter = "127.0.0.7";
  // Opens a new connection for each attempt, all from the same address. The json argument
  // separates platform accounts from game accounts, which have it empty.
  auto signIn = [&](const char* secret, const char* json, const char* name = "sol") {
    return RawConnection(server.Port(), kRouter)
        .Ask<CS_PacketLoginLoginRes, CS_PacketLoginLoginReq>(
            [&](auto& request) { request.username = name, request.passwd = secret, request.json = json; });
  };
  auto first = signIn("her secret", "11");
  EXPECT_EQ(first->res, kFine);
  EXPECT_NE(signIn("another one", "11")->res, kFine);
  EXPECT_NE(signIn("her secret", "")->res, kFine) << "a game account of that name is another one";
  EXPECT_EQ(signIn("her secret", "11")->username, first->username);
  // Makes 30 attempts for each name. Those for "sol" use a wrong secret, yet a newcomer at the
  // same address must still be able to open an account afterwards.
  for (int i = 0; i < 60; ++i) signIn("a guess", "11", i % 2 ? "sol" : "mia");
  EXPECT_EQ(signIn("a new secret", "11", "newcomer")->res, kFine) << "nobody's account has been guessed at";
}

}  // namespace
