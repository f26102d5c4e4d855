/*
 * Plays the claw machine through its window and checks the result against the server's stored
 * state. A round starts with Start or by aiming, goes on with Grab and ends when the animation
 * stops; in between the client asks the server whether the toy is held and later collects it.
 * Tests set the server's stock, tokens or answers beforehand, and some replace a handler to force
 * a win or to lose an answer. The last test leaves the client out and checks the server's rules by
 * requests alone.
 */
#include "client/config/rows/rankings.hpp"
#include "client/protocol/messages/claw_machine.hpp"
#include "engine/graphics/screen.hpp"
#include "server/claw/claw_kept.hpp"
#include "server/core/days.hpp"
#include "tests/client/playing.hpp"
#include "tests/frame_watcher.hpp"
#include "tests/start_date.hpp"
#include "tools/journey/claw_player.hpp"

using namespace Qm;
using ClawPlayer::Machine;

namespace {

constexpr int kBear = 26001;

// A player without a bear has no entry in the bag, which counts as 0. It enters server.Do itself,
// so call it from outside of one.
int CountBears(GameServer& server, int usersn) {
  int count = 0;
  server.Do([&] {
    if (auto* bears = Server::Bag::Find(server, usersn, kBear)) count = bears->itemcnt;
  });
  return count;
}

// Starts at noon: a midnight during the test would bring a token.
struct ClawJourney : StartDate, Playing {
  ClawJourney() : StartDate({.year = 2026, .month = 6, .day = 3, .hour = 12}) {}
  // Gives a reference into the server's store, so it is used inside server.Do or a request
  // handler.
  Kept::ClawMachine& MachineOnServer() { return server.store.Get<Kept::ClawMachine>(usersn); }
};

}  // namespace

TEST_F(ClawJourney, TheTokenCountStaysEmptyUntilItIsKnown) {
  // Collects each different text the label shows in any frame, so even a wrong number that flashes
  // up for one frame would be found.
  std::set<std::string> read;
  const FrameWatcher look([&] {
    if (Sees("TopUI/Riches/Riches/Token"))
      read.insert(World::Find("TopUI/Riches/Riches/Token/Label")->Need<Label>()->Text());
  });
  Open("WaWaJiWindow");
  Until("her tokens", [] { return Machine().Token > 0; });
  Seconds(0.1);
  EXPECT_EQ(read, (std::set<std::string>{"", std::to_string(Machine().Token)}));
}

TEST_F(ClawJourney, PressingAnArrowOfTheStickMovesTheClaw) {
  Open("WaWaJiWindow");
  Until("the toys", [&] { return !Machine().WaWaGosPool.empty(); });
  Tap("WaWaJiWindow/BottomRight/Start");
  Seconds(1.5);
  const Vector2 stick = PointOf(WaitFor("WaWaJiWindow/BottomLeft/Stick"));
  // Projects the claw onto the screen, because the arrows must move it as the player sees it,
  // however the camera is turned.
  const auto place = [] { return Vector2(Machine().CameraGo->WorldToScreen(Machine().ZhuaZi->Position())); };
  // The turns add up: the drags amount to 0, 450, 900, 100 and -700 in total, so both sides are
  // seen. A turn of 450 drags from x = 255 to 705.
  for (const float turn : {0, 450, 450, -800, -800}) {  // seen from the front and from both sides
    Drag({480 - turn / 2, 320}, {480 + turn / 2, 320});
    Seconds(0.5);
    for (const Vector2 arrow : {Vector2(60, 0), Vector2(0, 60)}) {
      const Vector2 before = place();
      Touch(TouchPhase::Began, stick + arrow);
      Seconds(0.5);
      Touch(TouchPhase::Ended, stick + arrow);
      // The dot product is the distance moved in the arrow's direction; a move sideways or
      // backwards would not reach 8.
      EXPECT_GT(glm::dot(place() - before, glm::normalize(arrow)), 8) << turn;
    }
  }
}

