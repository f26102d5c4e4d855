// Tests that the game goes on as usual after midnight, computer sleep and clock changes.
#include "client/model/guilds/guild_manager.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/claw_machine.hpp"
#include "engine/objects/world.hpp"
#include "server/guilds/guilds.hpp"
#include "server/player/channels.hpp"
#include "server/player/players.hpp"
#include "server/player/relations.hpp"
#include "tests/client/playing.hpp"
#include "tests/start_date.hpp"
#include "tools/journey/claw_player.hpp"

namespace {

// Moves time under a signed-in player and checks what the client then shows. PassMidnight turns
// `Time` forward to the next midnight by server time, while MoveServerClock sets UTC alone. The
// client notices a new date at its next periodic look, so the journeys let it settle on the old
// day, move time, and then poll with Until. The last journey leaves the clocks alone and follows
// the channel through restarts and a cut line.
constexpr int kHour = 60 * 60, kDay = 24 * kHour;  // seconds

struct DaysJourney : StartDate, Playing {
  DaysJourney() : StartDate({.year = 2026, .month = 6, .day = 3, .hour = 21}) {}
  // The first call jumps just under three hours, as journeys start at 21:00; a second call jumps
  // nearly a whole day.
  void PassMidnight() {
    const std::int64_t now = Client::Instance().ServerTime();
    Time::Turn(static_cast<double>(Client::Instance().Midnight(1) - now));
  }
  // Utc counts milliseconds. Widening before the multiplication matters for long moves: as plain
  // int, 25 days in milliseconds would overflow.
  static void MoveServerClock(int seconds) { Time::SetUtc(Time::Utc() + std::int64_t{seconds} * 1000); }
  // Reads the minutes until new toys from the count-down.
  int MinutesToWait() {
    // Reads hours and minutes, so "01:25" gives 85. An empty text makes std::stoi throw; check for
    // it first.
    return std::stoi(Text(kRefill).substr(0, 2)) * 60 + std::stoi(Text(kRefill).substr(3, 2));
  }
  const std::string kToday = "CommunityWindow/TopRight/Today", kRefill = "WaWaJiWindow/TopRight/Refill/Time",
                    kGift = "GuildWindow/Mask/Bottom/MyGuildActive/Right/buttons/btn_checkin";
};

}  // namespace

TEST_F(DaysJourney, MidnightRenewsDailyGiftsForOnlinePlayers) {
  Tap(kToday);
  Tap("DailySign/Board/Sign");
  Tap("CommonRewardWindow/Board/Ok");
  Tap("DailySign/Board/Close");
  constexpr double kLooksEvery = 20;  // seconds between the client's checks of the date
  Seconds(kLooksEvery);
  // The dot must be gone first, or a leftover one would satisfy the wait after midnight.
  Until("nothing to collect", [&] { return !Sees(kToday + "/Dot"); });
  PassMidnight();
  WaitFor(kToday + "/Dot");

  server.Do([&] {
    Server::Guilds::AddMember(server, server.store.FindByName<Kept::Guild>("drum street"), usersn);
    Server::Guilds::Tell(server, usersn, Qm::GUILD_UPDATE_TYPE::GUILD_UPDATE_ACP);
  });
  Until("the guild", [] { return GuildManager::Instance().SelfGuildId != 0; });
  Open("GuildWindow");
  Tap(kGift);
  Tap("CommonRewardWindow/Board/Ok");
  Until("a gift that is taken", [&] { return Text(kGift + "/Face/Label") == "Collected"; });
  PassMidnight();
  // Forty seconds cover two looks of the client, 20 seconds apart.
  Until("the next one", [&] { return Text(kGift + "/Face/Label") != "Collected"; }, 40);
  Tap("GuildWindow/Mask/TopLeft/btn_close");

  Open("WaWaJiWindow");
  Until("the machine", [] { return ClawPlayer::Machine().Token > 0; });
  const int tokens = ClawPlayer::Machine().Token;
  PassMidnight();
  // Expects exactly one more, so a token granted twice fails as well.
  Until("a free token", [&] { return ClawPlayer::Machine().Token == tokens + 1; }, 40);
}

