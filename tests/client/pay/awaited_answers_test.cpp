// Tests scripts' requests when the request or its answer is lost or late, or the window closes.
#include "client/model/guilds/guild_manager.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "client/protocol/messages/lottery.hpp"
#include "client/protocol/messages/shop.hpp"
#include "server/guilds/guilds.hpp"
#include "tests/client/dead_line.hpp"

using namespace Qm;

namespace {

const std::string kYes = "MessageBoxWindow/Mask/Background/OK";

// Describes one kind of purchase. The functions hide the request's type, so that one parameterized
// test can serve different messages.
struct AwaitedRequest {
  std::string window;
  std::vector<std::string> taps;
  std::string thanks;  // tip shown after success
  std::function<std::size_t(Playing&)> sent;
  std::function<void(Playing&, bool)> refuses;
  std::function<void(Playing&, const std::function<void()>&)> losesRequest, losesAnswer;
};
template <class Request>
AwaitedRequest MakeAwaitedRequest(std::string window, std::vector<std::string> taps, std::string thanks) {
  return {.window = std::move(window),
          .taps = std::move(taps),
          .thanks = std::move(thanks),
          .sent = [](Playing& game) { return game.server.Received<Request>().size(); },
          .refuses =
              [](Playing& game, bool on) {
                // Restoring first means that switching refusals off brings back the server's own
                // handler, and switching them on starts from it too.
                game.server.Restore<Request>();
                if (on)
                  game.server.Replace<Request>([](Server::Session& player, const Request& request) {
                    player.Refuse(request.Encode(), ret_error_code::ERROR_OPERATE_FAILED);
                  });
              },
          .losesRequest = LoseRequest<Request>,
          .losesAnswer = LoseAnswer<Request>};
}

struct AwaitedAnswers : Playing, testing::WithParamInterface<AwaitedRequest> {
  // Gives her enough of each currency for every purchase in the suite, repeated over all the
  // rounds. The wait is needed because server.Do changes the server, and the client hears of its
  // guild only later.
  AwaitedAnswers() {
    server.Do([&] {
      Server::Wallet::Give(server, usersn, MONEYTYPE::GCASH, 100'000);
      Server::Players::Base(server, usersn).lottery = 5'000;
      Server::Players::SendPlayerValues(server, usersn);
      Server::Guilds::Found(server, usersn, "Roof Cats", "Meow");
      Server::Guilds::AddContribution(server, usersn, 6'000, 6'000);
      Server::Guilds::Tell(server, usersn, GUILD_UPDATE_TYPE::GUILD_UPDATE_ACP);
    });
    Until("the guild", [] { return GuildManager::Instance().SelfGuildId != 0; });
  }
  // Starts from a new window, so a round cannot pass or fail because of what the previous window
  // remembered.
  void Reopen() {
    UIManager::CloseWindow(GetParam().window, true);
    UIManager::OpenWindow("CommunityWindow");
    Open(GetParam().window);
  }
  void TapRequestButtons() {
    for (auto& button : GetParam().taps) {
      // Buttons that are covered or absent are skipped, so the same taps also work while a request
      // is pending and no confirmation appears. The pause gives the next button time to show.
      if (Reaches(button)) Tap(button);
      Seconds(0.4);
    }
  }
  void DelayAnswers(double seconds) {
    server.Do([&] {
      // Holds back what the server sends, while requests still reach it at once. The body is
      // copied because it is sent long after this call has returned.
      server.between = [seconds](Server::Session& session, const std::string& body) {
        session.After(seconds, [body](Server::Session& later) { later.SendBody(body); });
      };
    });
  }
  // Expects exactly one request, and a tip about its outcome.
  void ExpectOneRequest(const std::string& mishap, const std::string& words,
                        const std::function<void()>& meets) {
    SCOPED_TRACE(mishap);
    Reopen();
    // An earlier round may have shown the same words, so its tip must be gone before a new one can
    // count.
    Until("silence", [&] { return !Sees("TopUI/Tips/Tip(Clone)"); });
    // Received keeps the requests of all rounds, so only the difference tells how many this round
    // sent.
    const auto before = GetParam().sent(*this);
    meets();
    WaitForTip(*this, words);
    EXPECT_EQ(GetParam().sent(*this), before + 1);
  }
};

}  // namespace

TEST_P(AwaitedAnswers, ReportTheOutcomeDespiteLossOrDelay) {
  const std::string refusal = "That did not work. Please try again.";
  const auto& [window, taps, thanks, sent, refuses, losesRequest, losesAnswer] = GetParam();
  refuses(*this, true);
  ExpectOneRequest("refused", refusal, [&] { TapRequestButtons(); });
  refuses(*this, false);
  ExpectOneRequest("lost with the line", refusal, [&] { losesRequest(*this, [&] { TapRequestButtons(); }); });
  ExpectOneRequest("granted, and the answer lost", thanks,
                   [&] { losesAnswer(*this, [&] { TapRequestButtons(); }); });
  // The tip must not depend on the window that sent the request, which is closed before the
  // outcome is known.
  ExpectOneRequest("the answer lost when the window had closed", thanks, [&] {
    losesAnswer(*this, [&] {
      TapRequestButtons();
      UIManager::CloseWindow(window, true);
    });
  });
  // The first answer is still 6 seconds away when the new window asks again. That second attempt
  // must only bring up "One moment" and send nothing, and the thanks for the first request must
  // still follow.
  ExpectOneRequest("late, and asked for again in a new window", thanks, [&] {
    DelayAnswers(6);
    TapRequestButtons();
    Reopen();
    TapRequestButtons();
    WaitForTip(*this, "One moment");
  });
  server.Do([&] { server.between = nullptr; });
  // Ending the delay does not recall answers already held back, so this waits out their 6 seconds.
  // The last round then shows that no earlier mishap leaves the button blocked.
  Seconds(6);
  ExpectOneRequest("nothing", thanks, [&] { TapRequestButtons(); });
}

// The window's name becomes part of the test's name, so it must be unique in this list and consist
// of characters that GoogleTest accepts there. Purchases that ask for confirmation list kYes as
// their second tap.
INSTANTIATE_TEST_SUITE_P(
    Scripts, AwaitedAnswers,
    testing::Values(MakeAwaitedRequest<CS_PacketGuildContributeReq>(
                        "GuildContributionWindowNew", {"GuildContributionWindowNew/Mask/Board/Gift1/Give"},
                        "Your guild says thank you!"),
                    MakeAwaitedRequest<CS_PacketGuildExchangeReq>("GuildShopWindow",
                                                                  {"GuildShopWindow/Page/Grid/202/Buy", kYes},
                                                                  "Bought! You will find it in your bag."),
                    MakeAwaitedRequest<CS_PacketLotteryShopReq>("LotteryShopWindow",
                                                                {"LotteryShopWindow/Page/Grid/101/Buy", kYes},
                                                                "Bought! You will find it in your bag."),
                    MakeAwaitedRequest<CS_PacketItemBuyBagReq>("BagWindow", {"BagWindow/Left/Room", kYes},
                                                               "Your bag holds 20 more kinds of items now.")),
    [](auto& info) { return info.param.window; });