TEST_F(ClawJourney, AToyIsWonWithTheStick) {
  server.Replace<CS_PacketClawToyIsGetReq>([this](Session& player, auto&) {  // every grab succeeds
    // Stores the bear as held as well, so that the client's later request for the toy finds
    // something to collect.
    MachineOnServer().grabbedAt = 0;
    MachineOnServer().held = kBear;
    player.Send<CS_PacketClawToyIsGetRes>([](auto& answer) { answer.bGet = true; });
  });
  server.Do([&] {
    // Ten bears make the prize certain whichever toy is aimed at, and a refill time well ahead
    // keeps the stock unchanged during the test.
    MachineOnServer().toys.assign(10, kBear);
    MachineOnServer().refillAt = Server::Now() + 600;
  });
  // Clicks the sign through its script, so the figure need not stand where the sign can be tapped.
  Lua(R"(for _, sign in ipairs(Signs.all) do
           if sign.mark.name == 'board_claw_corner' then sign.node:Find 'Board':Tell('OnClick', {}) end
         end)");
  WaitFor("WaWaJiWindow");
  ClawPlayer::AimAt(*this, 9);
  Shot("claw_aimed");
  Tap("WaWaJiWindow/BottomRight/Grab");
  // The second tap must have no effect; the counts of tokens and requests below would show another
  // grab.
  Tap("WaWaJiWindow/BottomRight/Grab");
  Seconds(2.4);
  Frames(1, 0.6);  // one slow frame while the claw closes
  Seconds(3);
  Shot("claw_carries");
  // Frames of 0.12 seconds for five seconds, 42 in all, check that the toy is carried and dropped
  // properly at a low frame rate too.
  constexpr double kLate = 0.12;
  for (double way = 0; way < 5; way += kLate) Frames(1, kLate);
  WaitFor("CommonRewardWindow");
  Seconds(1);
  Shot("claw_prize");
  // The won toy's node is destroyed, which leaves one empty reference in the pool.
  EXPECT_EQ(std::ranges::count(Machine().WaWaGosPool, nullptr, &Ref<Node>::get), 1)
      << "it fell into the chute";
  EXPECT_EQ(CountBears(server, usersn), 1);
  // Three rounds use up the three tokens of the start: two are left here and none after the two
  // rounds below.
  EXPECT_EQ(Machine().Token, 2);
  UIManager::CloseWindow("CommonRewardWindow");

  Tap("WaWaJiWindow/BottomRight/Start");  // a miss over the chute sends no request
  Tap("WaWaJiWindow/BottomRight/Grab");
  // The server announces changed data during a grab. The count must stay the same, since new toys
  // would replace those the claw is working with.
  const auto asked = server.Received<CS_PacketClawToyInfoReq>().size();
  server.Do([&] { server.FindPlayer(usersn)->Send<CS_PacketBinFileUpdateRes>(); });
  Seconds(0.5);
  EXPECT_EQ(server.Received<CS_PacketClawToyInfoReq>().size(), asked) << "new toys wait for the claw";
  Until("the miss", [] { return !Machine().isAnimPlaying; });
  EXPECT_EQ(server.Received<CS_PacketClawToyIsGetReq>().size(), 1u);
  Drag({300, 320}, {800, 320});
  Shot("claw_turned");
  std::vector<float> turns;  // camera turns by the same drag on two screen sizes
  // The screens are 1920 by 1280 and 960 by 640. The drag covers a sixteenth of the height, 80 and
  // 40 pixels, so both must turn the camera by the same angle.
  for (const int height : {1280, 640}) {
    Screen::SetSize(height * 3 / 2, height);
    Seconds(0.1);
    const float before = Machine().CameraGo->node->Angles().y;
    const Vector2 middle(static_cast<float>(height) * 3 / 4, static_cast<float>(height) / 2);
    // The remainder brings the difference into the range of -180 to 180, so a turn from 359 to 1
    // degree counts as 2 and not as -358.
    Drag(middle, middle - Vector2(static_cast<float>(height) / 16, 0));
    turns.push_back(std::remainder(Machine().CameraGo->node->Angles().y - before, 360.0f));
  }
  EXPECT_GT(std::abs(turns[0]), 1);
  EXPECT_NEAR(turns[0], turns[1], 0.3);

  Tap("WaWaJiWindow/BottomRight/Start");  // leaving during a failed grab earns no points
  Tap("WaWaJiWindow/BottomRight/Grab");
  Seconds(1);
  Tap("WaWaJiWindow/TopLeft/Ranking");
  // The points come from the one toy won; the miss and the grab just left add nothing.
  Until("the points", [&] { return Text("WaWaJiRankWindow/mask/labMyJiFen") == "10"; });
  Tap("WaWaJiRankWindow/mask/TogRankAll");
  Seconds(0.5);
  Shot("claw_ranking");
  Tap("WaWaJiRankWindow/mask/btnPreview");
  Seconds(0.5);
  Shot("claw_toys");
  Tap("WaWaPreviewWindow/Mask/btnClose");
  Tap("WaWaJiRankWindow/mask/ButtonClose");
  Until("the machine", [] { return Machine().isGetInfo; });
  EXPECT_EQ(Machine().Token, 0);
  EXPECT_EQ(server.Received<CS_PacketClawToyIsGetReq>().size(), 1u);

  // Spending 320 is more than the reward at 100 needs, so it can be taken.
  server.Do([&] { MachineOnServer().spent = 320; });
  Tap("WaWaJiWindow/TopLeft/Swap");
  Tap("WaWaExchangeWindow/mask/Boards/Panel/Grid/100/Take");
  WaitFor("WaWaExchangeWindow/mask/Boards/Panel/Grid/100/Taken");
  Shot("claw_swap");
  Tap("WaWaExchangeWindow/mask/ButtonClose");
  Tap("WaWaJiWindow/TopLeft/MyToys");
  Seconds(1);
  Shot("claw_my_toys");
  UIManager::ReturnOpenWindow();
  Tap("WaWaJiWindow/TopRight/Rules");
  Seconds(0.5);
  Shot("claw_rules");
  Tap("ConstellationTipWindow/Mask/Background/OKOne");
  Tap("WaWaJiWindow/TopLeft/Back");
  WaitFor("CommunityWindow");
}