TEST_F(DaysJourney, YesterdaysPriceIsRefusedAtMostOnce) {
  constexpr double kLooksEvery = 20;
  auto gold = [&] {
    int left = 0;
    server.Do([&] { left = Server::Players::Base(server, usersn).gcash; });
    return left;
  };
  auto buyTokens = [&] {
    const auto asked = server.Received<Qm::CS_PacketClawToyTokenBuyReq>().size();
    Tap("/TopUI/Riches/Riches/Token");
    // A price may be out of date when it is confirmed. Each pass presses OK again until a buy
    // request has reached the server.
    while (server.Received<Qm::CS_PacketClawToyTokenBuyReq>().size() == asked) {  // confirms each new price
      Tap("MessageBoxWindow/Mask/Background/OK");
      Seconds(1);
    }
  };
  server.Do([&] { Server::Wallet::Give(server, usersn, Qm::MONEYTYPE::GCASH, 10'000); });
  Open("WaWaJiWindow");
  Until("the machine", [] { return ClawPlayer::Machine().Token > 0; });
  buyTokens();
  Seconds(kLooksEvery);
  PassMidnight();
  // Read after midnight, so that the tokens bought the day before do not count.
  const int before = gold();
  // The first try may be refused because of yesterday's price. If it succeeds, the gold has
  // changed and the loop stops, so 500 is paid once.
  for (int i = 0; i < 2 && gold() == before; ++i) buyTokens();
  EXPECT_EQ(gold(), before - 500);
}

TEST_F(DaysJourney, AnOpenBagUpdatesTheRemainingTimeOfItems) {
  constexpr int kSundress = 20000, kDaysBought = 7;
  server.Do([&] { Server::Bag::Give(server, usersn, kSundress, kDaysBought); });
  GameNetHandler::Instance().GetSelfUserInfoReq();
  Open("BagWindow");
  const std::string left = "BagWindow/Right/Page/Things/View/Grid/Choice1/Count";
  // Seven days less a few seconds, rounded down to whole hours.
  Until("no day less than she bought", [&] { return Text(left) == "6 d 23 h"; });
  constexpr double kLooksEvery = 20;
  Seconds(kLooksEvery);
  PassMidnight();
  // Midnight comes about three hours after the gift. Seconds decide whether slightly more or
  // slightly less than 6 d 21 h remains, so both texts are right.
  Until("three hours less", [&] { return Text(left) == "6 d 20 h" || Text(left) == "6 d 21 h"; }, 40);
}

TEST_F(DaysJourney, GameTimePausesWhileTheDeviceSleeps) {
  constexpr int kWeekend = 3 * kDay + 5 * kHour;
  const auto game = Time::Game();
  Time::Turn(kWeekend);
  // One frame that claims to have lasted 77 hours; game time may advance by less than a second.
  World::Frame(kWeekend);
  EXPECT_LT(Time::Game(), game + 1);
  Tap(kToday);
  WaitFor("DailySign/Board/Sign");
}

TEST_F(DaysJourney, ClawRefillTimeSurvivesServerClockChanges) {
  constexpr int kLongest = 30;  // longest wait for new toys, in minutes
  Open("WaWaJiWindow");
  // The test for an empty text comes first because MinutesToWait would throw on it.
  Until("new toys to come", [&] { return !Text(kRefill).empty() && MinutesToWait() > 0; });
  MoveServerClock(kHour);
  Seconds(Client::kPingSeconds + 2);
  EXPECT_NEAR(Client::Instance().ServerTime(), Server::Now(), 2);
  EXPECT_LE(MinutesToWait(), kLongest);
  MoveServerClock(-kHour);
  Seconds(Client::kPingSeconds + 2);
  // With the clock back an hour, a count-down still using the old server time could show up to 90
  // minutes.
  EXPECT_LE(MinutesToWait(), kLongest);
  EXPECT_GT(MinutesToWait(), 0);
}

TEST_F(DaysJourney, SigningInAndReconnectingLeadToTheFriendsChannel) {
  constexpr int kBeginners = 1, kFirstOther = 3, kHarbour = 8;
  auto channel = [] { return RoleManager::Instance().Channel; };
  EXPECT_EQ(channel(), kBeginners);
  server.Do([&] { Server::Players::Base(server, usersn).level = 20; });
  Restart();
  EXPECT_EQ(channel(), kFirstOther);
  Guest ada(server, "Ada"), ben(server, "Ben");
  Restart();
  EXPECT_EQ(channel(), kBeginners) << "they are there";
  EXPECT_FALSE(RoleManager::Instance().InNewerChannel()) << "but she may dance any song";
  server.Do([&] {
    Server::Relations::AddFollower(server, usersn, ada.usersn);
    Server::Channels::Enter(*server.FindPlayer(ada.usersn), kHarbour);
  });
  Restart();
  EXPECT_EQ(channel(), kHarbour);

  GameNetHandler::Instance().ChangeChannelReq(kBeginners, false);  // as when following a friend there
  Until("the friend", [&] { return channel() == kBeginners; });
  server.CutLines();
  // Without this pause the check could pass at once, on the session from before the cut.
  Seconds(10);
  // Asks the server, since the client's own channel number could simply be left over. A player who
  // is not found counts as not back.
  auto isBack = [&] {
    bool found = false;
    server.Do([&] {
      Server::Session* player = server.FindPlayer(usersn);
      found = player && player->channel == kBeginners;
    });
    return found;
  };
  // Ada is still in channel 8, so finding channel 1 shows that reconnecting restores the last
  // channel instead of choosing anew.
  Until("the friend again", isBack);
}
