// Tests refused requests: the client shows the reason, and the button works again.
#include "client/protocol/messages/lottery.hpp"
#include "client/protocol/messages/mail.hpp"
#include "client/protocol/messages/matches.hpp"
#include "client/protocol/messages/shop.hpp"
#include "server/core/results.hpp"
#include "tests/client/playing.hpp"

namespace {

using namespace Qm;
using enum ret_error_code;

// One case of the test below. `begin` makes the server refuse, and `asked` tells how many requests
// it has received so far.
struct Refusal {
  const char* name;
  std::string opening, button;  // Lua code that opens the window; path of the button
  std::string words;
  std::function<void(GameServer&)> begin;
  std::function<std::ptrdiff_t(GameServer&)> asked;
};

template <class Request>
Refusal MakeRefusal(const char* name, std::string opening, std::string button, ret_error_code why,
                    std::string words) {
  // Stands in for the server's normal handler of this request and answers each one with the same
  // reason, whatever the state of the game.
  auto refuse = [=](Session& player, const Request& request) { player.Refuse(request.Encode(), why); };
  return {name,
          std::move(opening),
          std::move(button),
          std::move(words),
          [=](GameServer& server) { server.Replace<Request>(refuse); },
          [](GameServer& server) {
            // Request types with a `ready` member count only where it is true; for other types the
            // condition does not compile in and each request counts.
            return std::ranges::count_if(server.Received<Request>(), [](auto& request) {
              if constexpr (requires { request->ready; }) return request->ready;  // `false` cancels a search
              return true;
            });
          }};
}

struct Refusals : Playing, testing::WithParamInterface<Refusal> {};

}  // namespace

TEST_P(Refusals, TellTheReasonAndLeaveTheButtonUsable) {
  const auto& refusal = GetParam();
  // With 5000 of both kinds of money, an empty purse cannot be what keeps a request from being
  // sent.
  server.Do([&] {
    for (auto money : {MONEYTYPE::MCASH, MONEYTYPE::GCASH}) Server::Wallet::Give(server, usersn, money, 5000);
  });
  // The refusing handler must be in place before the first tap.
  refusal.begin(server);
  Lua(refusal.opening);
  WaitFor(refusal.button);
  Seconds(1);
  const std::string tip = "TopUI/Tips/Tip(Clone)";
  // Looks for the tip first, so that Text is asked only about one that is there.
  auto isTold = [&] { return Sees(tip) && Text(tip) == refusal.words; };
  // The second round shows that the button still works after a refusal. The count must be 1 and
  // then 2, so a tap that sends nothing fails, and so does one that sends twice.
  for (int times = 1; times <= 2; ++times) {
    Tap(refusal.button);
    Until("the reason", isTold);
    EXPECT_EQ(refusal.asked(server), times);
    // Without this wait the first message could be taken for the answer to the second tap.
    Until("its end", [&] { return !isTold(); });
  }
  // The sign for waiting must have gone too, as a refusal is also an answer.
  EXPECT_FALSE(Sees("/TopUI/Late/Busy"));
}

// The prefix is left out, and the last argument names each case after its `name`. GoogleTest
// therefore needs these names to be unique and made of letters, digits or underscores. Each case
// pairs an error code with the words the client must show for it.
INSTANTIATE_TEST_SUITE_P(
    , Refusals,
    testing::Values(
        MakeRefusal<CS_PacketGameStartReq>(
            "ARoundForWhichNotAllAreReady",
            "AskServer('CS_PacketRoomCreateReq', { roomname = 'Mine', passwd = 'sesame', "
            "musicid = 20021, gamemode = 3 })",
            "DanceWaitingWindow/Container/BottomRight/Begin", Server::kNotAllReady,
            "Not everybody is ready yet."),
        MakeRefusal<CS_PacketItemWishReq>(
            "AWish", "Qm.UIManager.OpenWindow('GoToWishWindow', { { [250011] = { [1] = '' } } })",
            "GoToWishWindow/Board/Send", ERROR_WISH_CD, "You have a wish in the pool already."),
        MakeRefusal<CS_PacketNoteFetchReq>(
            "AGift", "Qm.UIManager.OpenWindow('EmailGiftWindow', { 1 })",
            "EmailGiftWindow/Container/Mask/EmailAera/Box/InBox/EmailContent/RewardNomalContainer/btnOk",
            Server::kPurseFull, "Your purse is full. The letter keeps it all for you."),
        MakeRefusal<CS_PacketLotteryReq>("ADraw", "Qm.UIManager.OpenWindow('LotteryWindow', {})",
                                         "LotteryWindow/Mask/LuckyItemContainer/Button/BtnFive",
                                         ERROR_LOTTERY_NOMONEY, "You cannot pay for this draw."),
        MakeRefusal<CS_PacketLadderPPReq>("ALookForARival", "Qm.UIManager.OpenWindow('LadderWindow', {})",
                                          "LadderWindow/Find", ERROR_OPERATE_FAILED,
                                          "That did not work. Please try again.")),
    [](auto& info) { return info.param.name; });