TEST_F(ClawJourney, ADotMarksAnUnclaimedSpendingReward) {
  const std::string machine = "WaWaJiWindow/TopLeft/",
                    reward = "WaWaExchangeWindow/mask/Boards/Panel/Grid/100/";
  // Just short of the reward at 100, so that the next grab reaches it: no dot before the grab, a
  // dot after it.
  server.Do([&] { MachineOnServer().spent = 90; });
  Open("WaWaJiWindow");
  Until("the toys", [] { return Machine().isGetInfo; });
  Seconds(0.5);  // taps right after a window changes are ignored
  Tap("WaWaJiWindow/BottomRight/Start");
  EXPECT_FALSE(Sees(machine + "Swap/Dot"));
  Tap("WaWaJiWindow/BottomRight/Grab");
  WaitFor(machine + "Swap/Dot");
  Shot("reward_waits");
  // The other window is opened after the round has ended, so that leaving the machine does not cut
  // the grab short.
  Until("the claw at rest", [] { return !Machine().isAnimPlaying; });
  Tap(machine + "Swap");
  Tap(reward + "Take");
  WaitFor(reward + "Taken");
  Until("no dot", [] { return !LiveGame::Lua("return ClawRewards.Wait()").To<bool>(); });
}

TEST_F(ClawJourney, AToySlipsOutWhenTheAnswerIsLost) {
  // Takes the request and answers nothing, as if the answer had been lost on the way.
  server.Replace<CS_PacketClawToyIsGetReq>([](Session&, auto&) {});
  Open("WaWaJiWindow");
  ClawPlayer::AimAt(*this, 1);
  Tap("WaWaJiWindow/BottomRight/Grab");
  Seconds(6);
  // After six seconds the claw still holds the toy and waits for the answer; it lets go later, and
  // the round ends without a prize.
  EXPECT_FALSE(Machine().checkIfGetWawa->GrapIds.empty());
  Until("the slip", [] { return Machine().checkIfGetWawa->GrapIds.empty(); });
  Until("the end of the round", [] { return !Machine().isAnimPlaying; });
  Until("a word about it", [&] {
    const std::string tip = "/TopUI/Tips/Tip(Clone)";
    return Sees(tip) && Text(tip).find("So close!") != std::string::npos;
  });
  EXPECT_FALSE(Sees("CommonRewardWindow"));
  // The lost round has cost its token. The client then asks the server once more, which makes two
  // requests.
  EXPECT_EQ(Machine().Token, 2);
  Until("the question once more", [&] { return server.Received<CS_PacketClawToyIsGetReq>().size() == 2; });

  Tap(Player::PointOf(Riches::Instance()->wawajiBtn->node));
  Tap("MessageBoxWindow/Mask/Background/OK");
  // A purchase brings three tokens: 2 + 3 = 5.
  Until("the bought tokens", [] { return Machine().Token == 5; });
  // Moves the clock on by a day and ends the countdown at once. The new day adds one token and
  // sets the number of purchases back to 0.
  Time::Turn(24 * 60 * 60);
  Machine().timeCoundDown->StartCountDown(0);
  Until("the next day's token", [] { return Machine().Token == 6 && Machine().BuyCount == 0; });

  ClawPlayer::AimAt(*this, 1);  // leaving during a good grab still asks the server for the toy
  // Noted before the grab, so that it can be compared with the toy named in the request.
  const int aimedAt = Machine().WaWaIdLst[1];
  Tap("WaWaJiWindow/BottomRight/Grab");
  Tap("WaWaJiWindow/TopRight/Event");
  Until("the question", [&] { return server.Received<CS_PacketClawToyIsGetReq>().size() == 3; });
  EXPECT_EQ(server.Received<CS_PacketClawToyIsGetReq>().back()->itemId, aimedAt);
}

// Whenever the connection breaks, the token either wins a toy or is kept.
TEST_F(ClawJourney, ADisconnectDuringAGrabCostsNothing) {
  // Six moments with two cuts each make twelve rounds, so forty tokens are more than enough.
  constexpr int kTokens = 40;
  server.Do([&] {
    MachineOnServer().tokens = kTokens;
    // Marks today's token as given already; another one would upset the sum checked below.
    MachineOnServer().day = Server::DayOf(Server::Now());
    for (auto& kind : server.Rows<ClawInfo>("claw")) const_cast<ClawInfo&>(kind).downchance = 0;
  });
  Open("WaWaJiWindow");
  // Seconds between the tap on Grab and the break, from the very start of the grab to long after
  // it.
  for (double moment : {0.0, 2.0, 4.6, 4.8, 9.0, 13.0}) {
    // In the second round the line breaks again a second later, while the client may still be
    // reconnecting.
    for (int cut = 0; cut < 2; ++cut) {
      server.Do([&] {
        MachineOnServer().toys.assign(10, kBear);
        MachineOnServer().refillAt = Server::Now() + 600;
      });
      // The client has to fetch the restored stock before it can aim at one of the new toys.
      Machine().RequestWaWaJiInfo();
      Seconds(0.5);
      ClawPlayer::AimAt(*this, 1);
      // Counted before the grab, so that a later request shows the client is connected again and
      // has asked for the state.
      const auto asked = server.Received<CS_PacketClawToyInfoReq>().size();
      Tap("WaWaJiWindow/BottomRight/Grab");
      Seconds(moment);
      server.CutLines();
      if (cut) {
        Seconds(1);
        server.CutLines();
      }
      Until(
          "the machine's state", [&] { return server.Received<CS_PacketClawToyInfoReq>().size() > asked; },
          60);
      Until("the end of the round", [] { return !Machine().isAnimPlaying; });
      Seconds(1);
      // A prize window left open would cover the machine in the next round.
      if (Sees("CommonRewardWindow")) UIManager::CloseWindow("CommonRewardWindow");
      const int bears = CountBears(server, usersn);
      // A grab either turns a token into a bear or leaves the token, so the sum stays the same:
      // after two wins and one kept token it is 38 + 2 = 40.
      server.Do([&] { EXPECT_EQ(MachineOnServer().tokens + bears, kTokens) << moment << " s, cut " << cut; });
    }
  }
}

TEST(ClawRules, ATokenPaysForOneGrabAndAToyIsGivenOnce) {
  GameServer server;
  Guest mia(server, "Mia");
  auto machine = [&] { return mia.Ask<CS_PacketClawToyInfoRes, CS_PacketClawToyInfoReq>(); };
  // Asks whether the last grab holds a toy; `claim` then collects it and returns its id, or 0 when
  // there is none.
  auto holds = [&] {
    return mia.Ask<CS_PacketClawToyIsGetRes, CS_PacketClawToyIsGetReq>([](auto& ask) { ask.itemId = kBear; })
        ->bGet;
  };
  auto claim = [&] { return mia.Ask<CS_PacketClawToyGetItemRes, CS_PacketClawToyGetItemReq>()->itemId; };
  auto grab = [&] { return mia.Ask<CS_PacketClawToyGrabRes, CS_PacketClawToyGrabReq>()->res; };
  // Puts the machine into a known state: ten bears and the given number of tokens.
  auto stock = [&](int tokens) {
    server.Do([&] {
      auto& kept = server.store.Get<Kept::ClawMachine>(mia.usersn);
      kept.toys.assign(10, kBear);
      kept.tokens = tokens;
    });
  };
  // Grabs are left to chance here, so it tries up to a hundred times, with a fresh stock and one
  // token each. It returns with the toy held but not yet claimed.
  auto win = [&] {
    for (int i = 0; i < 100; ++i)
      if (stock(1), grab(), holds()) return;
  };
  EXPECT_EQ(machine()->itemId.size(), 10u);
  stock(0);
  EXPECT_EQ(grab(), ret_error_code::ERROR_CLAWTOY_NOTOKEN);
  EXPECT_FALSE(holds());
  EXPECT_EQ(claim(), 0);

  server.Do([&] { Server::Wallet::Give(server, mia.usersn, MONEYTYPE::GCASH, 500); });
  EXPECT_EQ((mia.Ask<CS_PacketClawToyTokenBuyRes, CS_PacketClawToyTokenBuyReq>()->tokens), 3);
  // Two grabs without a question in between cost one token: 3 - 1 = 2.
  grab(), grab();
  EXPECT_EQ(machine()->tokens, 2) << "paid once, and not given back";
  EXPECT_FALSE(holds());

  win();
  EXPECT_EQ(claim(), kBear);
  // A repeated claim, as after a lost answer, gets the same id; the count of bears at the end
  // shows that no second one was given.
  EXPECT_EQ(claim(), kBear) << "told again, and not given again";
  EXPECT_FALSE(holds()) << "the next grab was lost with the line, and wins nothing";
  win();
  EXPECT_EQ(machine()->itemId.size(), 9u);  // reopening the machine hands out the unclaimed toy
  EXPECT_EQ(claim(), 0);
  // One bear was claimed and one was handed over when the machine was reopened.
  EXPECT_EQ(CountBears(server, mia.usersn), 2);
}
